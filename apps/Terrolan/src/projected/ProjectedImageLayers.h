#pragma once

#include "jobs/BackgroundJob.h"
#include "projected/SurfaceComposition.h"

#include <QTimer>
#include <osg/Group>

#include <chrono>

namespace Terrolan {

/// What the camera sees, for deciding on a surface.
struct SurfaceView {
    MapExtent footprint;
    QSizeF viewport; ///< device pixels
    double unitsPerPixel = 1;
    bool buttonHeld = false;
    std::chrono::steady_clock::time_point lastInteraction;
};

/// The DSMs and DOMs of the projected view, and the one surface that is composed of them. It is
/// built on another thread, one build at a time: a quick preview after every change of the layers,
/// then in full, and again whenever the view has moved far enough and come to rest.
/// `Projected3DWidget` describes the operations.
class ProjectedImageLayers : public QObject {
    Q_OBJECT

public:
    ProjectedImageLayers();
    ~ProjectedImageLayers() override;

    osg::Node* node() const { return m_group; }
    const ImageLayers& entries() const { return m_layers; }
    /// The newest of that name; null when there is none.
    const ImageLayerEntry* find(const std::string& name) const;
    /// A DOM has the heights of the DSMs under it.
    osg::BoundingBoxd boundsOf(const ImageLayerEntry& layer) const;
    osg::BoundingBoxd visibleBounds(RasterRole role) const;

    void add(ImageLayerEntry layer);
    bool remove(const std::string& name, std::optional<RasterRole> role);
    bool setVisible(const std::string& name, std::optional<RasterRole> role, bool visible);
    void applyOrder(RasterRole role, const std::vector<std::string>& names);
    void setFeatherWidth(int width);

    /// Starts a build if one is due. True while one runs or is held off.
    bool requestSurfaceRefinement(const SurfaceView& view);
    /// Cancels the build, waits for it and forgets all layers.
    void shutdown();

signals:
    /// Time for a frame, and with it for `requestSurfaceRefinement`.
    void changed();
    /// A DSM without statistics has got its real heights.
    void heightsMeasured();
    /// Why something isn't shown; each text once until the layers change.
    void problemFound(const QString& text);

private:
    struct Build {
        SurfaceRequest request;
        std::shared_ptr<std::atomic<bool>> cancel;
    };

    void invalidateSurfaces();
    void cancelBuild();
    void showSurface(osg::Node* surface);
    bool isUpToDate(const MapExtent& inSight, double unitsPerPixel, double pixelSize) const;
    bool isHeldOff(const SurfaceView& view);
    void startBuild(const SurfaceRequest& request);
    void applySurfaceBuildResult(const SurfaceRequest& request, const SurfaceBuildResult& result);

    ImageLayers m_layers;
    int m_featherWidth = 0;
    osg::ref_ptr<osg::Group> m_group = new osg::Group;
    osg::ref_ptr<osg::Node> m_surface;
    std::optional<SurfaceRequest> m_built; // of the surface, while that matches the layers
    std::optional<SurfaceRequest> m_failed;
    std::optional<Build> m_running;
    std::chrono::steady_clock::time_point m_lastBuild;
    QStringList m_toldProblems;
    QTimer m_holdOff;
    JqShared::BackgroundJob m_builder;
};

} // namespace Terrolan

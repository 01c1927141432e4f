#pragma once

#include "jobs/BackgroundJob.h"
#include "projected/HeightSampling.h"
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

/// The DSMs and DOMs of the projected view, and the surfaces that are composed of them: a sharp one
/// for the ground in sight, built again whenever the view has moved far enough and come to rest,
/// and around it a coarse one of each site, so that a moving view has something to show. They are
/// built on another thread, one at a time. Layers are named by their paths; without a role, a name
/// means either kind. Changes show by themselves.
class ProjectedImageLayers : public QObject {
    Q_OBJECT

public:
    ProjectedImageLayers();
    ~ProjectedImageLayers() override;

    osg::Node* node() const { return m_group; }
    /// The newest of that name; null when there is none.
    const ImageLayerEntry* find(const std::string& name) const;
    /// A DOM has the heights of the DSMs under it.
    osg::BoundingBoxd boundsOf(const ImageLayerEntry& layer) const;
    osg::BoundingBoxd bounds(RasterRole role, Ground ground = Ground::Shown) const;
    /// Of the surface models themselves, however coarse the surface on the screen is. Nothing in
    /// holes and beside them.
    std::optional<double> heightAt(double east, double north, Ground ground = Ground::Shown);
    /// Before `heightAt` is asked for many places. What would hold up the window is read on another
    /// thread, and until `heightsRead` there is nothing at these places.
    void readHeights(const std::vector<Place>& places);
    /// Around the ground that these lines of sight meet. Hills hide what lies behind them. Nothing
    /// above the horizon.
    std::optional<MapExtent> groundInSight(const std::vector<ViewRay>& rays) const;

    /// A DOM needs a DSM that overlaps it, in the same projection. A failure is logged and put into
    /// `error`. The last two serve a DSM without georeference and one without heights.
    bool addImageLayer(const std::string& path, RasterRole role, std::string* error = nullptr,
                       const MapExtent& fallbackExtent = {}, double referenceHeight = 0);
    /// Why `addImageLayer` would refuse the file now; empty when it wouldn't.
    std::string whyRefused(const std::string& path, RasterRole role) const;
    /// Whether neither the file nor its place, which a .tfw may hold, has changed since it was
    /// loaded.
    bool isAsInFile(const std::string& path, RasterRole role) const;
    /// The oldest of that name.
    bool removeImageLayer(const std::string& name, std::optional<RasterRole> role = {});
    bool setLayerVisible(const std::string& name, bool visible,
                         std::optional<RasterRole> role = {});
    /// The top layer first.
    void applyLayerOrder(RasterRole role, const std::vector<std::string>& names);
    /// Over how many nodes, 0 to 128, an upper DSM fades into a lower one.
    void setDsmFeatherWidth(int width);

    /// The layer is part of the surface that is shown, and that surface is up to date.
    bool layerHasSurface(const std::string& name) const;
    /// The last build got nothing out of the layer, or there is no such layer.
    bool isSurfaceBuildEmpty(const std::string& name) const;
    /// Starts a build if one is due. True while one runs or is held off.
    bool requestSurfaceRefinement(const SurfaceView& view);
    /// Cancels the build, waits for it and forgets all layers.
    void shutdown();

signals:
    /// Time for a frame, and with it for `requestSurfaceRefinement`.
    void changed();
    /// A DSM without statistics has got its real heights.
    void heightsMeasured();
    /// All that `readHeights` left to the other thread.
    void heightsRead();
    /// Why something isn't shown; each text once until the layers change.
    void problemFound(const QString& text);

private:
    struct Build {
        SurfaceRequest request;
        std::shared_ptr<std::atomic<bool>> cancel;
    };
    struct Part {
        MapExtent extent;
        SurfaceBuildResult result;
    };
    struct Surface {
        MapExtent extent;
        osg::ref_ptr<osg::Node> node;
        HeightGrid heights;
    };

    void invalidateSurfaces();
    void cancelBuild();
    void showSurfaces();
    void dropSurfaces();
    bool isUpToDate(const MapExtent& inSight, double unitsPerPixel, double pixelSize) const;
    bool isHeldOff(const SurfaceView& view);
    std::optional<osg::Vec3d> firstHit(const ViewRay& ray, const HeightRange& heights) const;
    void startBuild(const SurfaceRequest& request);
    static std::vector<Part> composeParts(const ImageLayers& layers, const Build& build);
    void applyBuild(const SurfaceRequest& request, const std::vector<Part>& parts);
    void noteContributors(const SurfaceRequest& request, const std::vector<Part>& parts);

    ImageLayers m_layers;
    int m_featherWidth = 0;
    bool m_isShutDown = false;
    osg::ref_ptr<osg::Group> m_group = new osg::Group;
    std::optional<Surface> m_surface;
    std::vector<Surface> m_allGround;      // the coarse ones
    std::optional<SurfaceRequest> m_built; // of the sharp surface, while that matches the layers
    bool m_allGroundBuilt = false;         // the coarse ones match them, or can't be had
    std::optional<SurfaceRequest> m_failed;
    std::optional<Build> m_running;
    std::chrono::steady_clock::time_point m_lastBuild;
    QStringList m_toldProblems;
    PointHeights m_pointHeights;
    QTimer m_holdOff;
    JqShared::BackgroundJob m_builder;
};

} // namespace Terrolan

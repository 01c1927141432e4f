#pragma once

#include "planar/PlanarRasterSource.h"
#include "planar/RasterQuad.h"
#include "view/SceneState.h"

#include <functional>

namespace Terrolan {

/// The render bins of the topmost layer of each kind; those below count down.
inline constexpr int TopElevationBin = -3000000;
inline constexpr int TopImageBin = -2000000;

/// One raster of the planar view: a .jdom pyramid, or whatever GDAL reads. One picture shows the
/// part in view at about the screen's resolution. Around it lies a coarse one of the whole raster,
/// so that a moving view never runs out of ground. They are read and composed on a thread of their
/// own, one read at a time. GUI thread only; nothing waits for a read but the destructor, which
/// cancels it.
class OsgPlanarImageLayer {
public:
    /// Null, and the reason in the file log and in `error`, when the file can't be shown.
    static std::unique_ptr<OsgPlanarImageLayer> loadFromFile(const std::string& path,
                                                             std::string* error = nullptr);
    OsgPlanarImageLayer(std::string name, std::unique_ptr<PlanarRasterSource> source);
    ~OsgPlanarImageLayer();

    /// Reads from now on through this source, which shows the same raster.
    void replaceSource(std::unique_ptr<PlanarRasterSource> source);

    /// The file's name without its suffix.
    const std::string& name() const { return m_name; }
    osg::Node* node() const { return m_node; }
    /// The part of it that shows `textureImage`.
    osg::Node* pictureNode() const { return m_quad.node(); }
    const RasterLevel& fullResolution() const { return m_source->levels().front(); }
    MapExtent fullExtent() const { return fullResolution().extentOf(fullResolution().whole()); }
    bool isElevation() const { return m_source->isElevation(); }
    QString remark() const { return m_source->remark(); }
    const std::string& system() const { return m_source->system(); }

    bool isVisible() const { return node()->getNodeMask() != 0; }
    void setVisible(bool visible) { SetNodeVisible(*node(), visible); }
    /// A higher bin lies on top.
    void setDrawOrder(int renderBin);
    /// A surface model fades out over so many texels (0 … 128), from its next texture on.
    void setFeatherWidth(int width);

    /// Shows a finished read and starts the one that the view needs. False when it has nothing to
    /// show for this view. A read that failed is tried again for another view.
    bool updateTextureForView(const MapViewport& view);
    /// A read that is still stopping stays until a later call finds it finished.
    void cancelPendingReads();

    /// Running, or finished and not yet taken up.
    bool hasReadRequest() const { return m_request != nullptr; }
    bool isReadResultReady() const;
    /// It wants another update for the same view.
    bool refillRequested() const { return m_refillRequested; }
    bool lastReadFailed() const { return m_failedView.has_value(); }
    /// Hears the user's text for every read that fails.
    void setReadFailedCallback(std::function<void(const QString&)> callback);

    bool hasTexture() const { return m_shown.has_value(); }
    /// What is shown, and where; null and empty without a texture.
    const osg::Image* textureImage() const
    {
        return m_shown ? m_shown->texture->getImage() : nullptr;
    }
    MapExtent quadExtent() const { return m_shown ? m_shown->plan.extent() : MapExtent(); }

private:
    struct ReadRequest;

    std::optional<TexturePlan> planTexture(const MapViewport& view) const;
    std::optional<TexturePlan> planCoarseTexture(const MapViewport& view) const;
    bool requestStillHelps(const MapViewport& view) const;
    void startRead(const TexturePlan& plan, const MapViewport& view);
    bool showResult(const MapViewport& view);
    void keepCoarse(const RasterPicture& picture);
    void reportFailure(const std::string& message, const MapViewport& view);
    void show(const RasterPicture& picture);
    void showGroundAround();

    const std::string m_name;
    std::shared_ptr<PlanarRasterSource> m_source;
    const osg::ref_ptr<osg::Group> m_node = new osg::Group;
    RasterQuad m_quad;
    RasterQuad m_ground;
    std::optional<RasterPicture> m_shown;
    std::optional<RasterPicture> m_coarse;
    bool m_coarseFailed = false;
    int m_featherWidth = 0;
    bool m_refillRequested = false;
    std::optional<MapViewport> m_failedView;
    std::function<void(const QString&)> m_readFailedCallback;
    std::unique_ptr<ReadRequest> m_request;
};

} // namespace Terrolan

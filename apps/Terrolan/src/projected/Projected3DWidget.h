#pragma once

#include "projected/RasterRole.h"
#include "raster/RasterGeometry.h"
#include "view/ConstraintOverlayData.h"
#include "view/ViewWindow.h"

#include <osg/Array>
#include <osg/BoundingBox>

#include <functional>
#include <memory>
#include <optional>

namespace Terrolan {

/// The 3D view in projected coordinates: X east, Y north, Z height, in metres. It shows surface
/// models (DSM) draped with orthophotos (DOM), point clouds, OSGB models and the vector overlay.
///
/// Positions in the window are logical pixels, y from the top. Every setter asks for a frame.
/// Queries follow the camera at once, also before that frame. GUI thread only.
class Projected3DWidget : public ViewWindow {
    Q_OBJECT

public:
    struct CenterAndScale {
        double east = 0;
        double north = 0;
        double unitsPerPixel = 0;
    };

    explicit Projected3DWidget(QWindow* parent = nullptr);
    ~Projected3DWidget() override;

    /// Hears what `updateHoverPick` finds.
    void setHoverCallback(std::function<void(double east, double north, double height)> callback);
    /// Called from the event loop when the user has moved the camera, and when a drag has ended.
    /// Camera commands don't count.
    void setViewChangedCallback(std::function<void()> callback);

    // The camera

    /// Centres on the extent, so that its width spans so many pixels. The tilt stays.
    void centerOnExtent(const JqDomain::MapExtent& extent, double pixels);
    /// Looks straight down on the box. With `pixels`, its width spans so many.
    void zoomToBounds(const osg::BoundingBoxd& box, double pixels = 0);
    /// The same for an image layer, and once more when a DSM's heights have become known, unless
    /// the camera has moved by then. False when there is no such layer.
    bool zoomToImageLayer(const std::string& name);

    CenterAndScale viewCenterAndScale() const;
    /// What the camera would see looking straight down, north up.
    JqDomain::MapExtent visibleExtent() const;
    /// The box around all ground in sight, at the centre's height and at two more.
    std::optional<JqDomain::MapExtent> visibleGroundBounds(double height1, double height2) const;
    /// The box around all that lies between two heights and within a square of the window.
    std::optional<JqDomain::MapExtent> screenSquareGroundBounds(QPointF center, double halfSize,
                                                                double minHeight,
                                                                double maxHeight) const;
    /// From the map to clip space, for row vectors; near 1, far 1e8.
    osg::Matrixd viewProjectionMatrix() const;

    // Picks

    /// The nearest point of a surface or model. Else the point on the level of the camera's centre,
    /// with the height of a point cloud that is close by. Nothing above the horizon.
    std::optional<osg::Vec3d> pickSurfacePoint(QPointF position) const;
    /// The highest of surface, models and a nearby cloud point.
    std::optional<double> sampleSurfaceHeight(double east, double north) const;
    /// Picks under the mouse, if something has changed and the mouse has rested for 120 ms.
    void updateHoverPick();
    void setPickMarker(const osg::Vec3d& position, bool shown);
    /// Of the image layers and models that are shown.
    std::optional<osg::BoundingBoxd> visibleLayersBounds() const;

    // Image layers, named by their paths. Without a role, a name means either kind.

    /// A DOM needs a DSM that overlaps it, in the same projection. A failure is logged and put into
    /// `error`. The last two serve a DSM without georeference and one without heights.
    bool addImageLayer(const std::string& path, RasterRole role, std::string* error = nullptr,
                       const JqDomain::MapExtent& fallbackExtent = {}, double referenceHeight = 0);
    /// The oldest of that name.
    bool removeImageLayer(const std::string& name, std::optional<RasterRole> role = {});
    bool setLayerVisible(const std::string& name, bool visible,
                         std::optional<RasterRole> role = {});
    /// The top layer first.
    void applyDomLayerOrder(const std::vector<std::string>& names);
    void applyDsmLayerOrder(const std::vector<std::string>& names);
    /// Over how many nodes, 0 to 128, an upper DSM fades into a lower one.
    void setDsmFeatherWidth(int width);

    std::optional<osg::BoundingBoxd> layerExtent(const std::string& name) const;
    /// The layer is part of the surface that is shown, and that surface is up to date.
    bool layerHasSurface(const std::string& name) const;
    /// The last build got nothing out of the layer, or there is no such layer.
    bool isSurfaceBuildEmpty(const std::string& name) const;
    /// Starts a build if one is due, as every frame does. False once there is nothing to wait for.
    bool requestSurfaceRefinement();

    // Point clouds. Vertices are offsets from an origin; colours are RGB from 0 to 1, and all
    // points are white unless there is one for each. Any array may be null. Arrays are shared and
    // told apart by their address, so never change one that has been handed over.

    /// The single cloud, which is shown only while there are no layers.
    void setPointCloudVertices(osg::Vec3Array* vertices);
    void setPointCloudColors(osg::Vec3Array* colors);
    void setPointCloudOrigin(const osg::Vec3d& origin);

    /// Adds or updates a layer with up to two sets of points.
    void setPointCloudLayer(const QString& id, const osg::Vec3d& origin,
                            osg::Vec3Array* primaryVertices, osg::Vec3Array* primaryColors,
                            osg::Vec3Array* secondaryVertices, osg::Vec3Array* secondaryColors,
                            bool visible);
    /// Hangs a node of coloured points, or none, at the layer's origin. It needs no state of its
    /// own. Unless `keepGeometry`, it hides the two sets, which then only serve height queries.
    void setPointCloudLayerNode(const QString& id, osg::Node* node, bool keepGeometry);
    void removePointCloudLayer(const QString& id);

    void setPointCloudVisible(bool shown);
    void setPointSize(float size);
    /// Whether the single cloud, or the first set of a layer, has points and is shown.
    bool hasPointCloudVertices() const;
    /// The height of the point that is nearest in plan, if one lies within the radius.
    std::optional<double> pointCloudHeightNear(double east, double north, double radius) const;

    // Models

    /// Reads one root tile and puts its origin at `position`. Null when it can't be read. The
    /// node's mask shows (~0) and hides (0) the model; call `update` after setting it.
    osg::ref_ptr<osg::Node> addOsgbModel(const std::string& path, const std::string& databasePath,
                                         const osg::Vec3d& position);
    bool removeOsgbModel(osg::Node* model);

    // The vector overlay

    void setConstraintLines(std::vector<Polyline> polylines, std::vector<osg::Vec3d> points,
                            std::vector<ConstraintLabel> labels, Polyline drawingPath,
                            int selectedLine, int selectedVertex);
    void setConstraintLineColor(const osg::Vec4f& color);
    void setConstraintEditSegment(const osg::Vec3d& start, const osg::Vec3d& end, bool active);
    void setConstraintCursor(const osg::Vec3d& position, bool shown);
    void setConstraintLinesVisible(bool visible);

signals:
    /// Why an image layer isn't shown, in words for the log.
    void surfaceProblemFound(const QString& text);

protected:
    void beforeFrame() override;
    void afterFrame() override;
    void aboutToShutDown() override;
    void afterShutDown() override;

    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void releaseButtons(Qt::MouseButtons stillHeld, QPointF position);
    void onSceneOrCameraChanged();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Terrolan

#pragma once

#include "MapExtent.h"
#include "projected/ViewRay.h"
#include "view/ViewWindow.h"

#include <osg/BoundingBox>

#include <functional>
#include <memory>
#include <optional>

namespace Terrolan {

class PointHeightIndex;
class ProjectedConstraintLines;
class ProjectedImageLayers;
class ProjectedPointClouds;

/// The 3D view in projected coordinates: X east, Y north, Z height, in metres. It shows surface
/// models (DSM) draped with orthophotos (DOM), point clouds, OSGB models and the vector overlay.
///
/// Positions in the window are logical pixels, y from the top. Queries follow the camera at once,
/// also before the next frame. GUI thread only.
class Projected3DWidget : public ViewWindow {
    Q_OBJECT

public:
    struct CenterAndScale {
        double east = 0;
        double north = 0;
        double unitsPerPixel = 0;
    };

    /// What the view asks of the clouds that it shows.
    struct CloudQueries {
        /// The point under the mouse, which then goes before the ground.
        std::function<std::optional<osg::Vec3d>(QPointF position)> pointAt;
        /// How high the cloud is that is seen there, also between its points.
        std::function<std::optional<double>(QPointF position)> heightAt;
        /// All points near a place.
        std::function<PointHeightIndex(double east, double north)> pointsNear;
    };

    explicit Projected3DWidget(QWindow* parent = nullptr);
    ~Projected3DWidget() override;

    /// Hears what `updateHoverPick` finds.
    void setHoverCallback(std::function<void(double east, double north, double height)> callback);
    void setCloudQueries(CloudQueries queries);
    /// Called from the event loop when the user has moved the camera, and when a drag has ended.
    /// Camera commands don't count.
    void setViewChangedCallback(std::function<void()> callback);

    // The camera

    /// Centres on the extent's ground, so that its width spans so many pixels. The tilt stays.
    void centerOnExtent(const JqDomain::MapExtent& extent, double pixels);
    /// Looks straight down on the box. With `pixels`, its width spans so many.
    void zoomToBounds(const osg::BoundingBoxd& box, double pixels = 0);
    /// The same for an image layer, and once more when a DSM's heights have become known, unless
    /// the camera has moved by then. False when there is no such layer.
    bool zoomToImageLayer(const std::string& name);

    CenterAndScale viewCenterAndScale() const;
    /// What the camera would see looking straight down, north up, on what is in its middle now.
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

    /// The nearest point of a surface, a model or a cloud. Else the point on the level of the
    /// camera's centre, with the height of a point cloud that is close by. Nothing above the
    /// horizon.
    std::optional<PickedPoint> pickSurfacePoint(QPointF position) const;
    /// Whether a surface or model lies in front of a cloud that is so high there.
    bool isHidden(QPointF position, double height) const;
    /// How high the ground is at a place: the highest of surface models, oblique models and clouds
    /// that are shown there. Whatever the camera sees, and quick enough for thousands of places.
    /// With `Ground::Loaded`, what is hidden counts as well.
    std::optional<double> groundHeight(double east, double north,
                                       Ground ground = Ground::Shown) const;
    /// The same for a single place. Clouds count with all their points instead of a few.
    std::optional<double> exactGroundHeight(double east, double north) const;
    /// About in the middle of all that is loaded, shown or hidden; 0 while that is nothing.
    double groundLevel() const;
    /// Picks under the mouse, if something has changed and the mouse has rested for 120 ms.
    void updateHoverPick();
    void setPickMarker(const osg::Vec3d& position, bool shown);

    // The parts of the scene

    /// They are there until the window is destroyed. Call `update()` after changing one.
    ProjectedPointClouds& clouds();
    ProjectedConstraintLines& lines();
    ProjectedImageLayers& images();

    /// Starts a build of the ground if one is due, as every frame does. False once there is nothing
    /// to wait for.
    bool requestSurfaceRefinement();

    /// Puts a root tile's origin at `position`. The mask of the node that it gives shows (~0) and
    /// hides (0) the tile; call `update` after setting it.
    osg::ref_ptr<osg::Node> addOsgbModel(osg::Node& tile, const osg::Vec3d& position);
    bool removeOsgbModel(osg::Node* model);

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

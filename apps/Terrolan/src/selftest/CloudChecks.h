#pragma once

#include "pointcloud/PointCloudLayer.h"
#include "selftest/SelfTestRun.h"

#include <QEvent>
#include <QPointF>

// What the scenarios on point clouds share. A view is the planar or the projected one.
namespace Terrolan {

/// Where the scenarios look closely: their sample must be dense there.
inline const osg::Vec3d ReferencePlace(525'325, 3'164'690, 4758);

// Loading

/// Packs a LAS or LAZ file into a .jlas, or copies one.
void PackCloud(const QString& sample, const QString& package);
/// Loads all samples. False when that is refused.
bool StartCloudLoad(const SelfTestRun& run, ViewKind view);
/// False when a load is still running after ten minutes.
bool WaitForPointCloudLoadIdle(const SelfTestRun& run);
/// The first visible one; null when the view shows none.
PointCloudLayer* LoadedCloud(const SelfTestRun& run, ViewKind view);
/// Hides all other clouds of the projected view.
void ShowOnly(const SelfTestRun& run, const PointCloudLayer& layer);

// The camera

/// Looks straight down on a square of this side, and tells the clouds.
void AimAt(const SelfTestRun& run, ViewKind view, const osg::Vec3d& centre, double span);
/// The same for a box. With `pixels`, the projected view fits the box's width to so many.
void AimAt(const SelfTestRun& run, ViewKind view, const JqDomain::PointCloudBounds& box,
           double pixels = 0);
/// Settles the view on the 20 m around a point, with all heights of its layer in sight.
void AimAtPoint(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer,
                const osg::Vec3d& point);
/// Delivered at once; the camera follows in the next frame. `held` are the buttons afterwards.
void SendMouseEvent(const SelfTestRun& run, ViewKind view, QEvent::Type type, QPointF position,
                    Qt::MouseButton button, Qt::MouseButtons held);

/// What a view sees at the moment when this is made, in map coordinates.
class Sight {
public:
    Sight(const SelfTestRun& run, ViewKind view);

    const osg::Matrixd& viewProjection() const { return m_matrix; }
    bool contains(const osg::Vec3d& point) const;
    QPointF pixelOf(const osg::Vec3d& point) const;

private:
    osg::Matrixd m_matrix;
    QSize m_size;
};

// What is shown

/// Draws a frame, hands the camera to the layer, waits until its stream (if any) rests, and draws
/// again. False when the stream doesn't rest in time, has failed or holds more than its cap.
bool SettleCloud(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer,
                 int limitMs = 60'000);
/// Stops the run when the view looks the same with and without the layer's blocks: vertices in the
/// scene don't tell whether anything is drawn.
void RequireOnScreen(const SelfTestRun& run, ViewKind view, const PointCloudLayer& layer);
/// At most 384 MiB.
bool IsCacheWithinCap(const JqcBlockStream& stream);

/// The resident blocks are in the scene, and no answer for a view has replaced the overview.
bool IsShownResident(const PointCloudLayer& layer);
/// The geometries of the streamed or resident blocks; null for a block that has none.
std::vector<const osg::Geometry*> BlockGeometries(const PointCloudLayer& layer);
/// Of the vertices that the last frame submitted, those that `counts`, in map coordinates.
std::uint64_t CountDrawnPoints(const PointCloudLayer& layer,
                               const std::function<bool(const osg::Vec3d&)>& counts);

} // namespace Terrolan

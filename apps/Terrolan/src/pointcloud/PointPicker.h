#pragma once

#include "pointcloud/PointCloudPackageRecords.h"
#include "pointcloud/PointCloudSource.h"
#include "pointcloud/PointViewVolume.h"
#include "shell/InputRouter.h"

#include <osg/Matrixd>

namespace Terrolan {

/// One search for the cloud point that is nearest to the mouse on the screen, over any number of
/// sources. Of equally near points, the one nearer to the eye wins, then the one seen first.
/// It needs no window and reports no errors: a source that can't be read has no points.
class PointPicker {
public:
    /// In logical pixels. A point at just this distance is still found.
    static constexpr double Radius = 8;

    /// For a map: what lies under the mouse, and what lies `Radius` to the right and below it.
    PointPicker(const osg::Vec2d& underMouse, const osg::Vec2d& underCorner);
    /// For a camera, whose matrix takes map coordinates to clip space.
    PointPicker(const osg::Matrixd& viewProjection, QSizeF viewSize, QPointF mouse);

    /// `range` must hold all of the source that can be near the mouse.
    void search(const PointCloudSource& source, const JqDomain::MapExtent& range);
    const std::optional<PointCloudHit>& hit() const { return m_hit; }

private:
    void consider(const PointCloudSource& source, const JqAlgorithm::PointViewVolume& volume,
                  const JqDomain::PointCloudPackagePoint& point);

    /// With a camera, its frustum is the square around the mouse.
    JqDomain::PointCloudPackageQueryRequest m_query;
    osg::Vec2d m_underMouse;
    osg::Vec2d m_toCorner;
    std::optional<PointCloudHit> m_hit;
};

} // namespace Terrolan

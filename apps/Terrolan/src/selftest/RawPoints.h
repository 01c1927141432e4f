#pragma once

#include "pointcloud/PointCloudLayer.h"

#include <optional>

// A cloud's points as its file has them, to hold against what is drawn, cached and picked.
namespace Terrolan {

/// Ordered by x, then y, then z, with duplicates kept: `==` compares two clouds exactly.
using SortedPoints = std::vector<osg::Vec3d>;

inline osg::Vec3d PositionOf(const JqDomain::PointCloudPackagePoint& point)
{
    return {point.x, point.y, point.z};
}

SortedPoints PointsInOrder(const std::vector<JqDomain::PointCloudPackagePoint>& points);

/// Every point of the range, from the layer's store or from the finest level of its package.
/// Nothing when the package can't be read. A `camera` spares a package what lies well out of sight.
std::optional<SortedPoints> RawPoints(const PointCloudLayer& layer,
                                      const JqDomain::MapExtent& range,
                                      const osg::Matrixd* camera = nullptr);
/// Those that the stream's blocks hold at present.
SortedPoints CachedPoints(const JqcBlockStream& stream, const JqDomain::MapExtent& range);

/// An even sample of at most `cap` points, in the store's order. Stops the run when there is none.
std::vector<JqDomain::PointCloudPackagePoint> OverviewOf(const DeVozIO::DirectLasLodStore& store,
                                                         std::uint64_t cap = 1000);
/// The one in the middle of that sample.
osg::Vec3d MiddlePointOf(const DeVozIO::DirectLasLodStore& store);

} // namespace Terrolan

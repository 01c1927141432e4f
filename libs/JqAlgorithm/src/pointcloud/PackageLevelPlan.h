#pragma once

#include "pointcloud/PointCloudPackageRecords.h"

namespace JqAlgorithm {

/// The least that a build's three limits count as.
inline constexpr std::uint64_t SmallestPackageLimit = 10'000;

/// The whole part of `position`, within 0 to `count` - 1. NaN gives 0.
inline int ClampedGridIndex(double position, int count)
{
    return position >= 1 ? int(std::min<double>(position, count - 1)) : 0;
}

/// The tiles of one level of a package.
struct PackageLevelPlan : JqDomain::JlasLevelRecord {
    double minX = 0;
    double minY = 0;
    double tileWidth = 1;
    double tileHeight = 1;

    /// A point outside the extent belongs to the nearest tile.
    int ColumnOf(double x) const { return ClampedGridIndex((x - minX) / tileWidth, tileCountX); }
    int RowOf(double y) const { return ClampedGridIndex((y - minY) / tileHeight, tileCountY); }
};

/// From level 0, of at most 16,384 nearly square tiles, up to a single tile within the root limit.
std::vector<PackageLevelPlan>
PlanPackageLevels(std::uint64_t pointCount, const JqDomain::MapExtent& extent,
                  const JqDomain::PointCloudPackageBuildRequest& request);

} // namespace JqAlgorithm

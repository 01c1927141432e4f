#pragma once

#include "pointcloud/PointDisplayArrays.h"

namespace Terrolan {

/// What a view should show of a cloud within `all`: everything but stray points, since a single one
/// at (0, 0) would make the rest a speck. The points may be a sample of the cloud.
JqDomain::PointCloudBounds BulkOf(std::span<const osg::Vec3d> points,
                                  const JqDomain::PointCloudBounds& all);
JqDomain::PointCloudBounds BulkOf(const PointDisplayArrays& cloud);

} // namespace Terrolan

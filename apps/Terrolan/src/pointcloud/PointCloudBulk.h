#pragma once

#include "pointcloud/PointDisplayArrays.h"

namespace Terrolan {

/// What a view should show of a cloud: all of it but for stray points, since a single one at (0, 0)
/// would make the rest a speck.
JqDomain::PointCloudBounds BulkOf(const PointDisplayArrays& cloud);

} // namespace Terrolan

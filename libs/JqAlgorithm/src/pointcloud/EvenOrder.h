#pragma once

#include "pointcloud/PointCloudRecords.h"

#include <span>

namespace JqAlgorithm {

/// An order of the points in which any first part is spread evenly over what they show, however
/// densely they lie here and there.
std::vector<std::uint32_t> EvenOrder(std::span<const JqDomain::PointCloudPackagePoint> points,
                                     std::uint32_t seed);

/// Seen from above, the first points of an `EvenOrder` lie more densely on walls and trees than on
/// the open ground. Gives how many times as many it takes for the ground to show no gaps: 1 where
/// nothing stands on it.
double CrowdingFromAbove(std::span<const JqDomain::PointCloudPackagePoint> points,
                         std::span<const std::uint32_t> evenOrder);

} // namespace JqAlgorithm

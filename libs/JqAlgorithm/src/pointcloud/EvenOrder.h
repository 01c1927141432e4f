#pragma once

#include "pointcloud/PointCloudRecords.h"

#include <span>

namespace JqAlgorithm {

/// An order of the points in which any first part is spread evenly over what they show, however
/// densely they lie here and there.
std::vector<std::uint32_t> EvenOrder(std::span<const JqDomain::PointCloudPackagePoint> points,
                                     std::uint32_t seed);

} // namespace JqAlgorithm

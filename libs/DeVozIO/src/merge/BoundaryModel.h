#pragma once

#include "merge/MergeCommon.h"

// From trajectories to territories. PointCloudMergeProcessor says what the two promise.
namespace DeVozIO {

class DirectLasLodStore;

JqDomain::PointCloudMergeBoundaryModel
BoundariesFromLineSpacing(const std::vector<JqDomain::PointCloudMergeSource>& sources);

JqDomain::PointCloudMergeBoundaryModel
BoundariesFromScanWidth(JqDomain::PointCloudMergeBoundaryModel model,
                        const DirectLasLodStore& store, const MergeWatch& watch);

} // namespace DeVozIO

#pragma once

#include "merge/MergeCommon.h"

namespace DeVozIO {

/// PointCloudMergeProcessor::Merge says what it promises.
JqDomain::PointCloudMergeResult WriteReviewFile(const JqDomain::PointCloudMergeRequest& request,
                                                const MergeWatch& watch);

} // namespace DeVozIO

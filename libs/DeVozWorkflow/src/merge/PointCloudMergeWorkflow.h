#pragma once

#include "merge/PointCloudMergeService.h"

namespace DeVozWorkflow {

/// One run of the strip merge. It adds nothing to the service.
class PointCloudMergeWorkflow : public DeVozService::PointCloudMergeService {};

} // namespace DeVozWorkflow

#pragma once

#include "merge/PointCloudMergeService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using PointCloudMergeWorkflow = DeVozService::PointCloudMergeService;

} // namespace DeVozWorkflow

#pragma once

#include "pointcloud/PointCloudPackageService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using PointCloudPackageWorkflow = DeVozService::PointCloudPackageService;

} // namespace DeVozWorkflow

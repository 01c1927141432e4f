#pragma once

#include "pointcloud/PointCloudPackageProcessor.h"

namespace DeVozService {

/// Nothing stands between the service's callers and the processor.
using PointCloudPackageService = DeVozIO::PointCloudPackageProcessor;

} // namespace DeVozService

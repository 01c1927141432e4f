#pragma once

#include "raster/RasterPackageService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using RasterPackageWorkflow = DeVozService::RasterPackageService;

} // namespace DeVozWorkflow

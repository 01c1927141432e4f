#pragma once

#include "raster/DomCoordinateTransformService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using DomCoordinateTransformWorkflow = DeVozService::DomCoordinateTransformService;

} // namespace DeVozWorkflow

#pragma once

#include "terrain/LocalTerrainConversionService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using LocalTerrainConversionWorkflow = DeVozService::LocalTerrainConversionService;

} // namespace DeVozWorkflow

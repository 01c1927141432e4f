#pragma once

#include "flightlayers/FlightLayerAnalysisService.h"

namespace DeVozWorkflow {

/// What windows call; nothing stands between them and the service.
using FlightLayerAnalysisWorkflow = DeVozService::FlightLayerAnalysisService;

} // namespace DeVozWorkflow

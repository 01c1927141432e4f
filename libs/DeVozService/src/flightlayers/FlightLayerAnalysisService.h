#pragma once

#include "flightlayers/FlightLayerAnalysisProcessor.h"

namespace DeVozService {

/// The layering of a LiDAR sortie.
using FlightLayerAnalysisService = DeVozIO::FlightLayerAnalysisProcessor;

} // namespace DeVozService

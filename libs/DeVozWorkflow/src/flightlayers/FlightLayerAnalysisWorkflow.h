#pragma once

#include "flightlayers/FlightLayerAnalysisProcessor.h"

namespace DeVozWorkflow {

/// The processor is its own edge for errors, so a window needs nothing around it.
using FlightLayerAnalysisWorkflow = DeVozIO::FlightLayerAnalysisProcessor;

} // namespace DeVozWorkflow

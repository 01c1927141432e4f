#pragma once

#include "flightlayers/FlightLayerAnalysisProcessor.h"
#include "flightlayers/FlightLayerWatch.h"

// The work behind FlightLayerAnalysisProcessor. Each fills its result as it goes and throws.
namespace DeVozIO {

void DiscoverSorties(const FlightLayerWatch& watch, JqDomain::TerraProjectDiscoveryResult& result);

void AnalyzeSortie(const JqDomain::FlightLayerAnalysisRequest& request, const ResourceProbe& probe,
                   const FlightLayerWatch& watch, JqDomain::FlightLayerAnalysisResult& result);

void CutStripProfile(const JqDomain::FlightLayerAnalysisResult& analysis,
                     const FlightLayerWatch& watch,
                     JqDomain::FlightLayerProfileExtractionResult& result);

std::string LayeringReportText(const JqDomain::FlightLayerAnalysisResult& analysis);

} // namespace DeVozIO

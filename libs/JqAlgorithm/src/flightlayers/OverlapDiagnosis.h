#pragma once

#include "flightlayers/FlightLayerRecords.h"
#include "flightlayers/LocalPlanes.h"

// What the compared planes say about a sortie.
namespace JqAlgorithm {

/// Ordered by their strips.
std::vector<JqDomain::FlightLayerOverlapPair>
BuildOverlapStatistics(const std::vector<PlaneComparison>& comparisons, double gridSize);

JqDomain::FlightLayerDiagnosisSummary
SummarizeOverlapPairs(const std::vector<JqDomain::FlightLayerOverlapPair>& pairs);

/// Most pairs show the same kind of steady offset, as a fault of the instrument would make it.
inline bool IsLayeringSignificant(const JqDomain::FlightLayerDiagnosisSummary& diagnosis)
{
    return diagnosis.usablePairs >= 2 &&
           5 * diagnosis.stableOffsetPairs >= 3 * diagnosis.usablePairs;
}

std::string BuildConclusionText(const JqDomain::FlightLayerDiagnosisSummary& diagnosis);

/// Gives the points their residuals and, from an accepted network, their corrections.
void AttachPreviewResiduals(std::vector<JqDomain::FlightLayerPreviewPoint>& points,
                            const std::vector<PlaneComparison>& comparisons,
                            const JqDomain::FlightLayerRigidNetwork& network, double gridSize);

} // namespace JqAlgorithm

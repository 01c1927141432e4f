#pragma once

#include "road/RoadDesignRecords.h"

// Douglas-Peucker: points go wherever none lies farther than the tolerance from the chord.
namespace JqAlgorithm {

void ThinSide(std::vector<JqDomain::TerrainPoint>& side, double tolerance);

/// Sorts, and also keeps the points whose displayed station is a whole multiple of `spacing`.
void ThinGroundLine(std::vector<JqDomain::TerrainPoint>& line, double tolerance, double spacing,
                    const JqDomain::ChainEquations& equations);

} // namespace JqAlgorithm

#pragma once

#include "road/RoadDesignRecords.h"

// Douglas-Peucker: points go wherever none lies farther than the tolerance from the chord.
namespace JqAlgorithm {

void ThinSide(std::vector<JqDomain::TerrainPoint>& side, double tolerance);

/// Also keeps the points whose displayed station is a whole multiple of `spacing`, and sorts.
void ThinGroundLine(std::vector<JqDomain::TerrainPoint>& line, double tolerance, double spacing,
                    const JqDomain::ChainEquations& equations);

} // namespace JqAlgorithm

#pragma once

#include "merge/SourceCoverage.h"

// A seam's first form: a straight line right through `covered`, the ground of all flights.
namespace DeVozIO {

/// Halfway between an end of a line of the one flight and an end of a line of the other.
struct EndMidpoint {
    EastNorth at;
    double endDistance = 0;
};

std::vector<EndMidpoint> MidpointsOfLineEnds(const SourceAdjacency& pair);

/// For flights that meet end to end or cross: fitted robustly through the midpoints near the
/// overlap, which must spread over 300 m. The same input gives the same line. Throws.
EastNorthLine FitHandoverSeam(const SourceAdjacency& pair, const Shape& covered);

/// For flights side by side: the later one keeps the whole swath of its innermost line. Throws.
EastNorthLine BuildLateralSeam(const SourceAdjacency& pair, const Shape& covered);

} // namespace DeVozIO

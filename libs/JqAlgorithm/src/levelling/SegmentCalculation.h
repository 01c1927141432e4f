#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <string_view>

namespace JqAlgorithm {

/// Turns calculation data (docs/formats/levelling.md) into the detail and the summary table. A
/// broken limit is reported and the work goes on; it stops where no next segment can be found.
JqDomain::SegmentCalculationResult
CalculateSegments(std::string_view dataText, const JqDomain::TriangleHeightCorrection& correction);

} // namespace JqAlgorithm

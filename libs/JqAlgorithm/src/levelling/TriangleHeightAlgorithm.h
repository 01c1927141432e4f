#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <span>
#include <string_view>

namespace JqAlgorithm {

/// Trigonometric levelling; heights are ground to ground. Curvature and refraction add (1 - K) * D²
/// / 2R.
class TriangleHeightAlgorithm {
public:
    /// Refuses a slope distance that isn't positive; takes any zenith angle.
    static JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request);

    /// Reduces the targets of an HVS text and chains them into segments by their codes.
    static JqDomain::CalculationDataResult
    BuildCalculationData(std::string_view hvsText,
                         const JqDomain::TriangleHeightFileRequest& request);

    /// Computes the segments of calculation data and holds them against the survey limits.
    static JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(std::string_view dataText,
                             const JqDomain::TriangleHeightFileRequest& request);

    /// Pairs the targets of each station into back and fore. What can't be used is left out and
    /// named in `logLines`; so is why a table of other numbers gives nothing.
    static std::vector<JqDomain::StationBookRow>
    ReduceBookStations(std::span<const JqDomain::TriangleHeightObservation> observations,
                       const JqDomain::TriangleHeightCorrection& correction,
                       std::vector<std::string>& logLines);
};

} // namespace JqAlgorithm

#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <span>
#include <string_view>

namespace JqAlgorithm {

class ITriangleHeightAlgorithm {
public:
    virtual ~ITriangleHeightAlgorithm() = default;

    /// Refuses a slope distance that isn't positive; takes any zenith angle.
    virtual JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request) const = 0;

    /// Reduces the targets of an HVS text and chains them into segments by their codes.
    virtual JqDomain::CalculationDataResult
    BuildCalculationData(std::string_view hvsText,
                         const JqDomain::TriangleHeightFileRequest& request) const = 0;

    /// Computes the segments of calculation data and holds them against the survey limits.
    virtual JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(std::string_view dataText,
                             const JqDomain::TriangleHeightFileRequest& request) const = 0;

    /// Pairs the targets of each station into back and fore. What can't be used is left out and
    /// named in `logLines`.
    virtual std::vector<JqDomain::StationBookRow>
    ReduceBookStations(std::span<const JqDomain::TriangleHeightObservation> observations,
                       const JqDomain::TriangleHeightCorrection& correction,
                       std::vector<std::string>& logLines) const = 0;
};

/// Trigonometric levelling; heights are ground to ground. Curvature and refraction
/// add (1 - K) * D² / 2R. Holds no state: any thread may use it.
class TriangleHeightAlgorithm final : public ITriangleHeightAlgorithm {
public:
    JqDomain::TriangleHeightSingleResult
    ComputeSingle(const JqDomain::TriangleHeightSingleRequest& request) const override;
    JqDomain::CalculationDataResult
    BuildCalculationData(std::string_view hvsText,
                         const JqDomain::TriangleHeightFileRequest& request) const override;
    JqDomain::SegmentCalculationResult
    CalculateTriangleHeights(std::string_view dataText,
                             const JqDomain::TriangleHeightFileRequest& request) const override;
    std::vector<JqDomain::StationBookRow>
    ReduceBookStations(std::span<const JqDomain::TriangleHeightObservation> observations,
                       const JqDomain::TriangleHeightCorrection& correction,
                       std::vector<std::string>& logLines) const override;
};

} // namespace JqAlgorithm

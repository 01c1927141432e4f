#pragma once

#include "gnss/AdjustedPoint.h"

#include <cstdint>
#include <string>
#include <vector>

namespace JqDomain::Gnss {

/// X' = T + ((1 + scale·10⁻⁶)·I + [r]×)·X. The rotations have other units and the opposite sign
/// of those in the projection settings: never copy one into the other.
struct SevenParameters {
    double translationX = 0;
    double translationY = 0;
    double translationZ = 0;
    double rotationX = 0; // arc-seconds
    double rotationY = 0;
    double rotationZ = 0;
    double scale = 0; // ppm
};

/// How well one control point agrees with the free network. Both weights are 0 when automatic
/// weighting is not available for it.
struct ControlScreeningEntry {
    std::string name;
    bool automaticWeight = false;
    double sigmaHorizontal = 0;
    double sigmaVertical = 0;
    double weightHorizontal = 1;
    double weightVertical = 1;
    double maxStandardizedHorizontal = 0;
    double maxStandardizedVertical = 0;
    bool flagged = false;
    std::string precisionSource;
    double residualEast = 0; // transformed free network minus control
    double residualNorth = 0;
    double residualUp = 0;
    bool upperBoundHorizontal = false; // the sigma is a conservative upper bound
    bool upperBoundVertical = false;
    int comparisonDofHorizontal = 0;
    int comparisonDofVertical = 0;
};

/// The common control points as the free network determines them.
struct ScreeningInput {
    std::vector<std::string> ids;
    std::vector<double> covariance; // symmetric, 3n × 3n, X Y Z of each id in turn, m²
    /// By which the baselines' covariances were multiplied for it; 0 when no scale could be found.
    double varianceFactor = 0;
};

/// The free network carried onto the control points by an unweighted fit.
struct [[nodiscard]] SevenParameterResult {
    bool valid = false;
    bool canceled = false;
    std::uint64_t revision = 0;
    std::string message;
    SevenParameters sevenParameters;
    std::vector<AdjustedPoint> transformedPoints; // name, xyz and geodetic only
    std::vector<std::string> commonPoints;
    int componentCount = 0;
    int redundancy = 0;
    double rmsResidual = 0;
};

struct [[nodiscard]] ControlScreeningResult {
    bool valid = false;
    bool canceled = false;
    bool automaticWeightingAvailable = false;
    std::string unavailableReason;
    std::uint64_t revision = 0;
    std::string message;
    std::vector<ControlScreeningEntry> entries; // the network's control points, in project order
    SevenParameters sevenParameters;
    double sigmaHorizontal = 0;
    double sigmaVertical = 0;
    int iterations = 0;
};

/// What the residual tables say about a control point; `entry` is null when the result has none.
inline const char* ScreeningStateText(const ControlScreeningResult& result,
                                      const ControlScreeningEntry* entry)
{
    if (!entry)
        return "未关联基线";
    if (!entry->automaticWeight)
        return "未参与拟合";
    if (!result.automaticWeightingAvailable)
        return "残差有效，自动估权不可用";
    if (entry->flagged)
        return "降权待核查";
    return entry->upperBoundHorizontal || entry->upperBoundVertical ? "保守自动定权" : "未标记异常";
}

} // namespace JqDomain::Gnss

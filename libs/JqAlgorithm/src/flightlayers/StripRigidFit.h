#pragma once

#include "trajectory/EastNorth.h"

#include <array>
#include <map>
#include <optional>

namespace JqAlgorithm {

/// The height of one strip above another in a grid cell, measured on each share of the samples.
struct FlightLayerFoldConstraint {
    EastNorth centre;
    std::array<double, 3> values{}; // A, B and C
};

/// By the two strips, the lower index first.
using FlightLayerFoldConstraintMap =
    std::map<std::pair<int, int>, std::vector<FlightLayerFoldConstraint>>;

struct RigidFitConfiguration {
    bool tiltModel = false; // else heights are only shifted
    double huberThreshold = 0.04;
    double tiltDamping = 0;
};

struct StripRigidSolution {
    /// Slopes are metres of height over this distance.
    static constexpr double Lever = 500;

    double CorrectionAt(int strip, EastNorth place) const;

    EastNorth reference;
    std::map<int, std::array<double, 3>> parameters; // shift, slopes east and north; each sums to 0
    double pivotRatio = 0;
    int iterations = 0;
};

/// Robust least squares on the first `shares` values of each constraint; nothing when singular.
std::optional<StripRigidSolution>
FitStripRigidParameters(const FlightLayerFoldConstraintMap& constraints, int shares,
                        const RigidFitConfiguration& configuration);

} // namespace JqAlgorithm

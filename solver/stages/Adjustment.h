#pragma once

#include "stages/StaticSolve.h"

// What the triple-difference, float and fixed adjustments have in common.

namespace mostrane {

/// IGG III: 1 for a standardised residual up to `full`, falling to 0 at `limit`; 0 for NaN.
inline double RobustWeight(double standardised, double full, double limit)
{
    const double size = std::abs(standardised);
    if (size <= full)
        return 1;
    return size <= limit ? full / size * Square((limit - size) / (limit - full)) : 0;
}

/// The outcome of an adjustment, in metres.
struct BaselineEstimate {
    XYZPosition rover;
    kerv::dMatrix covariance{3, 3}; // Earth-fixed
    int degreesOfFreedom = 0;
    double rms = 0;
    double sigma0 = 0;
    double aprioriSigma = 0;
};

/// Fills all of a result but its mode, usage ratio and DOP.
void DescribeBaseline(const BaselineEstimate& estimate, const XYZPosition& base,
                      SolveResult& result);

/// The share of the observations that an adjustment kept, times the share of the input's time in
/// which both receivers observed.
double UsageRatio(const SolveData& data, int keptObservations, int firstObservations);

} // namespace mostrane

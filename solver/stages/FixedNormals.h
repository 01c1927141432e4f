#pragma once

#include "stages/TimeCorrelation.h"
#include "stages/ZenithDelayModel.h"

namespace mostrane {

/// What one iteration of the fixed solution starts from.
struct FixedIteration {
    int number = 0;
    const CommonParameters& common;
    const ZenithDelayModel& zenith;
    double aprioriSigma = 0;
    double robustScale = 0; // metres
    int mutedSpan = -1;     // a zenith-delay span whose epochs shall not move the rover
};

/// The parameters are the common ones, then those of the zenith delays.
struct FixedNormals : NormalEquations, PassSums {
    using NormalEquations::NormalEquations;

    ArcMeans arcMeans;
};

/// One pass over all epochs with the ambiguities of `result` held fixed. Also rewrites its counts,
/// residuals and DOP. A stop leaves everything half done.
FixedNormals AccumulateFixedNormals(StaticSolve& solve, const FixedIteration& iteration,
                                    SolveResultFixed& result);

/// Of one single difference in a combination, in m²; it grows toward the horizon and with the
/// length of the baseline.
double FixedObservationVariance(int slot, double sinElevation, double distance,
                                const Combination& combination);

/// GDOP, PDOP, HDOP, VDOP and TDOP from unit vectors toward the satellites, or away from them;
/// nothing for fewer than five, or for directions that fix no position.
std::optional<std::array<double, 5>> ComputeDop(std::span<const NEUPosition> directions);

} // namespace mostrane

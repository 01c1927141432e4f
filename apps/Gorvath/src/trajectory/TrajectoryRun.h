#pragma once

#include "baseline/CommonEpochs.h"
#include "trajectory/SolvedEpochs.h"
#include "trajectory/TrajectoryTask.h"
#include "worker/Exchange.h"

namespace Gorvath {

struct Trajectory {
    std::vector<SolvedEpoch> epochs; // never empty
    int observedEpochs = 0;          // of the rover
    QString configuration;
    QString baseWarning; // for the user; mostly empty

    QString MessageOf(const QString& solution) const
    {
        return baseWarning.isEmpty() ? solution : solution + "；" + baseWarning;
    }
};

/// Where the rover's antenna was at each of its epochs in the period. Leaves "trajectory.pos",
/// "solution.pos" and "effective.conf" in the exchange folder, or throws the user's message.
Trajectory SolveTrajectory(const TrajectoryTask& task, Period period, Exchange& exchange);

/// The name and version of the program behind it.
inline constexpr char TrajectoryEngine[] = "RTKLIB 2.4.3 b34";

} // namespace Gorvath

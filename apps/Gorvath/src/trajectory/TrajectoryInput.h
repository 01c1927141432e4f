#pragma once

#include "trajectory/TrajectoryRun.h"

namespace Gorvath {

struct RoverEpochs {
    int count = 0;
    Period period; // from the first to the last
};

/// Unpacks "rover.obs", "base.obs" and "nav.rnx" into the exchange folder. Throws the user's
/// message when the stations didn't observe together.
RoverEpochs WriteTrajectoryInput(const TrajectoryTask& task, Period period,
                                 const Exchange& exchange);

} // namespace Gorvath

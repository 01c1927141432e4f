#pragma once

#include "trajectory/TrajectoryRun.h"

namespace Gorvath {

/// Unpacks "rover.obs", "base.obs" and "nav.rnx" into the exchange folder. Returns the number of
/// the rover's epochs. Throws the user's message when the stations didn't observe together.
int WriteTrajectoryInput(const TrajectoryTask& task, Period period, const Exchange& exchange);

} // namespace Gorvath

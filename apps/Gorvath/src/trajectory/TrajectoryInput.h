#pragma once

#include "baseline/CommonEpochs.h"
#include "trajectory/TrajectoryTask.h"
#include "worker/Exchange.h"

namespace Gorvath {

/// The observations of a kinematic file and its base, in time order.
struct TrajectoryInput {
    std::vector<ObservationEpoch> rover;
    std::vector<ObservationEpoch> base;
    NavigationFile navigation;

    /// From the rover's first epoch to its last.
    Period RoverPeriod() const;
};

/// Throws the user's message when the stations didn't observe together.
TrajectoryInput ReadTrajectoryInput(const TrajectoryTask& task, Period period,
                                    const std::function<void()>& tick);

/// As "rover.obs", "base.obs" and "nav.rnx".
void WriteTrajectoryInput(TrajectoryInput input, const Exchange& exchange);

} // namespace Gorvath

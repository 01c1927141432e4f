#pragma once

#include "baseline/BroadcastRecords.h"
#include "trajectory/TrajectoryInput.h"

namespace Gorvath {

/// What the ranges alone tell of a kinematic file and its base, good to some metres.
class RangePositions {
public:
    /// Refers to the input.
    RangePositions(const TrajectoryTask& task, const TrajectoryInput& input);

    /// Where the base's mark lies for the solution: as given, or as measured when the two are so
    /// far apart that the given one would bend the trajectory.
    JqDomain::Gnss::Triple BaseMark();
    /// The rover flew so high above this position that the air between them matters.
    bool RoverClimbsAbove(const JqDomain::Gnss::Triple& position);

private:
    const TrajectoryTask& m_task;
    const TrajectoryInput& m_input;
    BroadcastRecords m_navigation;
    StaticConfig_t m_config;
};

} // namespace Gorvath

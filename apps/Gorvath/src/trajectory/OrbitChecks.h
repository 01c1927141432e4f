#pragma once

#include "baseline/BroadcastRecords.h"
#include "trajectory/TrajectoryInput.h"

namespace Gorvath {

/// What the broadcast orbits tell of a kinematic file and its base before they are solved.
class OrbitChecks {
public:
    /// Refers to the input.
    OrbitChecks(const TrajectoryTask& task, TrajectoryInput& input);

    /// Marks the phases of both that jumped, though no flag and no second band says so.
    void MarkPhaseJumps();
    /// Where the base's mark lies for the solution: as given, or as measured when the two are so
    /// far apart that the given one would bend the trajectory.
    JqDomain::Gnss::Triple BaseMark();
    /// The rover flew so high above this position, or so deep below, that the air between them
    /// matters.
    bool RoverLeavesLevelOf(const JqDomain::Gnss::Triple& position);

private:
    const TrajectoryTask& m_task;
    TrajectoryInput& m_input;
    BroadcastRecords m_navigation;
    StaticConfig_t m_config;
};

} // namespace Gorvath

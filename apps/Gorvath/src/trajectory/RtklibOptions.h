#pragma once

#include "trajectory/TrajectoryTask.h"

namespace Gorvath {

enum class Direction { Forward, Backward };

/// What a run assumes beyond the task's settings.
struct TrajectoryModel {
    JqDomain::Gnss::Triple baseMark{};
    bool estimatesTroposphere = false;
};

/// The option file of a run: the settings' own options, and what must hold for all runs. The
/// solution is the rover's antenna, at its phase centre.
QString RtklibOptions(const TrajectoryTask& task, const TrajectoryModel& model,
                      Direction direction);

} // namespace Gorvath

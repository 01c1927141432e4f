#pragma once

#include "gnss/Project.h"
#include "gnss/TrajectoryRecords.h"
#include "jobs/Progress.h"

#include <string>
#include <vector>

namespace JqService::Gnss {

/// The file that holds the trajectory of the task's result; empty when there is none.
std::string FindTaskTrajectoryFile(const JqDomain::Gnss::BaselineTask& task);

/// One trajectory for each base and rover file with a current kinematic or record-point result.
/// One that can't be read or projected comes with its error. Throws only JqShared::Canceled.
std::vector<JqDomain::Gnss::PpkTrajectory>
LoadPpkTrajectories(const JqDomain::Gnss::Project& project,
                    const JqShared::CancelCallback& cancel = {});

} // namespace JqService::Gnss

#pragma once

#include "gnss/Project.h"
#include "jobs/Progress.h"

#include <functional>
#include <string>
#include <vector>

namespace JqService::Gnss {

using TaskResultCallback = std::function<void(const JqDomain::Gnss::BaselineProcessingResult&)>;

/// Processes record points of one base and rover file with one run of the worker: the first task
/// starts it, and the others take their points from its folder. A group of one may be any task.
/// The first id always gives a result; later ones that name no task are skipped, and a cancel ends
/// the list. Otherwise as GnssProcessingService::Process.
std::vector<JqDomain::Gnss::BaselineProcessingResult>
ProcessTaskGroup(const JqDomain::Gnss::Project& project, const std::vector<std::string>& taskIds,
                 const JqShared::CancelCallback& cancel = {},
                 const JqShared::ProgressCallback& progress = {},
                 const TaskResultCallback& onResult = {});

} // namespace JqService::Gnss

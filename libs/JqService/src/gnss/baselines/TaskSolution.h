#pragma once

#include "gnss/baselines/TaskInputs.h"

namespace JqService::Gnss {

/// Fills the solution, configuration and point coordinate of `outcome` from the result of a worker
/// that succeeded. Throws the user's message for what no project could use or store; a solution
/// that is merely poor passes.
void ReadTaskSolution(const QJsonObject& result, const TaskInputs& inputs,
                      JqDomain::Gnss::BaselineProcessingResult& outcome);

} // namespace JqService::Gnss

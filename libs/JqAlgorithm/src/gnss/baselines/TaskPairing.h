#pragma once

#include "gnss/Project.h"

namespace JqAlgorithm::Gnss {

/// Makes one task of each static file with every other station or record point that was observed
/// at the same time, unless the user has deleted it. A task that existed before keeps its switches,
/// settings and result. Throws for a time without UTC, and then leaves the project as it was.
void PairBaselineTasks(JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

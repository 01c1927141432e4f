#pragma once

#include "gnss/Project.h"

#include <span>

namespace JqAlgorithm::Gnss {

/// Takes the baselines of a file into the project. A side that was observed before is a repeat,
/// wanted as a check: it gets an id of its own. Throws for the same vector of the same period,
/// which would count one observation twice.
void AppendImportedBaselines(JqDomain::Gnss::Project& project,
                             std::span<const JqDomain::Gnss::Baseline> imported);

} // namespace JqAlgorithm::Gnss

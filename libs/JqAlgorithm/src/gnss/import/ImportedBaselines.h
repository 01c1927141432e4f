#pragma once

#include "gnss/Project.h"

#include <span>

namespace JqAlgorithm::Gnss {

/// Takes the baselines of a file into the project. Vectors that it has already are passed over; a
/// file without any other throws. What was solved anew replaces the imported baseline, which keeps
/// its id and use. A side of another session is a repeat, wanted as a check: it gets an id of its
/// own.
void TakeImportedBaselines(JqDomain::Gnss::Project& project,
                           std::span<const JqDomain::Gnss::Baseline> imported);

} // namespace JqAlgorithm::Gnss

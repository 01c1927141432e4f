#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"

#include <string>
#include <vector>

namespace JqService::Gnss {

/// What the user should know of each base of the flights that isn't where it stood, or whose
/// position is only the one in its observation file, mostly a receiver's rough one: all photos are
/// off by as much. `adjusted`, which may be null, is a result that known points hold: it tells the
/// position, or that there's no fault.
std::vector<std::string> WarnOfRoughBases(const JqDomain::Gnss::Project& project,
                                          const JqDomain::Gnss::AdjustmentResult* adjusted);

} // namespace JqService::Gnss

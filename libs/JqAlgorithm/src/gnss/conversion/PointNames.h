#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/Project.h"

#include <span>

namespace JqAlgorithm::Gnss {

/// Control points that hold nothing, since the station where they lie has another name: "gp01" and
/// "GP01". Empty when there are none.
std::string FindMisnamedControls(const JqDomain::Gnss::Project& project,
                                 std::span<const JqDomain::Gnss::CoordinateRow> rows);

/// Two stations that lie in one place and were never observed together: one mark, whose name was
/// typed in two ways, so that its sessions check nothing. Empty when there are none.
std::string FindMarksOfTwoNames(const JqDomain::Gnss::Project& project,
                                std::span<const JqDomain::Gnss::CoordinateRow> rows);

} // namespace JqAlgorithm::Gnss

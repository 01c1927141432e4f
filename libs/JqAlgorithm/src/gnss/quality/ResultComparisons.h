#pragma once

#include "gnss/AdjustedPoint.h"
#include "gnss/ComparisonRecords.h"
#include "gnss/Project.h"

namespace JqAlgorithm::Gnss {

/// The ten comparisons that the window offers, in its order.
const std::vector<JqDomain::Gnss::ComparisonDefinition>& ComparisonDefinitionTable();

/// Left minus right for every left point that has a counterpart. `right` is not read when the
/// definition compares with the project's control points.
JqDomain::Gnss::ResultComparison
CompareResults(const JqDomain::Gnss::Project& project,
               const JqDomain::Gnss::ComparisonDefinition& definition,
               const std::vector<JqDomain::Gnss::AdjustedPoint>& left,
               const std::vector<JqDomain::Gnss::AdjustedPoint>& right);

} // namespace JqAlgorithm::Gnss

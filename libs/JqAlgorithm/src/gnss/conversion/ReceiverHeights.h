#pragma once

#include "gnss/ComparisonRecords.h"
#include "gnss/Project.h"

#include <span>

namespace JqAlgorithm::Gnss {

/// Metres by which a receiver may be wrong that finds itself from ranges alone.
inline constexpr double MostReceiverError = 15;

/// Known heights above sea level that were taken for ellipsoidal ones lift the whole network by the
/// geoid's height, and no residual shows it. The receivers' own positions do. Empty when they
/// agree.
std::string FindHeightsAboveSea(const JqDomain::Gnss::Project& project,
                                std::span<const JqDomain::Gnss::CoordinateRow> rows);

} // namespace JqAlgorithm::Gnss

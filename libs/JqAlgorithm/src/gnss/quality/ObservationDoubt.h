#pragma once

#include "gnss/AdjustmentRecords.h"

namespace JqAlgorithm::Gnss {

/// Repeated baselines and loops that exceed their limits or differ in height, and the station that
/// they have in common. Empty when there are none.
std::string FindObservationDoubt(const JqDomain::Gnss::QualityCheckSet& checks);

} // namespace JqAlgorithm::Gnss

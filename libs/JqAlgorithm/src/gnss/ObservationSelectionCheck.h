#pragma once

#include "gnss/BaselineTaskRecords.h"

#include <string_view>

namespace JqAlgorithm::Gnss {

/// No excluded period may end later.
inline constexpr double LatestEndGps = 1e11;

/// One of the system letters GRECJI and 01 to 99, or an SBAS number from 120 to 158.
bool IsValidSatelliteId(std::string_view id);

/// The user's message for the first fault, or an empty text. Each satellite may occur once, and
/// its excluded periods must ascend without touching.
std::string
ValidateObservationSelections(const std::vector<JqDomain::Gnss::ObservationSelection>& selections);

} // namespace JqAlgorithm::Gnss

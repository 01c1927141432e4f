#pragma once

#include "gnss/BaselineTaskRecords.h"

#include <string>
#include <string_view>
#include <vector>

namespace JqAlgorithm::Gnss {

/// "enable" or "disable" a satellite, or "exclude", "restore" or "keep-only" its period from
/// `start` to `end`, which must lie in the task's window. Periods are cut and joined in whole
/// milliseconds. Returns the user's message and changes nothing when the edit is refused.
[[nodiscard]] std::string
ApplySatelliteEdit(std::vector<JqDomain::Gnss::ObservationSelection>& selections,
                   const std::string& satellite, std::string_view operation, double start,
                   double end, double taskStart, double taskEnd);

/// Cuts the excluded periods to a window. What is left empty goes: a period, and the selection of
/// an enabled satellite.
void ClipObservationSelections(std::vector<JqDomain::Gnss::ObservationSelection>& selections,
                               double start, double end);

} // namespace JqAlgorithm::Gnss

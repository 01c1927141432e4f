#pragma once

#include "gnss/Project.h"

#include <string>
#include <string_view>

namespace JqAlgorithm::Gnss {

/// The gate before every computation on a network: the project's first fault as a message for the
/// user, or an empty text. Never throws for bad data.
std::string ValidateAdjustmentInput(const JqDomain::Gnss::Project& project);

/// The same for standard, grade and baselines alone, which is all that the raw checks read.
std::string ValidateObservationInput(const JqDomain::Gnss::Project& project);

/// "yyyy-MM-ddTHH:mm:ss" with up to nine decimals, no trailing zero and no zone. Such texts sort
/// in the order of time.
bool IsValidObservationTime(std::string_view text);

} // namespace JqAlgorithm::Gnss

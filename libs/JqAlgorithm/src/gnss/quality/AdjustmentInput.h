#pragma once

#include "gnss/NetworkInput.h"
#include "jobs/Progress.h"

#include <string>
#include <string_view>

namespace JqAlgorithm::Gnss {

/// The gate before every computation on a network: the project's first fault as a message for the
/// user, or an empty text. It only throws when canceled.
std::string ValidateAdjustmentInput(const NetworkInput& input,
                                    const JqShared::CancelCallback& cancel = {});

/// The same for standard, grade and baselines alone, which is all that the raw checks read.
std::string ValidateObservationInput(const NetworkInput& input,
                                     const JqShared::CancelCallback& cancel = {});

/// "yyyy-MM-ddTHH:mm:ss" with up to nine decimals, no trailing zero and no zone. Such texts sort
/// in the order of time.
bool IsValidObservationTime(std::string_view text);

} // namespace JqAlgorithm::Gnss

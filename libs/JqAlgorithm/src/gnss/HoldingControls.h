#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"

namespace JqAlgorithm::Gnss {

/// The controls as an adjustment takes them: what isn't known follows the network and holds
/// nothing.
std::vector<JqDomain::Gnss::ControlPoint> HoldingControls(const NetworkInput& input);

/// Names the controls that are ticked for this mode and hold nothing, if any. A failure may come of
/// that.
std::string DescribeReleasedControls(const NetworkInput& input,
                                     JqDomain::Gnss::AdjustmentMode mode);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"
#include "jobs/Progress.h"

namespace JqAlgorithm::Gnss {

/// Gives the points their plane coordinates, and the result the settings behind them. A
/// three-dimensional result is shown on the standard three-degree zone at height 0. Where that is
/// not the project's plane, the four parameters fitted there don't apply, and heights come from
/// the project's own settings. A point that can't be projected gets none.
void AttachPlaneCoordinates(const NetworkInput& input, JqDomain::Gnss::AdjustmentResult& result,
                            const JqShared::CancelCallback& cancel = {});

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/adjustment/NetworkInput.h"
#include "jobs/Progress.h"

namespace JqAlgorithm::Gnss {

/// Whether the settings turn, shift or scale the plane.
bool HasFourParameters(const JqDomain::GaussProjectionSettings& settings);

/// The settings hold a height fit that their model applies; a constant anomaly is none.
bool HasHeightFitting(JqDomain::GaussProjectionSettings settings);

/// With no height constrained, an adjustment takes up a scale difference by lifting or sinking the
/// whole network, easily by a hundred metres. Its plane coordinates are good.
bool HasUsableHeights(const JqDomain::Gnss::AdjustmentResult& result);

inline constexpr char UnusableHeightsNote[] = "未约束高程，成果的高程不可使用";

/// Gives the points their plane coordinates, and the result the settings behind them. A
/// three-dimensional result is shown on the standard three-degree zone at height 0. Where that is
/// not the project's plane, the four parameters fitted there don't apply, and heights come from
/// the project's own settings. A point that can't be projected gets none.
void AttachPlaneCoordinates(const NetworkInput& input, JqDomain::Gnss::AdjustmentResult& result,
                            const JqShared::CancelCallback& cancel = {});

} // namespace JqAlgorithm::Gnss

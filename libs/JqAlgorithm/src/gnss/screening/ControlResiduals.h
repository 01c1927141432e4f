#pragma once

#include "gnss/adjustment/NetworkAdjustment.h"

// The free network compared with the control points through seven parameters. Neither function
// throws: a failed result holds only its message. Any thread may call them.
namespace JqAlgorithm::Gnss {

/// Fits by plain least squares on the weighted and fixed controls, and transforms every point.
JqDomain::Gnss::SevenParameterResult
ComputeFreeNetworkSevenParameters(const JqDomain::Gnss::Project& project,
                                  const JqDomain::Gnss::AdjustmentResult& freeResult,
                                  const CancelCallback& cancel = {});

/// Adjusts the free network, screens the weighted and fixed controls (with three it only fits) and
/// gives every control point of the network its residual.
JqDomain::Gnss::ControlScreeningResult
ComputeControlResiduals(const JqDomain::Gnss::Project& project, const CancelCallback& cancel = {},
                        const SharedQuality& previousQuality = {});

} // namespace JqAlgorithm::Gnss

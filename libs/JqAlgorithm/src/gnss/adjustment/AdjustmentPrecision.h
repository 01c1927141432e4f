#pragma once

#include "gnss/adjustment/NetworkSolution.h"

namespace JqAlgorithm::Gnss {

/// Fills the points, the residuals of baselines and controls, vTPv, sigma0 and every precision.
/// The result's degrees of freedom must be set.
void DescribeSolution(const NetworkModel& model, const NetworkSolution& solution,
                      const AdjustmentCallbacks& callbacks,
                      JqDomain::Gnss::AdjustmentResult& result);

} // namespace JqAlgorithm::Gnss

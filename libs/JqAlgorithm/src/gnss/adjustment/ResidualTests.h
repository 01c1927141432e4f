#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"
#include "jobs/Progress.h"

// The statistical tests of an adjustment. Each reads the residuals of a result and writes its
// verdicts into it.
namespace JqAlgorithm::Gnss {

/// The network has redundancy, so sigma0 says something.
bool HasPosteriorPrecision(const JqDomain::Gnss::AdjustmentResult& result);

/// The χ² test. `referenceFactor` is the a-priori standard deviation of unit weight. Also puts the
/// baselines' largest standardized residuals on the scale of the suggested factor.
void TestVarianceFactor(double referenceFactor, JqDomain::Gnss::AdjustmentResult& result);

/// The tau test of every testable baseline component.
void TestOutliers(JqDomain::Gnss::AdjustmentResult& result);

/// Compares the residuals with three times the project's baseline error. In a constrained result
/// only those that have their free-network counterpart are checked, and by the difference.
void CheckBaselineComponents(const NetworkInput& input, JqDomain::Gnss::AdjustmentResult& result,
                             const JqShared::CancelCallback& cancel);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/AdjustmentProgress.h"
#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"

namespace JqAlgorithm::Gnss {

using SharedQuality = std::shared_ptr<const JqDomain::Gnss::ObservationQuality>;

/// One least-squares pass over the enabled baselines, with precisions, tests and quality checks.
/// It neither weights controls nor iterates: users' runs go through RunConstrainedAdjustment.
/// Never throws; a failed result has its message and no points. Any thread may call it.
/// In the free mode `screening` receives the covariance of the automatically weighted controls.
/// `previousQuality` saves the loop search when the baselines are still the same.
JqDomain::Gnss::AdjustmentResult
RunNetworkAdjustment(const NetworkInput& input, JqDomain::Gnss::AdjustmentMode mode,
                     const AdjustmentCallbacks& callbacks = {},
                     JqDomain::Gnss::ScreeningInput* screening = nullptr,
                     const SharedQuality& previousQuality = {});

/// The least squares alone, without quality checks and baseline geometry. The input must come from
/// a valid project.
JqDomain::Gnss::AdjustmentResult RunUncheckedAdjustment(const NetworkInput& input,
                                                        JqDomain::Gnss::AdjustmentMode mode,
                                                        const AdjustmentCallbacks& callbacks);

/// Judges a result by the chosen standard and grade. Throws when canceled.
void AttachQualityChecks(const NetworkInput& input, const SharedQuality& previousQuality,
                         const AdjustmentCallbacks& callbacks,
                         JqDomain::Gnss::AdjustmentResult& result);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"
#include "gnss/adjustment/AdjustmentProgress.h"

namespace JqAlgorithm::Gnss {

using SharedQuality = std::shared_ptr<const JqDomain::Gnss::ObservationQuality>;

/// One least-squares pass over the enabled baselines, with precisions, tests and quality checks.
/// It neither weights controls nor iterates: users' runs go through RunConstrainedAdjustment.
/// Never throws; a failed result has its message and no points. Any thread may call it.
/// In the free mode `screening` receives the covariance of the automatically weighted controls.
/// `previousQuality` saves the loop search when the baselines are still the same.
JqDomain::Gnss::AdjustmentResult
RunNetworkAdjustment(const JqDomain::Gnss::Project& project, JqDomain::Gnss::AdjustmentMode mode,
                     const AdjustmentCallbacks& callbacks = {},
                     JqDomain::Gnss::ScreeningInput* screening = nullptr,
                     const SharedQuality& previousQuality = {});

/// The same without quality checks and baseline geometry, for results that are not final yet.
JqDomain::Gnss::AdjustmentResult RunUncheckedAdjustment(const JqDomain::Gnss::Project& project,
                                                        JqDomain::Gnss::AdjustmentMode mode,
                                                        const AdjustmentCallbacks& callbacks);

/// Adds what RunUncheckedAdjustment leaves out. Throws when canceled.
void AttachQualityChecks(const JqDomain::Gnss::Project& project,
                         const SharedQuality& previousQuality, const AdjustmentCallbacks& callbacks,
                         JqDomain::Gnss::AdjustmentResult& result);

} // namespace JqAlgorithm::Gnss

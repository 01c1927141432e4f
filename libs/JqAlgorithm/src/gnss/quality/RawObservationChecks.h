#pragma once

#include "gnss/NetworkInput.h"
#include "gnss/QualityCheckRecords.h"
#include "jobs/Progress.h"

#include <memory>

// The checks that need no adjustment: repeated baselines and loop closures.
namespace JqAlgorithm::Gnss {

/// Returns `previous` itself when baselines, standard and grade are unchanged, and only judges its
/// items anew when the baselines are. Throws the user's message for invalid baselines.
std::shared_ptr<const JqDomain::Gnss::ObservationQuality>
CheckRawObservations(const NetworkInput& input,
                     const std::shared_ptr<const JqDomain::Gnss::ObservationQuality>& previous = {},
                     const JqShared::CancelCallback& cancel = {});

/// Searches, measures and judges. The baselines must be valid.
JqDomain::Gnss::QualityCheckSet RunRawChecks(const NetworkInput& input,
                                             const JqShared::CancelCallback& cancel = {});

/// The baseline's vector from `first` to `second`. Throws when those are not its ends.
JqDomain::Gnss::Triple OrientBaseline(const JqDomain::Gnss::Baseline& baseline,
                                      const std::string& first, const std::string& second);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"
#include "gnss/QualityCheckRecords.h"

#include <memory>

// Between tasks and the network. The checks of the network throw the user's message when the
// baselines are invalid; they skip their search while `previous` still fits the baselines.
namespace JqAlgorithm::Gnss {

using SharedObservationQuality = std::shared_ptr<const JqDomain::Gnss::ObservationQuality>;

/// Decides for each task, with a reason, whether its result enters the adjustment. The user's
/// choice wins, except for a trajectory.
void EvaluateAdjustmentParticipation(JqDomain::Gnss::Project& project);

/// What an adjustment would leave out.
struct LeftOutBaselines {
    std::string text;                  // for the user: how many, and why; empty when all take part
    std::vector<std::string> solvable; // tasks that would take part once they are solved (again)
};
LeftOutBaselines FindLeftOutBaselines(const JqDomain::Gnss::Project& project);

/// Renews each task's notes on failed checks, its own and the network's. Returns the latter.
SharedObservationQuality UpdateTaskQualityIssues(JqDomain::Gnss::Project& project,
                                                 const SharedObservationQuality& previous = {});

/// Repeated baselines and loops among the imported baselines and the current fixed results, except
/// what the user has switched off.
SharedObservationQuality EvaluateObservationQuality(const JqDomain::Gnss::Project& project,
                                                    const SharedObservationQuality& previous = {});

/// What the quality table shows: the raw checks, and those of `result` unless it is null.
JqDomain::Gnss::QualityCheckSet
ProjectQualityChecks(const JqDomain::Gnss::Project& project,
                     const JqDomain::Gnss::ObservationQuality& quality,
                     const JqDomain::Gnss::AdjustmentResult* result);

} // namespace JqAlgorithm::Gnss

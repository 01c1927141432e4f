#pragma once

#include "gnss/Project.h"

// The solved positions of record points, which lie among a project's approximate stations.
namespace JqWorkflow {

/// Stores the position that a run has solved.
void TakePointPosition(JqDomain::Gnss::Project& project, const std::string& name,
                       const JqDomain::Gnss::BaselineProcessingResult& result);

/// A point that was solved from several bases keeps its position while a baseline that gives it is
/// current and takes part in the adjustment. After that it gets another's, if there is one.
void FollowRecordPointBaselines(JqDomain::Gnss::Project& project);

/// After their bases have moved with the network, by metres at most: the vectors to record points,
/// unlike a trajectory, stay as they are.
void KeepRecordPointBaselines(JqDomain::Gnss::Project& project);

} // namespace JqWorkflow

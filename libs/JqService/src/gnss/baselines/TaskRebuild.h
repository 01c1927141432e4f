#pragma once

#include "gnss/baselines/TaskParticipation.h"

// Tasks are never entered by hand: they follow from the observation files. These functions change
// the project in place and may throw the user's message half way, so give them a working copy.
// With the project's last network checks as `previous`, an unchanged network isn't searched again.
namespace JqService::Gnss {

using JqAlgorithm::Gnss::SharedObservationQuality;

/// Renews the tasks, their participation and their notes, and returns the network checks. Older
/// projects kept each record point as a file of its own; those are folded into their kinematic
/// file, which is read again unless `keepStoredFiles`.
SharedObservationQuality RebuildBaselineTasks(JqDomain::Gnss::Project& project,
                                              bool keepStoredFiles = false,
                                              const SharedObservationQuality& previous = {});

/// After opening: outdates the results whose caches are gone or whose inputs differ, and rebuilds.
SharedObservationQuality RefreshTasksOnOpen(JqDomain::Gnss::Project& project, bool keepStoredFiles);

/// Kinematic results depend on control points too, so any edit may outdate them.
void InvalidateChangedKinematicTasks(JqDomain::Gnss::Project& project);

/// Outdates every current task whose input signature differs. True when any.
bool InvalidateChangedTasks(JqDomain::Gnss::Project& project);

} // namespace JqService::Gnss

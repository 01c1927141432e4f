#pragma once

#include "gnss/Project.h"
#include "gnss/store/ProjectFile.h"

// Steps that several of the controller's edits take on their working copy, on any thread.
namespace JqWorkflow {

/// Writes the project, and replaces it with what the file then holds. Throws the user's message.
void SaveAndReload(JqDomain::Gnss::Project& project, const std::string& path,
                   const JqIO::Gnss::SaveProgress& progress = {});

/// Gives a project without a projection the three-degree zone of its points.
void ApplySuggestedCentralMeridian(JqDomain::Gnss::Project& project);

/// Renews the positions that come from observation headers. Any other position of a name wins.
void RefreshRinexApproximateStations(JqDomain::Gnss::Project& project);

/// The first station of that name, which is appended when there is none.
JqDomain::Gnss::ApproximateStation& ApproximateStationNamed(JqDomain::Gnss::Project& project,
                                                            const std::string& name);

/// Outdates the kinematic tasks that hang on this base's coordinates. True when there is any.
bool OutdateKinematicTasksOfBase(JqDomain::Gnss::Project& project, const std::string& station);

} // namespace JqWorkflow

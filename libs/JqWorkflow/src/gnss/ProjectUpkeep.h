#pragma once

#include "gnss/Project.h"

// Steps that several of the controller's edits take on their working copy, on any thread.
namespace JqWorkflow {

/// A line of the change log, with the present time.
void AddToHistory(JqDomain::Gnss::Project& project, const std::string& text);

/// Gives a project without a projection the three-degree zone of its points.
void ApplySuggestedCentralMeridian(JqDomain::Gnss::Project& project);

/// Renews the positions that come from observation headers. Any other position of a name wins.
void RefreshRinexApproximateStations(JqDomain::Gnss::Project& project);

/// The first station of that name, which is appended when there is none.
JqDomain::Gnss::ApproximateStation& ApproximateStationNamed(JqDomain::Gnss::Project& project,
                                                            const std::string& name);

/// After a change of the control's coordinate: what was computed from that follows it.
void FollowCoordinate(const JqDomain::Gnss::Project& project,
                      JqDomain::Gnss::ControlPoint& control);

} // namespace JqWorkflow

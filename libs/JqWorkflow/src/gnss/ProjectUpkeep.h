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

/// A target that was only computed from the coordinate, as that of a point added from a station,
/// follows it and the projection. One from a file has fewer digits than that. A height that the
/// user typed beside a computed plane position stays.
void MoveComputedTarget(const JqDomain::Gnss::ControlPoint& stored,
                        const JqDomain::GaussProjectionSettings& storedProjection,
                        JqDomain::Gnss::ControlPoint& edited,
                        const JqDomain::GaussProjectionSettings& projection);

/// After a change of its coordinate: what was computed from that follows it.
void FollowCoordinate(const JqDomain::Gnss::Project& project,
                      const JqDomain::Gnss::ControlPoint& stored,
                      JqDomain::Gnss::ControlPoint& edited);

/// Outdates the kinematic tasks that hang on this base's coordinates. True when there is any.
bool OutdateKinematicTasksOfBase(JqDomain::Gnss::Project& project, const std::string& station);

} // namespace JqWorkflow

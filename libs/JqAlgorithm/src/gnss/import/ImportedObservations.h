#pragma once

#include "gnss/Project.h"

#include <set>
#include <string>

// How newly read observation records take their place among those of a project.
namespace JqAlgorithm::Gnss {

/// Ends the status of a file that only its cache still holds.
inline constexpr std::string_view MissingSourceNote = "；源文件缺失";

/// Puts the new reading of a changed source in the old record's place. The file keeps its identity,
/// station, mode and navigation files, and a position that the user typed; it and its record points
/// keep their names, and the heights that were entered or converted. Any other height comes wholly
/// from the new reading, so that the height that is shown is always the one that is used.
void ReplaceChangedObservation(JqDomain::Gnss::ObservationFile& file,
                               JqDomain::Gnss::ObservationFile fresh);

/// The source of one of the project's files now lies at `path`: all that names it follows.
void MoveObservationSource(JqDomain::Gnss::Project& project, JqDomain::Gnss::ObservationFile& file,
                           const std::string& path);

/// Outdates the tasks whose base or rover is one of these files.
void MarkTasksOfFilesOutdated(JqDomain::Gnss::Project& project,
                              const std::set<std::string>& fileIds);

/// Points of new kinematic files are new points, whatever they are called, and so is the station of
/// a new static file that an earlier file observed at the same time, or elsewhere. One whose name
/// is taken gets "_2", "_3" and so on, and its file an import note.
void SeparateStationNames(JqDomain::Gnss::Project& project,
                          const std::set<std::string>& newFileIds);

/// Receivers that are too old count the GPS week from 0 again, and so pair with no other: their
/// files get an import note.
void NoteDatesOfAnotherWeekCycle(JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/Project.h"

namespace JqWorkflow {

/// Adds a file's control points or baselines, or throws. Returns what the user should know.
/// A control point that the project has already takes the coordinates from the file, and keeps its
/// constraints and weights; a baseline that was solved anew takes the vector, and keeps its use.
JqDomain::TableNotes TakeNetworkFile(JqDomain::Gnss::Project& project, const std::string& path,
                                     bool controlPoints);

/// The project's control points or baselines for which a file has other numbers than were given;
/// known coordinates with their difference, "P3（相差 0.120 m）". Empty for a file that can't be
/// imported: that says why.
std::vector<std::string> RecordsCorrectedBy(const std::string& path,
                                            const JqDomain::Gnss::Project& project,
                                            bool controlPoints);

} // namespace JqWorkflow

#pragma once

#include "gnss/Project.h"

namespace JqWorkflow {

/// Adds a file's control points or baselines, or throws. A control point that the project has
/// already takes the coordinates from the file, and keeps its constraints and weights.
void TakeNetworkFile(JqDomain::Gnss::Project& project, const std::string& path, bool controlPoints);

/// The project's control points for which a file has other coordinates. Empty for a file that can't
/// be imported: that says why.
std::vector<std::string> ControlPointsCorrectedBy(const std::string& path,
                                                  const JqDomain::Gnss::Project& project);

} // namespace JqWorkflow

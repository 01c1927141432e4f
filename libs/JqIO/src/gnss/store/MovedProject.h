#pragma once

#include "gnss/Project.h"

#include <string>

// A project whose folder is renamed or moved, or whose drive goes, while it is open: its data went
// along, and whoever wrote to the old place would begin a second project there.
namespace JqIO::Gnss {

/// Whether that has happened to a project that was opened or saved. False when only the project
/// file was deleted: the data are there, and a save makes the file anew.
bool HasMovedAway(const JqDomain::Gnss::Project& project);

/// Before a save of a project that has moved away. When `path` is its file in the new place, the
/// project is bound to that. Throws unless the save can then harm nothing.
void FollowMovedProject(JqDomain::Gnss::Project& project, const std::string& path);

} // namespace JqIO::Gnss

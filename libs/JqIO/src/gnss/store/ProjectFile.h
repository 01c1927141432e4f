#pragma once

#include "gnss/Project.h"

#include <functional>
#include <string>

// Opening and saving a GNSS project; docs/formats/gnss-project.md tells what lies on disk. Both run
// on the calling thread, which may be any, and neither throws.
namespace JqIO::Gnss {

/// `name` is the source file whose cache is being written; a percentage of -1 is none.
using SaveProgress =
    std::function<void(const std::string& name, const std::string& message, int percent)>;

/// Saves in place, or as a complete copy when `path` isn't the project's own file. Returns the
/// error for the user, empty on success. Whatever fails, and even when the process is killed, the
/// folder then holds wholly the old project or wholly the new one, and it can be opened.
/// Afterwards `project` is what opening the file would give. After a failure it is spoilt: save a
/// copy of what you still need then.
[[nodiscard]] std::string SaveProject(const std::string& path, JqDomain::Gnss::Project& project,
                                      const SaveProgress& progress = {});
/// The same with a copy: open the file to go on working.
[[nodiscard]] std::string WriteProject(const std::string& path,
                                       const JqDomain::Gnss::Project& project,
                                       const SaveProgress& progress = {});

/// Opens a project container, or the plain JSON text of an older project. The project comes with
/// absolute paths and an empty working cache.
JqDomain::Gnss::ProjectReadResult ProjectFromJson(const std::string& path);

} // namespace JqIO::Gnss

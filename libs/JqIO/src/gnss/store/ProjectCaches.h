#pragma once

#include "gnss/Project.h"

#include <string>

// Where a project's assets lie. Failures are thrown. The functions that take a const project only
// read, and may run on several threads at once.
namespace JqIO::Gnss {

/// Binds a project to its file and gives it a fresh, empty working cache.
void AttachWorkingCache(JqDomain::Gnss::Project& project, const std::string& projectFilePath);

/// The database that holds the asset. Newest first: its independent cache, the working cache, the
/// project's saved caches, the project file itself (older projects).
std::string ResolveObservationCache(const JqDomain::Gnss::Project& project,
                                    const std::string& asset);

inline constexpr char AttachmentCodec[] = "attachment-v1";

/// Takes a file's bytes into the working cache and enters it in `cachedFiles`. Returns the asset
/// id, the SHA-256 of the content. It is a snapshot: a known path isn't read again while that is
/// sound.
std::string ImportProjectAttachment(JqDomain::Gnss::Project& project,
                                    const std::string& sourcePath);

/// Afterwards the target is either the whole attachment or unchanged.
void ExportProjectAttachment(const JqDomain::Gnss::Project& project, const std::string& asset,
                             const std::string& targetPath);

} // namespace JqIO::Gnss

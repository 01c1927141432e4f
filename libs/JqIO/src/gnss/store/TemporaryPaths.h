#pragma once

#include "gnss/GnssValues.h"

#include <QString>

#include <functional>
#include <string>

// Files and folders of a project that last as long as a handle. Each has a lock file beside it, so
// that what a killed program has left can be told from what another window works with. Failures are
// thrown.
namespace JqIO::Gnss {

/// `release` runs when the last copy of the handle goes.
JqDomain::Gnss::TemporaryPathHandle MakePathHandle(const QString& path,
                                                   std::function<void(const QString&)> release);

/// A place for a working cache in "temp" beside the project file: the file is made when something
/// is written to it, so a project on a full or read-only disk can be looked at. The handle deletes
/// it, and tells other windows that the project is open.
JqDomain::Gnss::TemporaryPathHandle CreateCacheWorkspace(const std::string& projectFilePath,
                                                         std::string& workingCachePath);

/// Creates the folder `prefix` + UUID in `parent`. One that isn't removed on release has no lock.
JqDomain::Gnss::TemporaryPathHandle CreateProjectWorkDirectory(const std::string& parent,
                                                               const std::string& prefix,
                                                               bool removeOnRelease);

/// Removes what killed programs have left in a "temp" folder, running tasks excepted.
void ClearKilledWork(const QString& temp);

/// Whether another process has the project open. What killed ones have left must be cleared.
bool IsOpenElsewhere(const QString& temp);

} // namespace JqIO::Gnss

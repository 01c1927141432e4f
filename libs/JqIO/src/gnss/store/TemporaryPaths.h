#pragma once

#include "gnss/GnssValues.h"

#include <QString>

#include <functional>
#include <string>

// Files and folders of a project that last as long as a handle. Failures are thrown.
namespace JqIO::Gnss {

/// `release` runs when the last copy of the handle goes.
JqDomain::Gnss::TemporaryPathHandle MakePathHandle(const QString& path,
                                                   std::function<void(const QString&)> release);

/// Creates an empty working cache in "temp" beside the project file. The handle deletes it.
JqDomain::Gnss::TemporaryPathHandle CreateCacheWorkspace(const std::string& projectFilePath,
                                                         std::string& workingCachePath);

/// Creates the folder `prefix` + UUID in `parent`, which must exist.
JqDomain::Gnss::TemporaryPathHandle CreateProjectWorkDirectory(const std::string& parent,
                                                               const std::string& prefix,
                                                               bool removeOnRelease);

} // namespace JqIO::Gnss

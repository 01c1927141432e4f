#pragma once

#include "gnss/Project.h"

#include <QString>

#include <string>

namespace JqIO::Gnss {

/// An empty folder in "temp" for one run of a task, locked against other runs of that task in any
/// process. It is removed, and the lock freed, with the last copy of the handle. What a killed run
/// has left is cleared first. Throws; never waits for another run.
JqDomain::Gnss::TemporaryPathHandle
AcquireProcessingDirectory(const JqDomain::Gnss::Project& project, const std::string& taskId);

/// Removes what killed runs of a project's tasks have left.
void ClearKilledRuns(const QString& temp);

/// A folder with no link in its path or anywhere below: safe to copy from and to remove.
bool IsPlainDirectoryTree(const QString& path);

/// Stands for a task in the names of files.
QString TaskDigest(const std::string& taskId);

} // namespace JqIO::Gnss

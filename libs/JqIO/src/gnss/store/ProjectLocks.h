#pragma once

#include "gnss/store/ProjectFolder.h"

#include <QStringList>

#include <functional>

class QLockFile;

namespace JqIO::Gnss {

/// Whoever changes a project's files holds this one.
QString ProjectLockPath(const ProjectFolder& folder);
inline constexpr int ProjectLockWaitMs = 5000;

/// A file or folder in "temp" that belongs to a running program has a lock file of its name and
/// this.
inline constexpr char LockSuffix[] = ".lock";

/// Takes the lock, waiting `waitMs` for its owner. A file that no running process holds is no
/// lock, whatever computer's name it bears: a battery may have died over it. When no file can be
/// made there, the lock's error is no LockFailedError, and `errno` says why.
bool TakeLock(QLockFile& lock, int waitMs);

/// Visits the paths of these names whose lock files no running process holds, and removes the
/// locks.
void VisitUnheldLocks(const QString& folder, const QStringList& names,
                      const std::function<void(const QString& path)>& visit);

} // namespace JqIO::Gnss

#pragma once

#include "gnss/store/ProjectFolder.h"

class QLockFile;

namespace JqIO::Gnss {

/// Whoever changes a project's files holds this one.
QString ProjectLockPath(const ProjectFolder& folder);
inline constexpr int ProjectLockWaitMs = 5000;

/// Takes the lock, waiting `waitMs` for its owner. A file that no running process holds is no
/// lock, whatever computer's name it bears: a battery may have died over it.
bool TakeLock(QLockFile& lock, int waitMs);

} // namespace JqIO::Gnss

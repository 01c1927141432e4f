#include "gnss/store/ProjectLocks.h"

#include <QLockFile>

#include <algorithm>

namespace JqIO::Gnss {

QString ProjectLockPath(const ProjectFolder& folder)
{
    return folder.Path("temp/.vezevo-project.lock");
}

bool TakeLock(QLockFile& lock, int waitMs)
{
    constexpr int SigningMs = 100;
    // The owner holds the file open, and then Qt refuses to remove it.
    const auto takeOver = [&] { return lock.removeStaleLockFile() && lock.tryLock(0); };

    lock.setStaleLockTime(0);
    if (lock.tryLock(0))
        return true;
    if (!lock.getLockInfo(nullptr, nullptr, nullptr))
        waitMs = std::max(waitMs, SigningMs); // its owner may just be signing it
    else if (takeOver())
        return true;
    return (waitMs > 0 && lock.tryLock(waitMs)) || takeOver();
}

} // namespace JqIO::Gnss

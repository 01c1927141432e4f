#include "gnss/store/ProjectLocks.h"

#include <QDir>
#include <QFileInfo>
#include <QLockFile>

#include <algorithm>
#include <cerrno>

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
    if (lock.error() != QLockFile::LockFailedError) {
        errno = lock.error() == QLockFile::PermissionError ? EROFS : ENOSPC;
        return false;
    }
    if (!lock.getLockInfo(nullptr, nullptr, nullptr))
        waitMs = std::max(waitMs, SigningMs); // its owner may just be signing it
    else if (takeOver())
        return true;
    return (waitMs > 0 && lock.tryLock(waitMs)) || takeOver();
}

void VisitUnheldLocks(const QString& folder, const QStringList& names,
                      const std::function<void(const QString&)>& visit)
{
    for (const QFileInfo& file : QDir(folder).entryInfoList(names, QDir::Files)) {
        if (!file.fileName().endsWith(LockSuffix))
            continue;
        if (QLockFile lock(file.filePath()); TakeLock(lock, 0))
            visit(file.filePath().chopped(qsizetype(qstrlen(LockSuffix))));
    }
}

} // namespace JqIO::Gnss

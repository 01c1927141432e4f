#include "gnss/store/ProjectLocks.h"

#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QThread>

#include <algorithm>
#include <cerrno>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace JqIO::Gnss {

namespace {

/// An empty lock file is one that its owner may just be signing.
constexpr int SigningMs = 100;

/// Whether the name still leads to the open file, and not to a newer lock.
bool IsStillAt(const QFile& file)
{
    struct stat opened = {};
    struct stat named = {};
    return ::fstat(file.handle(), &opened) == 0 &&
           ::stat(QFile::encodeName(file.fileName()), &named) == 0 &&
           opened.st_dev == named.st_dev && opened.st_ino == named.st_ino;
}

} // namespace

QString ProjectLockPath(const ProjectFolder& folder)
{
    return folder.Path("temp/.vezevo-project.lock");
}

bool TakeLock(QLockFile& lock, int waitMs)
{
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
        waitMs = std::max(waitMs, SigningMs);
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
        // QLockFile would first remove a dead program's lock. A kill right then would leave what it
        // belongs to without one, and nobody would clear that.
        QFile lock(file.filePath());
        if (!lock.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
            continue; // its owner is just ending
        if (lock.size() == 0)
            QThread::msleep(SigningMs);
        if (::flock(lock.handle(), LOCK_EX | LOCK_NB) != 0 || !IsStillAt(lock))
            continue;
        visit(file.filePath().chopped(qsizetype(qstrlen(LockSuffix))));
        ::unlink(QFile::encodeName(file.filePath()));
    }
}

} // namespace JqIO::Gnss

#include "update/InstallLock.h"

#include <QFile>
#include <QThread>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

namespace Vantrel {
namespace {

int OpenFolder(const QString& path)
{
    return ::open(QFile::encodeName(path).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

bool IsLockRefused(int folder, int kind)
{
    return ::flock(folder, kind | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}

} // namespace

InstallLock::InstallLock(const QString& installRoot) : m_folder(OpenFolder(installRoot))
{
    // A check that only looks at the lock holds it for an instant; that must not end the runner.
    for (int attempt = 0; attempt < 20; ++attempt) {
        m_refused = IsLockRefused(m_folder, LOCK_EX);
        if (!m_refused)
            return;
        QThread::msleep(50);
    }
}

InstallLock::~InstallLock()
{
    if (m_folder >= 0)
        ::close(m_folder);
}

bool InstallLock::isHeld(const QString& installRoot)
{
    const int folder = OpenFolder(installRoot);
    if (folder < 0)
        return false;
    const bool held = IsLockRefused(folder, LOCK_SH);
    ::close(folder);
    return held;
}

} // namespace Vantrel

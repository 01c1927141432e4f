#include "app/Processes.h"

#include "app/ProgramFolders.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QScopeGuard>

#include <algorithm>
#include <limits>

#include <poll.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace JqShared {
namespace {

QByteArray ReadProcessFile(qint64 processId, const char* name)
{
    QFile file(QString("/proc/%1/%2").arg(processId).arg(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// A process that has ended stays listed, in state Z, until its parent collects it.
bool IsRunning(qint64 processId)
{
    // "pid (name) state ...", where the name may hold brackets itself.
    const QByteArray status = ReadProcessFile(processId, "stat");
    const qsizetype state = status.lastIndexOf(')') + 2;
    return state > 1 && state < status.size() && status[state] != 'Z' && status[state] != 'X';
}

/// Empty for a process of the kernel, or of another user.
QString ProgramPath(qint64 processId)
{
    QString path = QFile::symLinkTarget(QString("/proc/%1/exe").arg(processId));
    // The kernel marks a program whose file was replaced while it runs.
    if (const QLatin1String mark(" (deleted)"); path.endsWith(mark))
        path.chop(mark.size());
    return path;
}

/// A process that this one must collect. 0 when it can't be started.
pid_t StartChild(const QString& program)
{
    const QByteArray path = QFile::encodeName(QFileInfo(program).absoluteFilePath());
    const QByteArray folder = QFile::encodeName(QFileInfo(program).absolutePath());
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_init(&actions);
    posix_spawnattr_init(&attributes);
    const auto release = qScopeGuard([&] {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    });
    posix_spawn_file_actions_addchdir_np(&actions, folder.constData());
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    char* const arguments[] = {const_cast<char*>(path.constData()), nullptr};
    pid_t child = 0;
    return posix_spawn(&child, path.constData(), &actions, &attributes, arguments, environ) == 0
               ? child
               : 0;
}

} // namespace

bool StartDetached(const QString& program, const QStringList& arguments,
                   const QString& workingDirectory, qint64* processId)
{
    const QFileInfo file(program);
    return QProcess::startDetached(
        file.absoluteFilePath(), arguments,
        workingDirectory.isEmpty() ? file.absolutePath() : workingDirectory, processId);
}

SiblingStart StartSiblingProgram(const QString& relativePath, const QStringList& arguments)
{
    const QString path = QDir::cleanPath(QDir(ProgramDirectory()).filePath(relativePath));
    if (!QFileInfo(path).isFile())
        return {SiblingStart::Missing, path};
    return {StartDetached(path, arguments) ? SiblingStart::Started : SiblingStart::Failed, path};
}

bool WaitForProcessExit(qint64 processId, int timeoutMs)
{
    if (processId <= 0 || processId > std::numeric_limits<pid_t>::max())
        return true;
    // The handle stays with this very process, even when its number is given to another.
    pollfd process{int(syscall(SYS_pidfd_open, pid_t(processId), 0)), POLLIN, 0};
    const bool hasHandle = process.fd >= 0;
    const auto release = qScopeGuard([&] {
        if (hasHandle)
            close(process.fd);
    });

    // Old kernels and sandboxes give no handle; poll then merely pauses between two looks.
    constexpr qint64 pauseMs = 20;
    const QDeadlineTimer deadline(std::max(timeoutMs, 0));
    while (hasHandle || IsRunning(processId)) {
        const qint64 remaining = deadline.remainingTime();
        if (poll(&process, 1, int(hasHandle ? remaining : std::min(remaining, pauseMs))) > 0)
            return true;
        if (remaining == 0)
            return false;
    }
    return true;
}

ProgramTrial TryProgram(const QString& program, int trialMs)
{
    const pid_t child = StartChild(program);
    if (child == 0)
        return ProgramTrial::Failed;
    if (!WaitForProcessExit(child, trialMs))
        return ProgramTrial::Running;
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0 ? ProgramTrial::Closed
                                                         : ProgramTrial::Failed;
}

QStringList RunningProgramsBelow(const QString& folder)
{
    const QString start = QFileInfo(folder).canonicalFilePath() + '/';
    QStringList programs;
    if (start == u'/') // no such folder
        return programs;
    for (const QString& entry : QDir("/proc").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const qint64 processId = entry.toLongLong();
        if (processId <= 0 || !IsRunning(processId))
            continue;
        if (const QString path = ProgramPath(processId); path.startsWith(start))
            programs << path;
    }
    return programs;
}

} // namespace JqShared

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
#include <sys/syscall.h>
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

QString ProgramName(qint64 processId)
{
    QString name =
        QFileInfo(QFile::symLinkTarget(QString("/proc/%1/exe").arg(processId))).fileName();
    // The kernel marks a program whose file was replaced while it runs.
    if (const QLatin1String mark(" (deleted)"); name.endsWith(mark))
        name.chop(mark.size());
    // Of another user's process only the first 15 bytes of the name can be read.
    return name.isEmpty() ? QString::fromUtf8(ReadProcessFile(processId, "comm")).trimmed() : name;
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

QStringList RunningProgramNames()
{
    QStringList names;
    for (const QString& entry : QDir("/proc").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const qint64 processId = entry.toLongLong();
        if (processId <= 0 || !IsRunning(processId))
            continue;
        if (const QString name = ProgramName(processId); !name.isEmpty())
            names << name;
    }
    return names;
}

} // namespace JqShared

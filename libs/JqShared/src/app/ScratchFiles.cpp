#include "app/ScratchFiles.h"

#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QMutex>
#include <QRegularExpression>
#include <QSet>
#include <QSysInfo>

#include <cerrno>
#include <climits>

#include <csignal>

namespace JqShared {
namespace {

QString ShortMark(const QByteArray& id)
{
    return QCryptographicHash::hash(id, QCryptographicHash::Sha1).toHex().left(8);
}

QString Computer()
{
    // Copied systems have one id, and some have none.
    static const QString mark =
        ShortMark(QSysInfo::machineUniqueId() + QSysInfo::machineHostName().toUtf8());
    return mark;
}

/// Process numbers begin anew with each start of the computer.
QString Start()
{
    static const QString mark = ShortMark(QSysInfo::bootUniqueId());
    return mark;
}

bool HasEnded(const QString& start, const QString& process)
{
    return start != Start() || (::kill(process.toInt(), 0) != 0 && errno == ESRCH);
}

void DeleteLeftovers(const QDir& folder)
{
    static const QRegularExpression mark(
        R"(\.tmp-([0-9a-f]{8})-([0-9a-f]{8})-([1-9]\d*)-[0-9a-f-]{36}(\.|$))");
    for (const QString& name : folder.entryList({"*.tmp-*"}, QDir::Files | QDir::Hidden)) {
        const auto found = mark.match(name);
        if (found.captured(1) == Computer() && HasEnded(found.captured(2), found.captured(3)))
            QFile::remove(folder.filePath(name));
    }
}

/// Once for each folder, since a run may save thousands of files there.
void DeleteLeftoversOnce(const QDir& folder)
{
    static QMutex mutex;
    static QSet<QString> seen;
    {
        const QMutexLocker lock(&mutex);
        if (seen.contains(folder.path()))
            return;
        seen.insert(folder.path());
    }
    DeleteLeftovers(folder);
}

} // namespace

std::string MakeScratchPath(const std::string& target)
{
    const QFileInfo file(ToQString(target));
    DeleteLeftoversOnce(file.absoluteDir());
    const QString suffix = file.suffix();
    const QString tail = QString(".tmp-%1-%2-%3-%4")
                             .arg(Computer(), Start(),
                                  QString::number(QCoreApplication::applicationPid()), NewUuid()) +
                         (suffix.isEmpty() ? QString() : '.' + suffix);
    QString stem = suffix.isEmpty() ? file.fileName() : file.completeBaseName();
    // The limit counts bytes, and a Chinese character takes three.
    while (!stem.isEmpty() && QFile::encodeName(stem + tail).size() > NAME_MAX)
        stem.chop(stem.back().isLowSurrogate() ? 2 : 1);
    return ToUtf8StdString(file.absoluteDir().filePath(stem + tail));
}

} // namespace JqShared

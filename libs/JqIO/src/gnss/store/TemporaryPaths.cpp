#include "gnss/store/TemporaryPaths.h"

#include "Errors.h"
#include "files/WriteFailure.h"
#include "gnss/store/ProjectLocks.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QLockFile>

namespace JqIO::Gnss {

using JqDomain::Gnss::TemporaryPathHandle;

namespace {

const QStringList WorkNames = {"working-*", "import-*", "view-*", "rtcm-probe-*"};

/// Earlier builds made no lock files. What they left is cleared when nobody can be working with it.
constexpr int UnlockedWorkDays = 7;

void RemoveWork(const QString& path)
{
    if (QFileInfo(path).isDir() && !QFileInfo(path).isSymLink())
        QDir(path).removeRecursively();
    else
        QFile::remove(path);
    QFile::remove(path + "-journal"); // of a working cache
}

bool IsOld(const QFileInfo& file)
{
    return file.lastModified().daysTo(QDateTime::currentDateTime()) > UnlockedWorkDays;
}

} // namespace

TemporaryPathHandle MakePathHandle(const QString& path, std::function<void(const QString&)> release)
{
    return {new std::string(path.toStdString()), [path, release](const std::string* text) {
                release(path);
                delete text;
            }};
}

TemporaryPathHandle CreateCacheWorkspace(const std::string& projectFilePath,
                                         std::string& workingCachePath)
{
    const QDir temp(QFileInfo(ToQString(projectFilePath)).absoluteDir().filePath("temp"));
    temp.mkpath(".");
    const QString path = temp.filePath("working-" + JqShared::NewUuid() + ".jqcache");
    const auto lock = std::make_shared<QLockFile>(path + LockSuffix);
    (void)TakeLock(*lock, 0); // where nothing can be written, nobody needs to know
    workingCachePath = path.toStdString();
    return MakePathHandle(path, [lock](const QString& cache) {
        RemoveWork(cache);
        lock->unlock();
    });
}

TemporaryPathHandle CreateProjectWorkDirectory(const std::string& parent, const std::string& prefix,
                                               bool removeOnRelease)
{
    Require(!parent.empty(), "请先创建或打开工程");
    const QDir folder(QDir(ToQString(parent)).absolutePath());
    EnsureProjectFolder(folder.path());
    const QString path = folder.filePath(ToQString(prefix) + JqShared::NewUuid());
    const QString failure = "无法创建工程工作目录：" + QDir::toNativeSeparators(path);
    const auto lock = std::make_shared<QLockFile>(path + LockSuffix);
    if ((removeOnRelease && !TakeLock(*lock, 0)) || !QDir().mkdir(path))
        ThrowWriteFailure(folder.path(), failure);
    return MakePathHandle(path, [lock](const QString& work) {
        if (!lock->isLocked())
            return;
        RemoveWork(work);
        lock->unlock();
    });
}

void ClearKilledWork(const QString& temp)
{
    VisitUnheldLocks(temp, WorkNames, RemoveWork);
    // Qt takes a second lock while it removes an orphaned one, and may be killed over that.
    for (const QFileInfo& lock : QDir(temp).entryInfoList({"*.rmlock"}, QDir::Files | QDir::Hidden))
        QLockFile(lock.filePath()).removeStaleLockFile();
    for (const QFileInfo& work : QDir(temp).entryInfoList(WorkNames)) {
        if (IsOld(work) && !QFile::exists(work.filePath() + LockSuffix))
            RemoveWork(work.filePath());
    }
}

bool IsOpenElsewhere(const QString& temp)
{
    if (!QFileInfo(temp).isWritable())
        return false; // nobody can save there
    for (const QFileInfo& lock : QDir(temp).entryInfoList({"working-*.lock"}, QDir::Files)) {
        qint64 process = 0;
        if (QLockFile(lock.filePath()).getLockInfo(&process, nullptr, nullptr) &&
            process != QCoreApplication::applicationPid())
            return true;
    }
    return false;
}

} // namespace JqIO::Gnss

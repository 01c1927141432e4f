#include "gnss/store/ProcessingDirectory.h"

#include "Errors.h"
#include "FindRecord.h"
#include "files/Sha256Digest.h"
#include "files/WriteFailure.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/ProjectLocks.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/Utf8.h"

#include <QDebug>
#include <QDir>
#include <QLockFile>

#include <cerrno>
#include <filesystem>

namespace JqIO::Gnss {

using JqDomain::Gnss::BaselineTask;

namespace {

// Tells our folders from a stranger's of the same name, which is never removed.
constexpr char MarkerName[] = "/.vezevo-temp";
constexpr char MarkerText[] = "VeZevoTemp/1";

/// Under this name a folder is made and removed, so that a kill never leaves an unmarked one.
QString UnfinishedName(const QString& path)
{
    return path + ".part";
}

bool RemoveDirectory(const QString& path)
{
    const std::string unfinished = UnfinishedName(path).toStdString();
    std::error_code error;
    std::filesystem::remove_all(unfinished, error);
    if (!error)
        std::filesystem::rename(path.toStdString(), unfinished, error);
    if (!error)
        std::filesystem::remove_all(unfinished, error);
    return !error;
}

void ClearLeftover(const QString& path)
{
    QDir(UnfinishedName(path)).removeRecursively();
    if (!QFileInfo::exists(path))
        return;
    Require(IsPlainDirectoryTree(path), "临时解算目录包含链接");
    QFile marker(path + MarkerName);
    Require(marker.open(QIODevice::ReadOnly) && marker.read(64) == MarkerText,
            "临时目录已有未知文件");
    marker.close();
    Require(RemoveDirectory(path), "无法清理上次中断的临时解算目录");
}

void CreateMarkedDirectory(const QString& path)
{
    const QString unfinished = UnfinishedName(path);
    QFile marker(unfinished + MarkerName);
    if (QDir().mkdir(unfinished) && marker.open(QIODevice::WriteOnly | QIODevice::Unbuffered) &&
        marker.write(MarkerText) == qint64(qstrlen(MarkerText)) && QDir().rename(unfinished, path))
        return;
    const int error = errno;
    QDir(unfinished).removeRecursively();
    errno = error;
    ThrowWriteFailure(path, "无法创建临时解算目录");
}

} // namespace

QString TaskDigest(const std::string& taskId)
{
    return ShortDigest(ToQString(taskId), 20);
}

bool IsPlainDirectoryTree(const QString& path)
{
    const QFileInfo root(path);
    if (!root.isDir() || root.isSymLink() ||
        root.canonicalFilePath().compare(root.absoluteFilePath(), Qt::CaseInsensitive) != 0)
        return false;
    std::error_code error;
    std::filesystem::recursive_directory_iterator entry(path.toStdString(), error);
    for (; !error && entry != end(entry); entry.increment(error)) {
        if (entry->is_symlink(error))
            return false;
    }
    return !error;
}

void ClearKilledRuns(const QString& temp)
{
    VisitUnheldLocks(temp, {"p-*"}, [](const QString& path) {
        if (std::string strange; !JqShared::Attempt(&strange, [&] { ClearLeftover(path); }))
            qWarning().noquote() << ToQString(strange) + "：" + path;
    });
}

JqDomain::Gnss::TemporaryPathHandle
AcquireProcessingDirectory(const JqDomain::Gnss::Project& project, const std::string& taskId)
{
    Require(!project.projectFilePath.empty(), "请先创建或打开工程");
    const BaselineTask* task = JqShared::FindRecord(project.tasks, &BaselineTask::id, taskId);
    Require(!task || !task->lastAttemptDirectoryHandle, "该基线的解算结果尚未保存，请先保存工程");
    const ProjectFolder folder(project);
    EnsureProjectFolder(folder.Path("temp"));
    const QString path = folder.Path(folder.Name("temp", TaskDigest(taskId)));

    auto lock = std::make_shared<QLockFile>(path + LockSuffix);
    if (!TakeLock(*lock, 0)) {
        Require(lock->error() != QLockFile::LockFailedError, "同一基线正在处理中");
        ThrowWriteFailure(folder.Path("temp"), "无法创建临时解算目录");
    }
    ClearLeftover(path);
    CreateMarkedDirectory(path);

    return MakePathHandle(path, [lock](const QString& directory) {
        if (IsPlainDirectoryTree(directory))
            RemoveDirectory(directory);
        lock->unlock();
    });
}

} // namespace JqIO::Gnss

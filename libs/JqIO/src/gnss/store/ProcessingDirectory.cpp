#include "gnss/store/ProcessingDirectory.h"

#include "Errors.h"
#include "files/Sha256Digest.h"
#include "gnss/store/ProjectFolder.h"
#include "gnss/store/ProjectLocks.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/Utf8.h"

#include <QDir>
#include <QDirIterator>
#include <QLockFile>

namespace JqIO::Gnss {

namespace {

// Tells our folders from a stranger's of the same name, which is never removed.
constexpr char MarkerName[] = "/.vezevo-temp";
constexpr char MarkerText[] = "VeZevoTemp/1";

void ClearLeftover(const QString& path)
{
    Require(IsPlainDirectoryTree(path), "临时解算目录包含链接");
    QFile marker(path + MarkerName);
    Require(marker.open(QIODevice::ReadOnly) && marker.read(64) == MarkerText,
            "临时目录已有未知文件");
    marker.close();
    Require(QDir(path).removeRecursively(), "无法清理上次中断的临时解算目录");
}

void CreateMarkedDirectory(const QString& path)
{
    Require(QDir().mkdir(path), "无法创建临时解算目录");
    QFile marker(path + MarkerName);
    if (marker.open(QIODevice::WriteOnly | QIODevice::Unbuffered) &&
        marker.write(MarkerText) == qint64(qstrlen(MarkerText)))
        return;
    // Unmarked, it would pass for a stranger's and block this task even when the disk has room.
    QDir(path).removeRecursively();
    ThrowRuntimeError("无法标记临时目录");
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
    QDirIterator entries(path,
                         QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                         QDirIterator::Subdirectories);
    while (entries.hasNext()) {
        if (entries.nextFileInfo().isSymLink())
            return false;
    }
    return true;
}

JqDomain::Gnss::TemporaryPathHandle
AcquireProcessingDirectory(const JqDomain::Gnss::Project& project, const std::string& taskId)
{
    Require(!project.projectFilePath.empty(), "请先创建或打开工程");
    const ProjectFolder folder(project);
    EnsureProjectFolder(folder.Path("temp"));
    const QString path = folder.Path(folder.Name("temp", TaskDigest(taskId)));

    auto lock = std::make_shared<QLockFile>(path + ".lock");
    if (!TakeLock(*lock, 0))
        ThrowRuntimeError(lock->error() == QLockFile::LockFailedError ? "同一基线正在处理中"
                                                                      : "无法创建临时解算目录");
    if (QFileInfo::exists(path))
        ClearLeftover(path);
    CreateMarkedDirectory(path);

    return MakePathHandle(path, [lock](const QString& directory) {
        if (IsPlainDirectoryTree(directory))
            QDir(directory).removeRecursively();
        lock->unlock();
    });
}

} // namespace JqIO::Gnss

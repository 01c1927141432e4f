#include "gnss/store/PreviousSave.h"

#include "ErrorText.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "gnss/store/ProjectContainer.h"
#include "gnss/store/ProjectLocks.h"

#include <QFileInfo>
#include <QLockFile>

#include <cstdio>
#include <unistd.h>

namespace JqIO::Gnss {

namespace {

bool Link(const QString& file, const QString& name)
{
    return ::link(QFile::encodeName(file), QFile::encodeName(name)) == 0;
}

/// Older projects may hold caches of gigabytes, which don't belong into a second copy.
void CopyDocument(const QString& file, const QString& copyPath)
{
    WriteContainerFile(copyPath, ReadProjectContainer(file.toStdString()));
    if (QFile copy(copyPath); copy.open(QIODevice::ReadWrite))
        copy.setFileTime(QFileInfo(file).lastModified(), QFileDevice::FileModificationTime);
}

/// They were solved from inputs that are lost with the damaged file, and would pass for solutions
/// of the older ones.
void RemoveSolutionsSince(const QDateTime& saved, const ProjectFolder& folder)
{
    for (const QString& name : folder.ReadIndex()) {
        const bool isSolution = name.startsWith("solutions/") || name.startsWith("residuals/");
        if (isSolution && name != folder.IndexName() &&
            QFileInfo(folder.Path(name)).lastModified() > saved)
            QFile::remove(folder.Path(name));
    }
}

} // namespace

QString PreviousSavePath(const ProjectFolder& folder)
{
    return folder.Path('.' + folder.Prefix() + ".previous");
}

void SetProjectFileAside(const ProjectFolder& folder, const QString& path)
{
    const QString file = QFileInfo(folder.FilePath()).canonicalFilePath();
    if (!file.isEmpty() && !Link(file, path) &&
        !JqShared::Attempt(nullptr, [&] { CopyDocument(file, path); }))
        QFile::remove(path);
}

std::optional<QDateTime> FindPreviousSave(const std::string& projectFilePath)
{
    const ProjectFolder folder = ProjectFolder::Find(projectFilePath);
    const QString previous = PreviousSavePath(folder);
    // A file that may not be read at all is another trouble than a damaged one.
    if (!QFile(folder.FilePath()).open(QIODevice::ReadOnly) || HoldsProject(projectFilePath) ||
        !HoldsProject(previous.toStdString()))
        return std::nullopt;
    return QFileInfo(previous).lastModified();
}

std::string RestorePreviousSave(const std::string& projectFilePath)
{
    return JqShared::ErrorTextOf([&] {
        const ProjectFolder folder = ProjectFolder::Find(projectFilePath);
        EnsureProjectFolder(folder.Path("temp"));
        QLockFile lock(ProjectLockPath(folder));
        Require(TakeLock(lock, ProjectLockWaitMs), "工程数据正在更新，请稍后重试");
        const auto saved = FindPreviousSave(projectFilePath);
        Require(saved.has_value(), "工程文件已由另一个窗口恢复或保存，请重新打开");

        const QString file = QFileInfo(folder.FilePath()).canonicalFilePath();
        const QString damaged =
            file + QDateTime::currentDateTime().toString(".'damaged'-yyyyMMdd-HHmmss");
        if ((!Link(file, damaged) && !QFile::rename(file, damaged)) ||
            !ReplaceFile(PreviousSavePath(folder), file))
            ThrowWriteFailure(file, "工程文件恢复失败：" + file);
        RemoveSolutionsSince(*saved, folder);
    });
}

} // namespace JqIO::Gnss

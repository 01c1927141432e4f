#include "gnss/store/ProjectFile.h"

#include "ErrorText.h"
#include "gnss/store/MovedProject.h"
#include "gnss/store/PreviousSave.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectLocks.h"
#include "gnss/store/ProjectPaths.h"
#include "gnss/store/ProjectSaveSteps.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QLockFile>

#include <algorithm>
#include <array>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// The project as opening its file would give it.
void TakeStoredState(Project& project, const ProjectFolder& folder, std::string saveId)
{
    const std::string path = folder.FilePath().toStdString();
    ResolveProcessingPaths(project, path, false);
    project.saveId = std::move(saveId);
    project.independentCaches.clear();
    project.runtimeHandles.clear();
    for (BaselineTask& task : project.tasks) {
        task.outputDirectoryHandle.reset();
        task.lastAttemptDirectoryHandle.reset();
    }
    // An empty working cache, with the lock that says that the project is open, serves on.
    const bool isSameFile = project.projectFilePath == path && project.workspaceHandle;
    if (!isSameFile || QFile::exists(ToQString(project.workingCachePath)))
        AttachWorkingCache(project, path);
    project.filePrefix = folder.Prefix().toStdString();
}

/// Without this, the later of two windows to save would delete what the other has imported.
void RequireUnchangedSinceOpened(const Project& project, const ProjectFolder& folder)
{
    std::string present = project.saveId;
    // A file that has gone or is damaged holds no other window's work.
    (void)JqShared::Attempt(nullptr,
                            [&] { present = ReadSaveId(folder.FilePath().toStdString()); });
    Require(project.saveId.empty() || present == project.saveId ||
                !HoldsProject(folder.FilePath().toStdString()),
            "工程已被另一个窗口保存，本窗口的内容已过期，未保存也未改动任何文件。"
            "请重新打开工程；要保留本窗口的修改，请先另存到其他文件夹。");
}

/// A copy must not mix the files of two saves. A source that can't be written needs no lock.
void LockSource(QLockFile& lock, const SaveContext& save)
{
    const QString folder = save.source.Directory();
    const bool canChange = folder != save.target.Directory() && QFileInfo(folder).isWritable();
    Require(!canChange || TakeLock(lock, ProjectLockWaitMs) ||
                lock.error() != QLockFile::LockFailedError,
            "工程数据正在更新，请稍后重试");
}

void WriteClassifiedProject(ProjectWriteTransaction& transaction, const ProjectFolder& source,
                            Project& project, const SaveProgress& progress)
{
    const ProjectFolder& target = transaction.Folder();
    SaveContext save{.transaction = transaction, .target = target, .source = source};
    save.inPlace = !project.projectFilePath.empty() && source.FilePath() == target.FilePath();
    QLockFile sourceLock(ProjectLockPath(source));
    if (save.inPlace) {
        RequireUnchangedSinceOpened(project, target);
    } else {
        LockSource(sourceLock, save);
        LeaveOutputsOfOtherRuns(save, project);
    }
    save.index = target.ReadIndex();
    if (!project.projectFilePath.empty() && !save.inPlace)
        save.sourceIndex = source.ReadIndex();

    WriteProjectCaches(save, project, progress);
    RelocateReferencedFiles(save, project);
    MigrateTaskOutputs(save, project.tasks);

    ResolveProcessingPaths(project, target.FilePath().toStdString(), true);
    const StoredProject stored{ProjectToJson(project), JqShared::NewUuid().toStdString()};
    const QStringList stale = FindStaleFiles(save);
    if (save.inPlace)
        transaction.KeepReplacedProject();
    transaction.Commit(stored, std::move(save.index), save.kept, stale);
    if (!save.inPlace) // what was there before is no earlier state of this project
        QFile::remove(PreviousSavePath(target));
    TakeStoredState(project, target, stored.saveId);
}

/// The folder may hold the files of a project that was moved away. Whoever took them over for a
/// stranger would delete them with the next save.
bool KnowsFilesOf(const Project& project, const ProjectFolder& folder)
{
    const std::string prefix = folder.Prefix().toStdString() + '.';
    const auto hasCache = [&](const std::string& asset) {
        return std::ranges::any_of(
            std::array{"observations", "navigation"}, [&](const char* category) {
                return QFile::exists(folder.Path(folder.CacheName(category, asset)));
            });
    };
    return std::ranges::any_of(
               project.tasks,
               [&](const auto& task) { return task.outputKey.starts_with(prefix); }) ||
           std::ranges::any_of(project.files,
                               [&](const auto& file) { return hasCache(file.cacheId); }) ||
           std::ranges::any_of(project.cachedFiles,
                               [&](const auto& file) { return hasCache(file.second); });
}

} // namespace

std::string SaveProject(const std::string& path, Project& project, const SaveProgress& progress)
{
    return JqShared::ErrorTextOf([&] {
        Require(!path.empty(), "无法创建工程保存文件");
        if (HasMovedAway(project))
            FollowMovedProject(project, path);
        const bool isNew = project.projectFilePath.empty();
        const ProjectFolder source = isNew ? ProjectFolder(path) : ProjectFolder(project);
        const bool inPlace = source.FilePath() == ProjectFolder(path).FilePath();
        ProjectWriteTransaction transaction(inPlace ? source : ProjectFolder::Find(path));
        try {
            WriteClassifiedProject(transaction, source, project, progress);
        } catch (...) {
            std::string error = JqShared::CurrentErrorText();
            if (const QString recovery = transaction.Rollback(); !recovery.isEmpty())
                error += "\n部分工程文件未能恢复，备份保留在：" + recovery.toStdString();
            ThrowRuntimeError(error);
        }
    });
}

std::string WriteProject(const std::string& path, const Project& project,
                         const SaveProgress& progress)
{
    Project copy = project;
    return SaveProject(path, copy, progress);
}

ProjectReadResult ProjectFromJson(const std::string& path)
{
    return Guarded<ProjectReadResult>([&] {
        CheckSingleProjectInFolder(path);
        const StoredProject stored = ReadProjectContainer(path);
        ProjectReadResult result{.project = ProjectFromDocument(stored.document)};
        ProjectWriteTransaction::RecoverInterruptedSaves(ProjectFolder(path));
        ResolveProcessingPaths(result.project, path, false);
        ProjectFolder folder = ProjectFolder::Find(path);
        if (!KnowsFilesOf(result.project, folder))
            folder = ProjectFolder(path);
        result.project.filePrefix = folder.Prefix().toStdString();
        result.project.saveId = stored.saveId;
        AttachWorkingCache(result.project, path);
        result.success = true;
        return result;
    });
}

} // namespace JqIO::Gnss

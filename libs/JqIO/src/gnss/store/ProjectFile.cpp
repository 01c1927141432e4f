#include "gnss/store/ProjectFile.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/NetworkTextFields.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectPaths.h"
#include "gnss/store/ProjectSaveSteps.h"
#include "text/Utf8.h"

#include <QDebug>
#include <QJsonDocument>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr int CachesInWorkFolders = 2; // in layout 1 they lay in the container

QByteArray ReadDocument(const std::string& path)
{
    return IsSqliteDatabaseFile(path) ? CacheDatabase(path, false).ReadProjectManifest()
                                      : ReadUtf8TextFile(ToQString(path)).toUtf8();
}

QByteArray StoredDocument(Project project, const ProjectFolder& folder)
{
    ResolveProcessingPaths(project, folder.FilePath().toStdString(), true);
    QJsonObject document = ProjectToJson(project);
    document["storageLayout"] = CachesInWorkFolders;
    return QJsonDocument(document).toJson(QJsonDocument::Compact);
}

/// The project is saved by now, so nothing here is a failure. What can't be deleted stays in the
/// index for the next save.
void RemoveStaleFiles(const ProjectFolder& folder, ProjectFileNames index,
                      const ProjectFileNames& kept)
{
    std::erase_if(index, [&](const QString& name) {
        if (kept.contains(name))
            return false;
        if (QFile::remove(folder.Path(name)) || !QFile::exists(folder.Path(name)))
            return true;
        qWarning().noquote() << "无法删除工程数据：" + name;
        return false;
    });
    if (SaveFile(folder.Path(folder.IndexName()), folder.IndexBytes(index)) != SaveOutcome::Saved)
        qWarning().noquote() << "工程数据提交失败：" + folder.IndexName();
}

void WriteClassifiedProject(ProjectWriteTransaction& transaction, Project project,
                            const SaveProgress& progress)
{
    const ProjectFolder& target = transaction.Folder();
    ProjectFileNames index = target.ReadIndex();
    SaveContext save{.transaction = transaction, .target = target, .source = target};
    if (!project.projectFilePath.empty()) {
        save.source = ProjectFolder(project.projectFilePath);
        save.inPlace = save.source.FilePath() == target.FilePath();
        save.sourceIndex = save.inPlace ? index : save.source.ReadIndex();
    }

    WriteProjectCaches(save, project, progress);
    RelocateReferencedFiles(save, project);
    for (BaselineTask& task : project.tasks)
        MigrateTaskOutputs(save, task);

    const QByteArray document = StoredDocument(std::move(project), target);
    ProjectFromDocument(document); // never replace a project by one that can't be opened

    // Until the stale files are gone, the index names those of the old and of the new project.
    const std::size_t known = index.size();
    index.insert(save.kept.begin(), save.kept.end());
    if (index.size() > known || !QFile::exists(target.Path(target.IndexName())))
        transaction.WriteBytes(target.IndexBytes(index), target.IndexName());
    transaction.Commit(document);
    if (index.size() > save.kept.size())
        RemoveStaleFiles(target, std::move(index), save.kept);
}

} // namespace

std::string WriteProject(const std::string& path, const Project& project,
                         const SaveProgress& progress)
{
    try {
        Require(!path.empty(), "无法创建工程保存文件");
        ProjectWriteTransaction transaction{ProjectFolder(path)};
        try {
            WriteClassifiedProject(transaction, project, progress);
            return {};
        } catch (...) {
            std::string error = JqShared::CurrentErrorText();
            if (const QString recovery = transaction.Rollback(); !recovery.isEmpty())
                error += "\n部分工程文件未能恢复，备份保留在：" + recovery.toStdString();
            return error;
        }
    } catch (...) {
        return JqShared::CurrentErrorText();
    }
}

ProjectReadResult ProjectFromJson(const std::string& path)
{
    return Guarded<ProjectReadResult>([&] {
        CheckSingleProjectInFolder(path);
        ProjectReadResult result{.project = ProjectFromDocument(ReadDocument(path))};
        ProjectWriteTransaction::RecoverInterruptedSaves(ProjectFolder(path));
        ResolveProcessingPaths(result.project, path, false);
        AttachWorkingCache(result.project, path);
        result.success = true;
        return result;
    });
}

} // namespace JqIO::Gnss

#include "gnss/store/ProjectFile.h"

#include "Errors.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectCaches.h"
#include "gnss/store/ProjectDocument.h"
#include "gnss/store/ProjectPaths.h"
#include "gnss/store/ProjectSaveSteps.h"
#include "text/Utf8.h"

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
    transaction.Commit(document, std::move(index), save.kept);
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

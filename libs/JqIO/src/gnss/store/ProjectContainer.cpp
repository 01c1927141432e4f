#include "gnss/store/ProjectContainer.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/WriteFailure.h"
#include "gnss/NetworkTextFields.h"
#include "gnss/store/GnssCacheIO.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QScopeGuard>

#include <cerrno>

namespace JqIO::Gnss {

namespace {

/// What earlier builds told one document from another by. Their journals hold it too.
std::string DocumentStamp(const QByteArray& document)
{
    return QCryptographicHash::hash(document, QCryptographicHash::Md5).toHex().toStdString();
}

} // namespace

StoredProject ReadProjectContainer(const std::string& path)
{
    StoredProject project;
    if (IsSqliteDatabaseFile(path)) {
        const CacheDatabase container(path, false);
        project = {container.ReadProjectManifest(), container.ReadSaveId()};
    } else {
        project.document = ReadUtf8TextFile(ToQString(path)).toUtf8();
    }
    if (project.saveId.empty())
        project.saveId = DocumentStamp(project.document);
    return project;
}

bool HoldsProject(const std::string& path)
{
    return JqShared::Attempt(nullptr, [&] {
        const QByteArray document = ReadProjectContainer(path).document;
        Require(QJsonDocument::fromJson(document).isObject(), "工程文件已损坏");
    });
}

std::string ReadSaveId(const std::string& path)
{
    std::string id;
    if (IsSqliteDatabaseFile(path))
        id = CacheDatabase(path, false).ReadSaveId();
    return id.empty() ? ReadProjectContainer(path).saveId : id;
}

void WriteContainerFile(const QString& path, const StoredProject& project)
{
    CacheDatabase container(path.toStdString(), CacheDatabase::Scratch{.pageBytes = 65536});
    container.BeginTransaction();
    container.WriteProjectManifest(project.document);
    container.WriteSaveId(project.saveId);
    container.CommitTransaction();
}

void WriteProjectContainer(const ProjectFolder& folder, const StoredProject& project)
{
    // Not named like a project: left behind by a crash, it would be a second one in the folder.
    QFile staged(folder.Path(".vezevo-save-" + JqShared::NewUuid().left(6)));
    if (!staged.open(QIODevice::NewOnly))
        ThrowWriteFailure(folder.Directory(), "无法创建工程保存文件");
    staged.close();
    const auto cleanUp = qScopeGuard([&] { staged.remove(); });
    WriteContainerFile(staged.fileName(), project);
    const QFileInfo target(folder.FilePath());
    if (target.exists() && !target.isWritable())
        ThrowRuntimeError(DescribeWriteFailure(EACCES, target.filePath()));
    if (!ReplaceFile(staged.fileName(),
                     target.exists() ? target.canonicalFilePath() : target.filePath()))
        ThrowWriteFailure(target.filePath(), "工程文件提交失败");
}

void RemoveStagedContainers(const ProjectFolder& folder)
{
    for (const QString& name :
         QDir(folder.Directory()).entryList({".vezevo-save-??????"}, QDir::Files | QDir::Hidden))
        QFile::remove(folder.Path(name));
}

} // namespace JqIO::Gnss

#include "gnss/store/ProjectRecovery.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/PreviousSave.h"
#include "gnss/store/ProjectContainer.h"
#include "text/NewUuid.h"

#include <QDebug>
#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <cstdio>

namespace JqIO::Gnss {

namespace {

bool RestoreFiles(const ProjectFolder& folder, const QString& commitFolder, const Backups& backups)
{
    bool complete = true;
    for (const auto& [name, backup] : backups) {
        const QString target = folder.Path(name);
        const QString saved = commitFolder + '/' + backup;
        if (backup.isEmpty())
            QFile::remove(target);
        else if (QFile::exists(saved))
            complete &= std::rename(QFile::encodeName(saved), QFile::encodeName(target)) == 0;
    }
    return complete;
}

struct Journal {
    QString projectFileName;
    QString prefix; // of the project's files; journals of earlier builds leave it out
    Backups backups;
    std::string saveId; // set once every file was in place
    QStringList stale;
};

/// A line cut short by the crash announces a change that was never made, and is skipped.
Journal ReadJournal(const QString& commitFolder)
{
    static const QRegularExpression backupName(QRegularExpression::anchoredPattern("[0-9]*"));
    Journal journal;
    QFile file(commitFolder + JournalName);
    if (!file.exists())
        return journal;
    if (!file.open(QIODevice::ReadOnly))
        ThrowRuntimeError("无法读取上次中断的保存记录：" + file.fileName());
    while (!file.atEnd()) {
        const QJsonObject line = QJsonDocument::fromJson(file.readLine()).object();
        if (line.contains("project")) {
            journal.projectFileName = line["project"].toString().section('/', -1);
            if (const QString prefix = line["prefix"].toString(); IsFilePrefix(prefix))
                journal.prefix = prefix;
        } else if (line.contains("document")) {
            journal.saveId = line["document"].toString().toStdString();
            journal.stale = line["stale"].toVariant().toStringList();
        } else if (line.contains("file") &&
                   backupName.match(line["backup"].toString()).hasMatch()) {
            journal.backups.emplace(line["file"].toString(), line["backup"].toString());
        }
    }
    return journal;
}

/// The project file may have been renamed since.
bool WasCommitted(const Journal& journal, const ProjectFolder& folder, const ProjectFolder& opened)
{
    const auto& container = QFile::exists(folder.FilePath()) ? folder : opened;
    const std::string path = container.FilePath().toStdString();
    return !journal.saveId.empty() && IsSqliteDatabaseFile(path) &&
           ReadSaveId(path) == journal.saveId;
}

void RecoverCommitFolder(const ProjectFolder& opened, const QString& commitFolder)
{
    Journal journal = ReadJournal(commitFolder);
    // A first save may have been killed under another name than the one used now.
    const ProjectFolder folder(opened.Path(journal.projectFileName).toStdString(), journal.prefix);
    std::erase_if(journal.backups, [&](const auto& entry) { return !folder.Owns(entry.first); });

    if (journal.projectFileName.isEmpty() || folder.Directory() != opened.Directory())
        QDir(commitFolder).removeRecursively();
    else if (WasCommitted(journal, folder, opened))
        FinishSave(folder, commitFolder, folder.ReadIndex(), journal.stale);
    else if (const QString kept = UndoChanges(folder, commitFolder, journal.backups);
             !kept.isEmpty())
        qWarning().noquote() << "部分工程文件未能恢复，备份保留在：" + kept;
    // Left in place, the journal would later undo a newer save.
    if (QFile::exists(commitFolder + JournalName))
        ThrowRuntimeError("无法清理上次中断的保存记录：" + commitFolder);
}

QStringList CommitFolders(const ProjectFolder& folder)
{
    return QDir(folder.Path("temp")).entryList({"commit-*"}, QDir::Dirs | QDir::NoSymLinks);
}

} // namespace

bool WriteScratchFile(const QString& path, const QByteArray& bytes)
{
    QFile file(path);
    return file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) &&
           file.write(bytes) == bytes.size();
}

QString UndoChanges(const ProjectFolder& folder, const QString& commitFolder,
                    const Backups& backups)
{
    if (RestoreFiles(folder, commitFolder, backups)) {
        QDir(commitFolder).removeRecursively();
        return {};
    }
    const QString recovery = folder.Path("temp/recovery-" + JqShared::NewUuid());
    return QDir().rename(commitFolder, recovery) ? recovery : commitFolder;
}

void FinishSave(const ProjectFolder& folder, const QString& commitFolder, ProjectFileNames index,
                const QStringList& stale)
{
    std::rename(QFile::encodeName(commitFolder + ReplacedName),
                QFile::encodeName(PreviousSavePath(folder)));
    for (const QString& name : stale) {
        if (!index.contains(name))
            continue;
        if (QFile::remove(folder.Path(name)) || !QFile::exists(folder.Path(name)))
            index.erase(name);
        else
            qWarning().noquote() << "无法删除工程数据：" + name;
    }
    const QString scratch = commitFolder + "/index-" + JqShared::NewUuid();
    if (stale.isEmpty() || (WriteScratchFile(scratch, folder.IndexBytes(index)) &&
                            ReplaceFile(scratch, folder.Path(folder.IndexName()))))
        QDir(commitFolder).removeRecursively();
}

bool HasLeftovers(const ProjectFolder& folder)
{
    return !CommitFolders(folder).isEmpty();
}

void RecoverLeftovers(const ProjectFolder& folder)
{
    for (const QString& name : CommitFolders(folder))
        RecoverCommitFolder(folder, folder.Path("temp/" + name));
    RemoveStagedContainers(folder);
}

} // namespace JqIO::Gnss

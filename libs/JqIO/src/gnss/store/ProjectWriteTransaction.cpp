#include "gnss/store/ProjectWriteTransaction.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "gnss/Project.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/TemporaryPaths.h"
#include "text/NewUuid.h"
#include "text/Utf8.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QScopeGuard>

#include <algorithm>
#include <cstdio>
#include <unistd.h>
#include <utility>

namespace JqIO::Gnss {

namespace {

constexpr int LockWaitMs = 5000;
constexpr qint64 CopyChunkBytes = 4 << 20;
constexpr char LockName[] = "temp/.vezevo-project.lock";
constexpr char JournalName[] = "/journal.jsonl";

using Backups = std::map<QString, QString>;

bool TakeLock(QLockFile& lock, int waitMs)
{
    lock.setStaleLockTime(0);
    if (lock.tryLock(waitMs))
        return true;
    // A process killed between creating the file and signing it would lock the project for good.
    // Qt refuses to remove a lock file that a running process holds open.
    return waitMs > 0 && !lock.getLockInfo(nullptr, nullptr, nullptr) &&
           lock.removeStaleLockFile() && lock.tryLock(0);
}

/// Copies to a file of the commit folder, so that a killed save leaves no fragment elsewhere.
/// `target` is the project file that messages name.
void CopyProjectFile(const QString& source, const QString& scratch, const QString& target,
                     const PercentCallback& progress)
{
    if (QFileInfo(source).isSymLink())
        ThrowRuntimeError("工程数据包含链接：" + target);
    QFile input(source);
    QFile output(scratch);
    if (!input.open(QIODevice::ReadOnly) ||
        !output.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
        ThrowRuntimeError("无法更新工程数据：" + target);

    if (progress)
        progress(0);
    const qint64 size = std::max<qint64>(input.size(), 1);
    QByteArray chunk(std::min(size, CopyChunkBytes), Qt::Uninitialized);
    while (const qint64 count = input.read(chunk.data(), chunk.size())) {
        if (count < 0 || output.write(chunk.constData(), count) != count)
            ThrowRuntimeError("工程数据写入失败：" + target);
        if (progress)
            progress(int(std::min(input.pos(), size) * 99 / size));
    }
}

bool WriteScratchFile(const QString& path, const QByteArray& bytes)
{
    QFile file(path);
    return file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) &&
           file.write(bytes) == bytes.size();
}

/// Tells one document from another; nothing rests on its being hard to forge.
QString DocumentStamp(const QByteArray& document)
{
    return QString::fromLatin1(QCryptographicHash::hash(document, QCryptographicHash::Md5).toHex());
}

void WriteProjectContainer(const ProjectFolder& folder, const QByteArray& document)
{
    // Not named like a project: left behind by a crash, it would be a second one in the folder.
    QFile staged(folder.Path(".vezevo-save-" + JqShared::NewUuid().left(6)));
    Require(staged.open(QIODevice::NewOnly), "无法创建工程保存文件");
    staged.close();
    const auto cleanUp = qScopeGuard([&] { staged.remove(); });
    {
        CacheDatabase container(staged.fileName().toStdString(), CacheDatabase::Scratch());
        container.BeginTransaction();
        container.WriteProjectManifest(document);
        container.CommitTransaction();
    }
    const QFileInfo target(folder.FilePath());
    Require(!target.exists() || target.isWritable(), "无法提交工程文件");
    Require(ReplaceFileWithBackup(staged.fileName(),
                                  target.exists() ? target.canonicalFilePath() : target.filePath()),
            "工程文件提交失败");
}

/// Renames, which need no free space. Can be repeated after an interruption.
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

/// Removes the commit folder, or keeps it for the user when it holds the last copy of a file.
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

/// What follows the commit, and so can't fail the save. A file that can't be deleted stays in the
/// index; when the index can't be written, the journal stays, and the work is done again later.
void RemoveStaleFiles(const ProjectFolder& folder, const QString& commitFolder,
                      ProjectFileNames index, const QStringList& stale)
{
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
                            ReplaceFileWithBackup(scratch, folder.Path(folder.IndexName()))))
        QDir(commitFolder).removeRecursively();
}

struct Journal {
    QString projectFileName;
    Backups backups;
    QString documentStamp; // set once every file was in place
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
        } else if (line.contains("document")) {
            journal.documentStamp = line["document"].toString();
            journal.stale = line["stale"].toVariant().toStringList();
        } else if (line.contains("file") &&
                   backupName.match(line["backup"].toString()).hasMatch()) {
            journal.backups.emplace(line["file"].toString(), line["backup"].toString());
        }
    }
    return journal;
}

bool WasCommitted(const ProjectFolder& folder, const Journal& journal)
{
    const std::string path = folder.FilePath().toStdString();
    return !journal.documentStamp.isEmpty() && IsSqliteDatabaseFile(path) &&
           DocumentStamp(CacheDatabase(path, false).ReadProjectManifest()) == journal.documentStamp;
}

void RecoverCommitFolder(const ProjectFolder& opened, const QString& commitFolder)
{
    Journal journal = ReadJournal(commitFolder);
    // A first save may have been killed under another name than the one used now.
    const ProjectFolder folder(opened.Path(journal.projectFileName).toStdString());
    std::erase_if(journal.backups, [&](const auto& entry) { return !folder.Owns(entry.first); });

    if (journal.projectFileName.isEmpty() || folder.Directory() != opened.Directory())
        QDir(commitFolder).removeRecursively();
    else if (WasCommitted(folder, journal))
        RemoveStaleFiles(folder, commitFolder, folder.ReadIndex(), journal.stale);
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

/// Only under the lock: then every commit folder is a leftover.
void RecoverLeftovers(const ProjectFolder& folder)
{
    for (const QString& name : CommitFolders(folder))
        RecoverCommitFolder(folder, folder.Path("temp/" + name));
    const QDir directory(folder.Directory());
    for (const QString& name :
         directory.entryList({".vezevo-save-??????"}, QDir::Files | QDir::Hidden))
        QFile::remove(folder.Path(name));
}

void EnsureWorkFolders(const ProjectFolder& folder)
{
    for (const char* category : JqDomain::Gnss::ProjectWorkSubfolders)
        EnsureProjectFolder(folder.Path(category));
}

} // namespace

ProjectWriteTransaction::ProjectWriteTransaction(const ProjectFolder& folder)
    : m_folder(folder), m_lock(folder.Path(LockName))
{
    const std::string path = folder.FilePath().toStdString();
    CheckSingleProjectInFolder(path);
    EnsureWorkFolders(folder);
    if (!TakeLock(m_lock, LockWaitMs)) {
        if (m_lock.error() != QLockFile::LockFailedError) // no other save: a full or read-only disk
            ThrowRuntimeError("无法更新工程数据：" + folder.Path(LockName));
        ThrowRuntimeError("工程数据正在更新，请稍后重试");
    }
    CheckSingleProjectInFolder(path); // another project may have been saved while we waited
    RecoverLeftovers(folder);
    m_commitFolder =
        ToQString(*CreateProjectWorkDirectory(folder.Path("temp").toStdString(), "commit-", false));
}

ProjectWriteTransaction::~ProjectWriteTransaction()
{
    Rollback();
}

QString ProjectWriteTransaction::ScratchPath(const QString& fileName) const
{
    return m_commitFolder + '/' + fileName;
}

void ProjectWriteTransaction::Track(const QString& name)
{
    if (!m_folder.Owns(name))
        ThrowRuntimeError("工程文件操作越界：" + name);
    if (m_backups.contains(name))
        return;
    const QFileInfo file(m_folder.Path(name));
    if (file.isSymLink() || file.isDir())
        ThrowRuntimeError("目标不是普通工程文件：" + file.filePath());

    QString backup;
    if (file.exists()) {
        backup = QString::number(m_backups.size());
        if (::link(QFile::encodeName(file.filePath()), QFile::encodeName(ScratchPath(backup))) !=
            0) {
            CopyProjectFile(file.filePath(), ScratchPath("backup"), file.filePath(), {});
            if (!ReplaceFileWithBackup(ScratchPath("backup"), ScratchPath(backup)))
                ThrowRuntimeError("工程数据提交失败：" + ScratchPath(backup));
        }
    }
    // If a power cut loses the line of a new file, the old project merely has a file too many.
    AppendToJournal({{"file", name}, {"backup", backup}}, !backup.isEmpty());
    m_backups.emplace(name, backup);
}

void ProjectWriteTransaction::AppendToJournal(const QJsonObject& line, bool durable)
{
    if (!m_journal.isOpen()) {
        m_journal.setFileName(m_commitFolder + JournalName);
        if (!m_journal.open(QIODevice::WriteOnly | QIODevice::Unbuffered))
            ThrowRuntimeError("无法更新工程数据：" + m_journal.fileName());
        AppendToJournal({{"project", m_folder.FileName()}}, false);
    }
    const QByteArray bytes = QJsonDocument(line).toJson(QJsonDocument::Compact) + '\n';
    if (m_journal.write(bytes) != bytes.size() || (durable && ::fsync(m_journal.handle()) != 0))
        ThrowRuntimeError("工程数据写入失败：" + m_journal.fileName());
}

void ProjectWriteTransaction::WriteBytes(const QByteArray& bytes, const QString& name)
{
    if (!WriteScratchFile(ScratchPath("incoming"), bytes))
        ThrowRuntimeError("工程数据提交失败：" + name);
    MoveInto(ScratchPath("incoming"), name);
}

void ProjectWriteTransaction::CopyInto(const QString& source, const QString& name,
                                       const PercentCallback& progress)
{
    if (QFileInfo(source).absoluteFilePath() == m_folder.Path(name))
        return;
    CopyProjectFile(source, ScratchPath("incoming"), m_folder.Path(name), progress);
    MoveInto(ScratchPath("incoming"), name);
    if (progress)
        progress(100);
}

void ProjectWriteTransaction::MoveInto(const QString& scratchPath, const QString& name)
{
    Track(name);
    if (!ReplaceFileWithBackup(scratchPath, m_folder.Path(name)))
        ThrowRuntimeError("工程数据提交失败：" + m_folder.Path(name));
}

void ProjectWriteTransaction::Commit(const QByteArray& document, ProjectFileNames index,
                                     const ProjectFileNames& kept)
{
    QStringList stale;
    std::ranges::set_difference(index, kept, std::back_inserter(stale));
    // Until the stale files are gone, the index names those of the old and of the new project.
    if (!std::ranges::includes(index, kept) ||
        !QFile::exists(m_folder.Path(m_folder.IndexName()))) {
        index.insert(kept.begin(), kept.end());
        WriteBytes(m_folder.IndexBytes(index), m_folder.IndexName());
    }
    if (!m_backups.empty() || !stale.isEmpty())
        AppendToJournal(
            {{"document", DocumentStamp(document)}, {"stale", QJsonArray::fromStringList(stale)}},
            true);

    WriteProjectContainer(m_folder, document);
    m_ended = true;
    m_journal.close();
    RemoveStaleFiles(m_folder, m_commitFolder, std::move(index), stale);
}

QString ProjectWriteTransaction::Rollback()
{
    if (std::exchange(m_ended, true))
        return {};
    m_journal.close();
    return UndoChanges(m_folder, m_commitFolder, m_backups);
}

void ProjectWriteTransaction::RecoverInterruptedSaves(const ProjectFolder& folder)
{
    if (CommitFolders(folder).isEmpty())
        return;
    try {
        EnsureWorkFolders(folder);
        if (QLockFile lock(folder.Path(LockName)); TakeLock(lock, 0))
            RecoverLeftovers(folder);
    } catch (const std::exception& error) {
        // The project can still be looked at; the next save tries again and tells the user.
        qWarning().noquote() << error.what();
    }
}

} // namespace JqIO::Gnss

#include "update/UpdateTransaction.h"

#include "files/AtomicFile.h"
#include "files/FilePaths.h"
#include "files/Sha256Digest.h"
#include "update/UpdateError.h"

#include <QDir>
#include <QFileInfo>
#include <QSet>

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ranges>

namespace Vantrel {
namespace {

const QString PreparedSuffix = ".jqupdate-new";

struct OperationPaths {
    QString destination;
    QString prepared;
    QString saved;
};

OperationPaths PathsOf(const TransactionJournal& journal, const TransactionOperation& operation)
{
    const QString destination = QDir(journal.installRoot).filePath(operation.destination);
    return {destination, destination + PreparedSuffix,
            QDir(journal.backupFolder).filePath(operation.backup)};
}

/// In one step, over whatever file is there.
bool RenameOver(const QString& from, const QString& to)
{
    return std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) == 0;
}

/// `to` gets the content and rights of `from` whole or not at all.
bool CopyOver(const QString& from, const QString& to, const KeepAlive& keepAlive)
{
    const QString partial = to + PreparedSuffix;
    if (CopyDurably(from, partial, QFile::permissions(from), keepAlive))
        return RenameOver(partial, to);
    QFile::remove(partial);
    return false;
}

/// While it lives, new files and folders get the rights that the installation's folder has: whoever
/// could use the suite still can, whatever the updating user keeps private.
class SharedRights {
public:
    explicit SharedRights(const QString& installRoot)
    {
        struct stat root = {};
        if (::stat(QFile::encodeName(installRoot).constData(), &root) == 0)
            ::umask(~root.st_mode & 0777);
    }
    ~SharedRights() { ::umask(m_before); }
    Q_DISABLE_COPY_MOVE(SharedRights)

private:
    const mode_t m_before = ::umask(022);
};

/// A second name for the old file, or a copy where the disk has no hard links. Moving it instead
/// would leave a moment in which a kill finds no updater to mend the tree.
bool SaveOriginal(const OperationPaths& paths, const KeepAlive& keepAlive)
{
    if (!JqIO::EnsureParentDirectory(paths.saved) || JqIO::IsPathTaken(paths.saved))
        return false;
    return ::link(QFile::encodeName(paths.destination).constData(),
                  QFile::encodeName(paths.saved).constData()) == 0 ||
           CopyOver(paths.destination, paths.saved, keepAlive);
}

bool RestoreOriginal(const OperationPaths& paths, const KeepAlive& keepAlive)
{
    if (!JqIO::EnsureParentDirectory(paths.destination))
        return false;
    if (!RenameOver(paths.saved, paths.destination) &&
        !CopyOver(paths.saved, paths.destination, keepAlive))
        return false;
    QFile::remove(paths.saved); // still there after a copy, or when both names meant one file
    return true;
}

/// Flushes the folders between `root` and every file of the journal below it.
void FlushFolders(const QString& root, const TransactionJournal& journal,
                  const KeepAlive& keepAlive)
{
    QSet<QString> folders{"."};
    for (const TransactionOperation& operation : journal.operations)
        for (QString folder = QFileInfo(operation.destination).path(); !folders.contains(folder);
             folder = QFileInfo(folder).path())
            folders.insert(folder);
    for (const QString& folder : folders) {
        JqIO::FlushToDisk(QDir(root).filePath(folder));
        keepAlive();
    }
}

/// Between a kill and its undo the user may have written a file of the same name.
bool IsAddedFileInPlace(const TransactionOperation& operation, const QString& destination,
                        const KeepAlive& keepAlive)
{
    return JqIO::IsPathTaken(destination) &&
           (operation.installedNew || operation.sha256.isEmpty() ||
            FileSha256Hex(destination, keepAlive) == operation.sha256);
}

/// Judges by what is on disk, so it is right wherever the install or an earlier undo stopped.
/// Tries every operation and returns a line for each that failed.
QStringList UndoOperations(const TransactionJournal& journal, const KeepAlive& keepAlive)
{
    QStringList failures;
    for (const TransactionOperation& operation : journal.operations | std::views::reverse) {
        const OperationPaths paths = PathsOf(journal, operation);
        QFile::remove(paths.prepared);
        if (operation.hadOriginal) {
            if (JqIO::IsPathTaken(paths.saved) && !RestoreOriginal(paths, keepAlive))
                failures << QString("无法恢复旧版文件：%1").arg(paths.destination);
        } else if (IsAddedFileInPlace(operation, paths.destination, keepAlive) &&
                   !QFile::remove(paths.destination)) {
            failures << QString("无法删除新版文件：%1").arg(paths.destination);
        }
        keepAlive();
    }
    FlushFolders(journal.installRoot, journal, keepAlive);
    return failures;
}

bool TryToMark(TransactionJournal journal, bool finished)
{
    journal.finished = finished;
    try {
        WriteTransactionJournal(journal);
        return true;
    } catch (const UpdateError&) {
        return false;
    }
}

/// When the undo fails the journal stays unfinished, and the next check tries again.
QStringList UndoAndClose(const TransactionJournal& journal, const KeepAlive& keepAlive)
{
    const QStringList failures = UndoOperations(journal, keepAlive);
    if (failures.isEmpty() && !TryToMark(journal, true))
        QFile::remove(JournalPath(journal.backupFolder)); // works on a full disk too
    return failures;
}

void VerifyStagedFiles(const QString& stagingRoot, const UpdatePlan& plan,
                       const KeepAlive& keepAlive)
{
    for (const UpdateFile& file : plan.changedFiles)
        if (!HoldsContentOf(StagedFilePath(stagingRoot, file.sha256), file, keepAlive))
            throw UpdateError(QString("暂存文件校验失败：%1").arg(file.key()));
}

QList<TransactionOperation> PlanOperations(const QString& installRoot, const UpdatePlan& plan,
                                           const QByteArray& manifestBytes)
{
    QList<TransactionOperation> operations;
    const auto add = [&](const QString& destination, const QString& sha256) {
        const bool hadOriginal = JqIO::IsPathTaken(QDir(installRoot).filePath(destination));
        if (hadOriginal || !sha256.isEmpty())
            operations.append({.destination = destination,
                               .backup = destination,
                               .hadOriginal = hadOriginal,
                               .sha256 = sha256});
    };
    const auto destinationOf = [](const UpdateFile& file) {
        const QString destination = RelativeDestinationPath(file);
        if (destination.isEmpty())
            throw UpdateError(QString("更新目标路径不安全：%1").arg(file.key()));
        return destination;
    };
    for (const UpdateFile& file : plan.changedFiles)
        add(destinationOf(file), file.sha256);
    for (const UpdateFile& file : plan.retiredFiles)
        add(destinationOf(file), {});
    std::ranges::stable_partition(operations, [](const TransactionOperation& operation) {
        return !operation.destination.startsWith("Updater/");
    });
    add(InstalledManifestPath, JqIO::Sha256(manifestBytes).toHex());
    return operations;
}

/// Downloads carry no rights: a file keeps those of the one it replaces, a new program may run by
/// whoever may read it. Nothing: what new files get anyway.
std::optional<QFile::Permissions> RightsOf(const QString& destination)
{
    const QFileInfo file(destination);
    if (file.isFile())
        return file.permissions();
    if (!destination.endsWith(".exe"))
        return std::nullopt;
    const QFile::Permissions folder = QFileInfo(file.path()).permissions();
    return QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner |
           (folder & (QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther));
}

void PrepareNewFiles(const TransactionJournal& journal, const QString& stagingRoot,
                     const QByteArray& manifestBytes, const KeepAlive& keepAlive)
{
    for (const TransactionOperation& operation : journal.operations) {
        if (operation.sha256.isEmpty())
            continue;
        const OperationPaths paths = PathsOf(journal, operation);
        if (!JqIO::EnsureParentDirectory(paths.destination))
            throw UpdateError(QString("无法创建目标目录：%1").arg(paths.destination));
        const auto rights = RightsOf(paths.destination);
        const bool written = operation.destination == InstalledManifestPath
                                 ? WriteDurably(paths.prepared, manifestBytes, rights)
                                 : CopyDurably(StagedFilePath(stagingRoot, operation.sha256),
                                               paths.prepared, rights, keepAlive);
        if (!written || FileSha256Hex(paths.prepared, keepAlive) != operation.sha256)
            throw UpdateError(QString("无法准备新版文件：%1").arg(paths.destination));
    }
}

void SaveOriginals(const TransactionJournal& journal, const KeepAlive& keepAlive)
{
    for (const TransactionOperation& operation : journal.operations) {
        const OperationPaths paths = PathsOf(journal, operation);
        if (operation.hadOriginal && !SaveOriginal(paths, keepAlive))
            throw UpdateError(operation.destination == InstalledManifestPath
                                  ? QString("无法备份旧版安装清单")
                                  : QString("无法备份旧版文件：%1").arg(paths.destination));
        keepAlive();
    }
    FlushFolders(journal.backupFolder, journal, keepAlive);
}

void SwapFiles(TransactionJournal& journal, const KeepAlive& keepAlive)
{
    for (TransactionOperation& operation : journal.operations) {
        const OperationPaths paths = PathsOf(journal, operation);
        if (operation.sha256.isEmpty()) {
            if (!QFile::remove(paths.destination))
                throw UpdateError(QString("无法移除旧版文件：%1").arg(paths.destination));
        } else {
            // Only a file that was saved may be overwritten.
            if ((!operation.hadOriginal && JqIO::IsPathTaken(paths.destination)) ||
                !RenameOver(paths.prepared, paths.destination))
                throw UpdateError(QString("无法换入新版文件：%1").arg(paths.destination));
            operation.installedNew = true;
        }
        keepAlive();
    }
    FlushFolders(journal.installRoot, journal, keepAlive);
}

} // namespace

QString InstallUpdateTransaction(const QString& installRoot, const QString& stagingRoot,
                                 const UpdatePlan& plan, const QByteArray& manifestBytes,
                                 const ResumeInfo& resume, const KeepAlive& keepAlive)
{
    VerifyStagedFiles(stagingRoot, plan, keepAlive);
    const SharedRights rights(installRoot);
    TransactionJournal journal{.backupFolder = NewBackupFolder(installRoot),
                               .installRoot = installRoot,
                               .operations = PlanOperations(installRoot, plan, manifestBytes),
                               .resume = resume};
    if (!QDir().mkpath(journal.backupFolder))
        throw UpdateError(QString("无法创建升级回滚目录：%1").arg(journal.backupFolder));
    try {
        WriteTransactionJournal(journal);
        PrepareNewFiles(journal, stagingRoot, manifestBytes, keepAlive);
        SaveOriginals(journal, keepAlive);
        SwapFiles(journal, keepAlive);
        journal.finished = true;
        WriteTransactionJournal(journal);
    } catch (const UpdateError& error) {
        const QStringList failures = UndoAndClose(journal, keepAlive);
        throw UpdateError(error.message() + (failures.isEmpty()
                                                 ? "\n本次已修改文件已经恢复。"
                                                 : "\n自动回滚也失败：\n" + failures.join('\n')));
    }
    return journal.backupFolder;
}

void RollbackUpdateTransaction(const QString& backupFolder, const KeepAlive& keepAlive)
{
    const TransactionJournal journal = ReadTransactionJournal(backupFolder);
    const SharedRights rights(journal.installRoot);
    if (journal.finished)
        TryToMark(journal, false); // on a full disk, going back unguarded beats staying broken
    const QStringList failures = UndoAndClose(journal, keepAlive);
    if (!failures.isEmpty())
        throw UpdateError(failures.join('\n'));
}

} // namespace Vantrel

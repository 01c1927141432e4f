#include "update/TransactionJournal.h"

#include "files/AtomicFile.h"
#include "files/FilePaths.h"
#include "files/TextFile.h"
#include "text/NewUuid.h"
#include "update/UpdateError.h"
#include "update/UpdateFiles.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

namespace Vantrel {
namespace {

QDir BackupsOf(const QString& installRoot)
{
    return QDir(installRoot).filePath(".jq-update-backup");
}

TransactionOperation ReadOperation(const QJsonValue& element)
{
    const TransactionOperation operation{.destination = element["destination"].toString(),
                                         .backup = element["backup"].toString(),
                                         .hadOriginal = element["hadOriginal"].toBool(),
                                         .installedNew = element["installedNew"].toBool(),
                                         .sha256 = element["sha256"].toString()};
    if (!IsSafeRelativePath(operation.destination) || !IsSafeRelativePath(operation.backup))
        throw UpdateError("回滚记录包含不安全路径");
    return operation;
}

} // namespace

QString NewBackupFolder(const QString& installRoot)
{
    return BackupsOf(installRoot).filePath(JqShared::NewUuid());
}

QString JournalPath(const QString& backupFolder)
{
    return QDir(backupFolder).filePath("transaction.json");
}

void WriteTransactionJournal(const TransactionJournal& journal)
{
    QJsonArray operations;
    for (const TransactionOperation& operation : journal.operations)
        operations.append(QJsonObject{{"destination", operation.destination},
                                      {"backup", operation.backup},
                                      {"hadOriginal", operation.hadOriginal},
                                      {"installedNew", operation.installedNew},
                                      {"sha256", operation.sha256}});
    const QJsonObject object{{"schemaVersion", 1},
                             {"installRoot", journal.installRoot},
                             {"operations", operations},
                             {"finished", journal.finished},
                             {"pendingPath", journal.resume.pendingPath},
                             {"previousVersion", journal.resume.previousVersion},
                             {"processes", QJsonArray::fromStringList(journal.resume.processes)}};
    SaveFileAtomically(JournalPath(journal.backupFolder), QJsonDocument(object).toJson());
    for (const QString& folder :
         {journal.backupFolder, BackupsOf(journal.installRoot).path(), journal.installRoot})
        JqIO::FlushToDisk(folder);
}

TransactionJournal ReadTransactionJournal(const QString& backupFolder)
{
    const auto bytes = JqIO::ReadFileBytes(JournalPath(backupFolder));
    if (!bytes)
        throw UpdateError(QString("无法读取回滚记录：%1").arg(JournalPath(backupFolder)));
    const auto document = QJsonDocument::fromJson(*bytes);
    if (!document.isObject())
        throw UpdateError("回滚记录已损坏");

    TransactionJournal journal;
    journal.backupFolder = backupFolder;
    journal.installRoot = QDir::cleanPath(document["installRoot"].toString());
    if (journal.installRoot.isEmpty())
        throw UpdateError("回滚记录缺少安装目录");
    for (const QJsonValue element : document["operations"].toArray())
        journal.operations.append(ReadOperation(element));
    journal.finished = document["finished"].toBool(true);
    journal.resume = {.pendingPath = document["pendingPath"].toString(),
                      .previousVersion = document["previousVersion"].toString(),
                      .processes = document["processes"].toVariant().toStringList()};
    return journal;
}

std::optional<TransactionJournal> FindUnfinishedJournal(const QString& installRoot)
{
    if (installRoot.isEmpty())
        return std::nullopt;
    const auto folders = BackupsOf(installRoot).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot);
    for (const QFileInfo& folder : folders) {
        try {
            auto journal = ReadTransactionJournal(folder.filePath());
            if (!journal.finished && JqIO::IsSameFile(journal.installRoot, installRoot))
                return journal;
        } catch (const UpdateError&) {
            // Without a usable journal there is nothing to undo, and later updates must go on.
        }
    }
    return std::nullopt;
}

} // namespace Vantrel

#pragma once

#include <QList>
#include <QStringList>

#include <optional>

namespace Vantrel {

/// One file that an install replaces, adds or removes.
struct TransactionOperation {
    QString destination; // relative to the install root
    QString backup;      // relative to the backup folder
    bool hadOriginal = false;
    bool installedNew = false; // the new content is known to have taken its place
    QString sha256;            // of the new content; empty for a file that is removed
};

/// What a later run needs to take up an interrupted install.
struct ResumeInfo {
    QString pendingPath;
    QString previousVersion;
    QStringList processes; // programs that must have ended before files are moved back
};

/// "transaction.json" in the backup folder of one install. It is on disk before the first file of
/// the tree is touched; while `finished` is false, the tree may be a mix of two releases.
struct TransactionJournal {
    QString backupFolder;
    QString installRoot;
    QList<TransactionOperation> operations;
    bool finished = false;
    ResumeInfo resume;
};

/// A name for the backup folder of a new install.
QString NewBackupFolder(const QString& installRoot);

QString JournalPath(const QString& backupFolder);

/// Throws UpdateError.
void WriteTransactionJournal(const TransactionJournal& journal);

/// Throws UpdateError, also for a journal that names a path outside its folders.
TransactionJournal ReadTransactionJournal(const QString& backupFolder);

/// The journal of an install into this root that is under way or was cut off.
std::optional<TransactionJournal> FindUnfinishedJournal(const QString& installRoot);

} // namespace Vantrel

#pragma once

#include "update/TransactionJournal.h"
#include "update/UpdatePlan.h"

namespace Vantrel {

/// Installs the plan whole or not at all, and returns the backup folder.
///
/// The order is what makes a kill or a power cut harmless: the journal, then every new file beside
/// its destination, then every old file into the backup folder, and only then the renames, the
/// updater's own files last. A replaced file is never missing, not even for a moment.
///
/// A failure is undone before UpdateError is thrown; the message says how that went. The caller
/// holds the InstallLock and has compared the versions.
QString InstallUpdateTransaction(const QString& installRoot, const QString& stagingRoot,
                                 const UpdatePlan& plan, const QByteArray& manifestBytes,
                                 const ResumeInfo& resume = {},
                                 const KeepAlive& keepAlive = DoNothing);

/// Takes back an install, finished or cut off, by the journal in its backup folder. It may itself
/// be cut off: the journal then reads unfinished. Throws UpdateError.
void RollbackUpdateTransaction(const QString& backupFolder, const KeepAlive& keepAlive = DoNothing);

} // namespace Vantrel

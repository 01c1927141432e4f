#pragma once

#include <QUrl>

namespace Vantrel {

/// Fills a fresh `runnerFolder` with the files of `sourceFolder` that are not hidden.
/// Throws UpdateError.
void PrepareRunnerFolder(const QString& sourceFolder, const QString& runnerFolder);

/// Starts apply mode, detached, in a copy of this program's folder: the installed updater is among
/// the files that it replaces. Throws UpdateError.
void StartApplyRunner(const QString& installRoot, const QString& pendingPath,
                      const QUrl& manifestUrl, bool allowUnsigned);

} // namespace Vantrel

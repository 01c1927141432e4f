#pragma once

#include "update/UpdateManifest.h"

#include <QUrl>

#include <optional>

namespace Vantrel {

QString UpdaterVersion();

/// Names the application; the local data folder derives from these names.
void ApplyUpdaterIdentity();

/// The argument after the first `option`; empty when there is none.
QString OptionValue(const QStringList& arguments, const QString& option);

/// This user's folder for locks, staged releases and runners; created when missing.
QString AppLocalDataFolder();

/// The folder that holds one staging root for each downloaded release.
QString UpdatesFolder();

/// "--install-root", else the parent of the updater's folder; empty when that has none.
QString ResolveInstallRoot(const QStringList& arguments);

/// "--manifest-url", else JQ_UPDATE_MANIFEST_URL, else the server that the build names.
QUrl ResolveManifestUrl(const QStringList& arguments);

QUrl SignatureUrlFor(const QUrl& manifestUrl);

/// Signed releases come by HTTPS. Unsigned ones come from this computer only: files and loopback.
bool IsAllowedUpdateUrl(const QUrl& url, bool allowUnsigned);

/// Empty when the installation pins no signer.
QString ReadTrustedSignerHash(const QString& installRoot);

/// Nothing for an installation that has none. Throws UpdateError when it is unreadable or invalid.
std::optional<UpdateManifest> ReadInstalledManifest(const QString& installRoot);

/// The version that a release must exceed: the newer of the installed manifest's and `builtIn`.
QString CurrentVersion(const std::optional<UpdateManifest>& installed,
                       const QString& builtIn = UpdaterVersion());

QString FormatByteSize(qint64 bytes);

/// Whether a check reached the server within the last day.
bool CheckedRecently();
void RecordCheckTime();

} // namespace Vantrel

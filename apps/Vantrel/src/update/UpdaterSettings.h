#pragma once

#include "update/UpdateManifest.h"

#include <QUrl>

#include <optional>

namespace Vantrel {

QString updaterVersion();

/// Names the application; the local data folder derives from these names.
void applyUpdaterIdentity();

/// The argument after the first `option`; empty when there is none.
QString optionValue(const QStringList& arguments, const QString& option);

/// This user's folder for locks, staged releases and runners; created when missing.
QString appLocalDataFolder();

/// The folder that holds one staging root for each downloaded release.
QString updatesFolder();

/// "--install-root", else the parent of the updater's folder; empty when that has none.
QString resolveInstallRoot(const QStringList& arguments);

/// "--manifest-url", else JQ_UPDATE_MANIFEST_URL, else the server that the build names.
QUrl resolveManifestUrl(const QStringList& arguments);

QUrl signatureUrlFor(const QUrl& manifestUrl);

/// Signed releases come by HTTPS. Unsigned ones come from this computer only: files and loopback.
bool isAllowedUpdateUrl(const QUrl& url, bool allowUnsigned);

/// Empty when the installation pins no signer.
QString readTrustedSignerHash(const QString& installRoot);

/// Nothing for an installation that has none. Throws UpdateError when it is unreadable or invalid.
std::optional<UpdateManifest> readInstalledManifest(const QString& installRoot);

/// The version that a release must exceed: the newer of the installed manifest's and `builtIn`.
QString currentVersion(const std::optional<UpdateManifest>& installed,
                       const QString& builtIn = updaterVersion());

QString formatByteSize(qint64 bytes);

/// Whether a check reached the server within the last day.
bool checkedRecently();
void recordCheckTime();

} // namespace Vantrel

#pragma once

#include <QList>
#include <QMap>
#include <QStringList>

namespace Vantrel {

/// Where the manifest of the installed release lies, relative to the install root.
inline const QString InstalledManifestPath = "Updater/installed-manifest.json";
inline const QString TrustedSignerPath = "Updater/trusted-signer.sha256";

struct UpdateFile {
    QString edition;
    QString path; // relative to the edition's folder, '/' as separator
    qint64 size = 0;
    QString sha256;         // lower case
    bool isMutable = false; // users change it: never overwritten, never removed

    QString key() const { return edition + '/' + path; }
};

/// One release, as docs/releases.md describes it.
struct UpdateManifest {
    int schemaVersion = 1;
    QString version;
    QString displayVersion;
    QString channel;
    QString publishedAtUtc;
    QString releaseNotes;
    QString fileBaseUrl;
    QMap<QString, QStringList> processes; // edition -> programs that must have ended
    QList<UpdateFile> files;
};

/// Throws UpdateError with the first fault of the document.
UpdateManifest ParseUpdateManifest(const QByteArray& bytes);

/// The version that users see.
QString VersionLabel(const UpdateManifest& manifest);

/// The four numbers of a release version; empty for any other text.
QList<quint64> ParseUpdateVersion(const QString& text);

/// Negative, zero or positive. Texts that are no release versions compare as texts.
int CompareUpdateVersions(const QString& a, const QString& b);

bool IsKnownEdition(const QString& name);

/// Whether the path stays below any folder that it is joined to.
bool IsSafeRelativePath(const QString& path);

QString EditionRoot(const QString& installRoot, const QString& edition);

/// The file's place relative to the install root; empty when it would leave its edition.
QString RelativeDestinationPath(const UpdateFile& file);

/// The file's absolute place; empty when it would leave its edition.
QString UpdateDestinationPath(const QString& installRoot, const UpdateFile& file);

} // namespace Vantrel

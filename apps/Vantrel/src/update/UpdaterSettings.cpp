#include "update/UpdaterSettings.h"

#include "app/ApplicationVersion.h"
#include "app/ProgramFolders.h"
#include "files/TextFile.h"
#include "update/UpdateError.h"
#include "update/UpdateFiles.h"

#include <QDateTime>
#include <QDir>
#include <QGuiApplication>
#include <QStandardPaths>

namespace Vantrel {
namespace {

QString LastCheckPath()
{
    return QDir(AppLocalDataFolder()).filePath("last-check.txt");
}

} // namespace

QString UpdaterVersion()
{
    return JqShared::SuiteVersion;
}

void ApplyUpdaterIdentity()
{
    QCoreApplication::setApplicationName("Vantrel");
    QCoreApplication::setOrganizationName("Jq");
    QCoreApplication::setApplicationVersion(UpdaterVersion());
    QGuiApplication::setApplicationDisplayName("Jq 软件升级");
}

QString OptionValue(const QStringList& arguments, const QString& option)
{
    const auto index = arguments.indexOf(option);
    return index < 0 ? QString() : arguments.value(index + 1);
}

QString AppLocalDataFolder()
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::AppLocalDataLocation);
    QDir().mkpath(folder);
    return folder;
}

QString UpdatesFolder()
{
    return QDir(AppLocalDataFolder()).filePath("updates");
}

QString ResolveInstallRoot(const QStringList& arguments)
{
    const QString given = OptionValue(arguments, "--install-root");
    if (!given.trimmed().isEmpty())
        return QDir::cleanPath(QFileInfo(given).absoluteFilePath());
    QDir folder(JqShared::ProgramDirectory());
    return folder.cdUp() ? QDir::cleanPath(folder.absolutePath()) : QString();
}

QUrl ResolveManifestUrl(const QStringList& arguments)
{
    QString text = OptionValue(arguments, "--manifest-url").trimmed();
    if (text.isEmpty())
        text = qEnvironmentVariable("JQ_UPDATE_MANIFEST_URL").trimmed();
    if (text.isEmpty())
        text = "https://" JQ_UPDATE_HOST "/jq-update/stable/manifest.json";
    return QUrl::fromUserInput(text);
}

QUrl SignatureUrlFor(const QUrl& manifestUrl)
{
    QUrl url =
        manifestUrl.adjusted(QUrl::RemoveFilename | QUrl::RemoveQuery | QUrl::RemoveFragment);
    url.setPath(url.path() + "manifest.p7s");
    return url;
}

bool IsAllowedUpdateUrl(const QUrl& url, bool allowUnsigned)
{
    // QUrl keeps scheme and host in lower case.
    if (!url.isValid())
        return false;
    if (!allowUnsigned)
        return url.scheme() == "https";
    const bool isLoopback = url.host() == "127.0.0.1" || url.host() == "localhost";
    return url.isLocalFile() || (isLoopback && (url.scheme() == "http" || url.scheme() == "https"));
}

QString ReadTrustedSignerHash(const QString& installRoot)
{
    const auto bytes = JqIO::ReadFileBytes(QDir(installRoot).filePath(TrustedSignerPath));
    return QString::fromLatin1(bytes.value_or(QByteArray())).trimmed();
}

std::optional<UpdateManifest> ReadInstalledManifest(const QString& installRoot)
{
    const QString path = QDir(installRoot).filePath(InstalledManifestPath);
    if (!QFileInfo::exists(path))
        return std::nullopt;
    const auto bytes = JqIO::ReadFileBytes(path);
    if (!bytes)
        throw UpdateError(QString("无法读取本机安装清单：%1").arg(path));
    return ParseUpdateManifest(*bytes);
}

QString CurrentVersion(const std::optional<UpdateManifest>& installed, const QString& builtIn)
{
    return installed && CompareUpdateVersions(installed->version, builtIn) > 0 ? installed->version
                                                                               : builtIn;
}

QString FormatByteSize(qint64 bytes)
{
    constexpr qint64 KB = 1024, MB = KB * KB, GB = MB * KB;
    const auto size = static_cast<double>(bytes);
    if (bytes >= GB)
        return QString("%1 GB").arg(size / GB, 0, 'f', 2);
    if (bytes >= MB)
        return QString("%1 MB").arg(size / MB, 0, 'f', 1);
    if (bytes >= KB)
        return QString("%1 KB").arg(size / KB, 0, 'f', 1);
    return QString("%1 B").arg(bytes);
}

bool CheckedRecently()
{
    constexpr qint64 SecondsPerDay = 86400;
    bool isNumber = false;
    const qint64 last =
        JqIO::ReadFileBytes(LastCheckPath()).value_or(QByteArray()).trimmed().toLongLong(&isNumber);
    return isNumber && last > QDateTime::currentSecsSinceEpoch() - SecondsPerDay;
}

void RecordCheckTime()
{
    try {
        SaveFileAtomically(LastCheckPath(), QByteArray::number(QDateTime::currentSecsSinceEpoch()));
    } catch (const UpdateError&) {
        // The next silent check merely comes early.
    }
}

} // namespace Vantrel

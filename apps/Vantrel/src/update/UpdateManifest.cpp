#include "update/UpdateManifest.h"

#include "update/UpdateError.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QSet>
#include <QUrl>

#include <algorithm>

namespace Vantrel {
namespace {

// "$" would let a trailing line feed pass, and a hash becomes a file name.
QRegularExpression WholeText(const QString& pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern));
}

QString TrimmedText(const QJsonObject& object, const char* key)
{
    return object[key].toString().trimmed();
}

void CheckHeader(const UpdateManifest& manifest, bool hasDisplayVersion)
{
    static const auto displayVersion = WholeText(R"(\d+\.\d+\.\d+)");
    if (manifest.schemaVersion != 1)
        throw UpdateError(QString("不支持的更新清单版本：%1").arg(manifest.schemaVersion));
    if (ParseUpdateVersion(manifest.version).isEmpty())
        throw UpdateError(QString("更新版本号格式无效：%1").arg(manifest.version));
    if (hasDisplayVersion && !displayVersion.match(manifest.displayVersion).hasMatch())
        throw UpdateError(QString("显示版本号格式无效：%1").arg(manifest.displayVersion));
    const QUrl base(manifest.fileBaseUrl);
    if (!base.isValid() || base.scheme().isEmpty())
        throw UpdateError("更新文件基础地址无效");
}

QMap<QString, QStringList> ReadProcesses(const QJsonObject& groups)
{
    static const auto programName = WholeText(R"([A-Za-z0-9_.-]+\.exe)");
    QMap<QString, QStringList> processes;
    for (const QString& edition : groups.keys()) {
        if (!IsKnownEdition(edition) || !groups[edition].isArray())
            throw UpdateError(QString("更新清单包含无效进程分组：%1").arg(edition));
        for (const QJsonValue element : groups[edition].toArray()) {
            const QString name = element.toString();
            if (!programName.match(name).hasMatch())
                throw UpdateError(QString("更新清单包含无效进程名：%1").arg(name));
            processes[edition].append(name);
        }
    }
    return processes;
}

UpdateFile ReadFileEntry(const QJsonValue& element)
{
    static const auto sha256 = WholeText("[0-9a-f]{64}");
    if (!element.isObject())
        throw UpdateError("更新清单包含无效文件项");
    const UpdateFile file{.edition = element["edition"].toString(),
                          .path = element["path"].toString(),
                          .size = element["size"].toVariant().toLongLong(),
                          .sha256 = element["sha256"].toString().toLower(),
                          .isMutable = element["mutable"].toBool()};
    if (RelativeDestinationPath(file).isEmpty() || file.size < 0 ||
        !sha256.match(file.sha256).hasMatch())
        throw UpdateError(QString("更新清单包含无效文件项：%1/%2").arg(file.edition, file.path));
    return file;
}

QList<UpdateFile> ReadFileEntries(const QJsonValue& elements)
{
    if (!elements.isArray())
        throw UpdateError("更新清单缺少 files 数组");
    QList<UpdateFile> files;
    QSet<QString> keys;
    for (const QJsonValue element : elements.toArray()) {
        const UpdateFile file = ReadFileEntry(element);
        if (keys.contains(file.key()))
            throw UpdateError(QString("更新清单包含重复文件：%1").arg(file.key()));
        keys.insert(file.key());
        files.append(file);
    }
    return files;
}

} // namespace

UpdateManifest ParseUpdateManifest(const QByteArray& bytes)
{
    QJsonParseError error{};
    const auto document = QJsonDocument::fromJson(bytes, &error);
    if (!document.isObject())
        throw UpdateError(QString("更新清单不是有效 JSON：%1").arg(error.errorString()));
    const QJsonObject object = document.object();

    UpdateManifest manifest;
    manifest.schemaVersion = object["schemaVersion"].toInt(-1);
    manifest.version = TrimmedText(object, "version");
    manifest.displayVersion = TrimmedText(object, "displayVersion");
    manifest.channel = TrimmedText(object, "channel");
    manifest.publishedAtUtc = TrimmedText(object, "publishedAtUtc");
    manifest.releaseNotes = object["releaseNotes"].toString();
    manifest.fileBaseUrl = TrimmedText(object, "fileBaseUrl");
    CheckHeader(manifest, object.contains("displayVersion"));
    manifest.processes = ReadProcesses(object["processes"].toObject());
    manifest.files = ReadFileEntries(object["files"]);
    return manifest;
}

QString VersionLabel(const UpdateManifest& manifest)
{
    return manifest.displayVersion.isEmpty() ? manifest.version : manifest.displayVersion;
}

QList<quint64> ParseUpdateVersion(const QString& text)
{
    static const auto version = WholeText(R"(\d+\.\d+\.\d+\.\d+)");
    if (!version.match(text).hasMatch())
        return {};
    QList<quint64> numbers;
    for (const QString& digits : text.split('.')) {
        bool fits = false;
        numbers.append(digits.toULongLong(&fits));
        if (!fits)
            return {};
    }
    return numbers;
}

int CompareUpdateVersions(const QString& a, const QString& b)
{
    const auto first = ParseUpdateVersion(a);
    const auto second = ParseUpdateVersion(b);
    if (first.isEmpty() || second.isEmpty())
        return QString::compare(a, b);
    return first < second ? -1 : second < first ? 1 : 0;
}

bool IsKnownEdition(const QString& name)
{
    return name == "Suite" || name == "Jq" || name == "DeVoz" || name == "Updater";
}

bool IsSafeRelativePath(const QString& path)
{
    // The system would read a name only up to a NUL: "..\0" is "..".
    if (path.contains('\\') || path.contains(':') || path.contains(QChar::Null))
        return false;
    return std::ranges::none_of(path.split('/'), [](const QString& piece) {
        return piece.isEmpty() || piece == "." || piece == "..";
    });
}

QString EditionRoot(const QString& installRoot, const QString& edition)
{
    return QDir::cleanPath(edition == "Suite" ? installRoot : QDir(installRoot).filePath(edition));
}

QString RelativeDestinationPath(const UpdateFile& file)
{
    if (!IsKnownEdition(file.edition) || !IsSafeRelativePath(file.path))
        return {};
    return file.edition == "Suite" ? file.path : file.key();
}

QString UpdateDestinationPath(const QString& installRoot, const UpdateFile& file)
{
    const QString relative = RelativeDestinationPath(file);
    return relative.isEmpty() ? QString() : QDir::cleanPath(QDir(installRoot).filePath(relative));
}

} // namespace Vantrel

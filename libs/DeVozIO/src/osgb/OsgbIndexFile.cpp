#include "osgb/OsgbIndexFile.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/TextFile.h"
#include "osgb/OsgbDataset.h"
#include "text/Utf8.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace DeVozIO {
namespace {

using namespace JqDomain;

/// The entry's name as it is on disk; empty when there is none.
QString FindEntry(const QDir& folder, const QString& name)
{
    if (folder.exists(name))
        return name;
    for (const QString& entry : folder.entryList(QDir::AllEntries, QDir::Unsorted))
        if (entry.compare(name, Qt::CaseInsensitive) == 0)
            return entry;
    return {};
}

CoordinatePoint ParseIndexOrigin(const QString& text)
{
    const QStringList parts = text.split(',', Qt::SkipEmptyParts);
    Require(parts.size() == 3, QString("Invalid SRSOrigin format: %1").arg(text));
    bool reads[3] = {};
    const CoordinatePoint origin{parts[0].toDouble(reads), parts[1].toDouble(reads + 1),
                                 parts[2].toDouble(reads + 2)};
    Require(reads[0] && reads[1] && reads[2] && origin.IsFinite(),
            QString("Invalid SRSOrigin value: %1").arg(text));
    return origin;
}

QJsonArray Vec3ToJsonArray(const CoordinatePoint& point)
{
    return {point.x, point.y, point.z};
}

CoordinatePoint JsonArrayToVec3(const QJsonValue& value, double fallback = 0)
{
    const QJsonArray array = value.toArray();
    if (array.size() != 3)
        return {fallback, fallback, fallback};
    return {array[0].toDouble(fallback), array[1].toDouble(fallback), array[2].toDouble(fallback)};
}

OsgbInsertTransform InsertTransformOf(const QJsonObject& json)
{
    OsgbInsertTransform insert{.translation = JsonArrayToVec3(json["insertTranslation"]),
                               .rotation = JsonArrayToVec3(json["insertRotation"]),
                               .scale = JsonArrayToVec3(json["insertScale"], 1)};
    if (const QJsonArray matrix = json["insertMatrix"].toArray(); matrix.size() == 16)
        for (int i = 0; i < 16; ++i)
            insert.matrix[i] = matrix[i].toDouble();
    return insert;
}

QJsonObject ToJson(const ObliqueIndexData& index)
{
    QJsonArray rootFiles, matrix;
    for (const std::string& file : index.rootFiles)
        rootFiles << ToQString(file);
    for (const double element : index.insert.matrix)
        matrix << element;
    return {
        {"version", index.version},
        {"datasetName", ToQString(index.datasetName)},
        {"datasetRoot", ToQString(index.datasetRoot)},
        {"metadataXml", ToQString(index.metadataXml)},
        {"srs", ToQString(index.srs)},
        {"epsgCode", index.epsgCode},
        {"origin", Vec3ToJsonArray(index.origin)},
        {"rootFiles", rootFiles},
        {"transformParameterFile", ToQString(index.transformParameterFile)},
        {"coordTransformMode", ToQString(index.coordTransformMode)},
        {"insertMatrix", matrix},
        {"insertTranslation", Vec3ToJsonArray(index.insert.translation)},
        {"insertRotation", Vec3ToJsonArray(index.insert.rotation)},
        {"insertScale", Vec3ToJsonArray(index.insert.scale)},
    };
}

bool IsComplete(const ObliqueIndexData& index)
{
    const auto isBlank = [](const std::string& text) {
        return ToQString(text).trimmed().isEmpty();
    };
    return !isBlank(index.datasetName) && !isBlank(index.datasetRoot) && !index.rootFiles.empty();
}

} // namespace

QString NormalizeOsgbPath(const QString& path)
{
    QString clean = path.trimmed().replace('\\', '/');
    while (clean.size() > 1 && clean.endsWith('/'))
        clean.chop(1);
    return clean;
}

QString FindOsgbMetadataXml(const QString& folder)
{
    const QString name = FindEntry(folder, "metadata.xml");
    return name.isEmpty() ? QString() : folder + '/' + name;
}

std::vector<std::string> DiscoverOsgbRootFiles(const QString& folder,
                                               const JqShared::CancelCallback& canceled)
{
    const QDir root(folder);
    std::vector<std::string> files;
    if (const QString dataName = FindEntry(root, "Data"); !dataName.isEmpty()) {
        const QDir data(root.filePath(dataName));
        for (const QString& tile : data.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
            JqShared::ThrowIfCanceled(canceled);
            if (const QString name = FindEntry(data.filePath(tile), tile + ".osgb");
                !name.isEmpty())
                files.push_back(QStringList{dataName, tile, name}.join('/').toStdString());
        }
    }
    if (files.empty())
        for (const QString& name :
             root.entryList({"*.osgb"}, QDir::Files | QDir::NoSymLinks, QDir::Name))
            files.push_back(name.toStdString());
    return files;
}

void ReadOsgbMetadataXml(const QString& path, ObliqueIndexData& index)
{
    const auto bytes = JqIO::ReadFileBytes(path);
    Require(bytes, QString("Failed to open metadata.xml: %1").arg(path));
    const auto [srs, origin, xmlError] = ParseOsgbMetadata(*bytes);
    if (origin)
        index.origin = ParseIndexOrigin(*origin);
    Require(!xmlError, QString("Failed to parse metadata.xml: %1").arg(xmlError.value_or("")));
    index.srs = srs.toStdString();
    index.epsgCode = ParseEpsgCode(srs);
}

int ParseEpsgCode(const QString& srs)
{
    static const QRegularExpression code(R"(EPSG\s*[:：]\s*(\d+))",
                                         QRegularExpression::CaseInsensitiveOption);
    return code.match(srs).captured(1).toInt();
}

ObliqueIndexData ReadOsgbIndex(const QString& path)
{
    const auto bytes = JqIO::ReadFileBytes(path);
    Require(bytes, QString("无法打开索引文件：%1").arg(path));
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(*bytes, &error);
    Require(document.isObject(), QString("索引文件不是有效的 JSON：%1")
                                     .arg(error.error ? error.errorString() : "顶层不是对象"));

    const QJsonObject json = document.object();
    const auto textOf = [&](const char* key) { return json[key].toString().trimmed(); };
    const auto pathOf = [&](const char* key) {
        return NormalizeOsgbPath(textOf(key)).toStdString();
    };
    ObliqueIndexData index{.version = json["version"].toInt(1),
                           .datasetName = textOf("datasetName").toStdString(),
                           .datasetRoot = pathOf("datasetRoot"),
                           .metadataXml = pathOf("metadataXml"),
                           .srs = textOf("srs").toStdString(),
                           .epsgCode = json["epsgCode"].toInt(ParseEpsgCode(textOf("srs"))),
                           .origin = JsonArrayToVec3(json["origin"]),
                           .transformParameterFile = pathOf("transformParameterFile"),
                           .coordTransformMode = textOf("coordTransformMode").toStdString(),
                           .insert = InsertTransformOf(json)};
    for (const QJsonValue file : json["rootFiles"].toArray())
        if (file.isString())
            index.rootFiles.push_back(file.toString().replace('\\', '/').toStdString());
    Require(IsComplete(index), "索引文件缺少必要字段。");
    return index;
}

void WriteOsgbIndex(const ObliqueIndexData& index, const QString& path)
{
    Require(!path.isEmpty(), "索引文件路径不能为空。");
    Require(IsComplete(index), "索引数据不完整，无法保存。");
    Require(JqIO::EnsureParentDirectory(path),
            QString("无法创建索引目录：%1").arg(QFileInfo(path).absolutePath()));
    Require(JqIO::SaveFile(path, QJsonDocument(ToJson(index)).toJson()) == JqIO::SaveOutcome::Saved,
            QString("无法写入索引文件：%1").arg(path));
}

} // namespace DeVozIO

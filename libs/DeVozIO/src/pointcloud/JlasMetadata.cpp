#include "pointcloud/JlasMetadata.h"

#include "Errors.h"
#include "pointcloud/JlasFormat.h"
#include "text/Utf8.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QVariant>

namespace DeVozIO {

using namespace JqDomain;

namespace {

// Counts are written as texts, since many readers of JSON keep only 53 bits of a number.
std::uint64_t ReadJsonUInt64(const QJsonValue& value)
{
    return value.toVariant().toString().toULongLong();
}

QJsonObject ToJson(const JlasSourceRecord& source)
{
    return {
        {"path", ToQString(source.path)},
        {"file_bytes", QString::number(source.fileBytes)},
        {"last_modified_ms", QString::number(source.lastModifiedMs)},
        {"point_count", QString::number(source.pointCount)},
        {"point_length", QString::number(source.pointLength)},
        {"adjusted_standard_gps_time", source.adjustedStandardGpsTime},
        {"has_gps_time", source.hasGpsTime},
        {"min_east", source.minEast},
        {"max_east", source.maxEast},
        {"min_north", source.minNorth},
        {"max_north", source.maxNorth},
    };
}

JlasSourceRecord ReadSource(const QJsonObject& json)
{
    return {
        .path = json["path"].toString().toStdString(),
        .fileBytes = ReadJsonUInt64(json["file_bytes"]),
        .lastModifiedMs = json["last_modified_ms"].toVariant().toString().toLongLong(),
        .pointCount = ReadJsonUInt64(json["point_count"]),
        .pointLength = std::uint32_t(ReadJsonUInt64(json["point_length"])),
        .adjustedStandardGpsTime = json["adjusted_standard_gps_time"].toBool(),
        .hasGpsTime = json["has_gps_time"].toBool(),
        .minEast = json["min_east"].toDouble(),
        .maxEast = json["max_east"].toDouble(),
        .minNorth = json["min_north"].toDouble(),
        .maxNorth = json["max_north"].toDouble(),
    };
}

QJsonObject ToJson(const JlasLevelRecord& level)
{
    return {
        {"level", level.level},
        {"tile_count_x", level.tileCountX},
        {"tile_count_y", level.tileCountY},
        {"sample_step", QString::number(level.sampleStep)},
        {"point_count", QString::number(level.pointCount)},
    };
}

JlasLevelRecord ReadLevel(const QJsonObject& json)
{
    return {
        .level = json["level"].toInt(),
        .tileCountX = json["tile_count_x"].toInt(1),
        .tileCountY = json["tile_count_y"].toInt(1),
        .sampleStep = ReadJsonUInt64(json["sample_step"]),
        .pointCount = ReadJsonUInt64(json["point_count"]),
    };
}

QJsonArray ToJsonArray(const auto& records)
{
    QJsonArray array;
    for (const auto& record : records)
        array.append(ToJson(record));
    return array;
}

} // namespace

QByteArray BuildPackageMetadata(const PointCloudPackageInfo& info)
{
    const QJsonObject root{
        {"format", "JqPointCloudPackage"},
        {"version", int(JlasHeader().version)},
        {"coordinate_reference", ToQString(info.coordinateReference)},
        {"sources", ToJsonArray(info.sources)},
        {"levels", ToJsonArray(info.levels)},
    };
    return QJsonDocument(root).toJson(QJsonDocument::Compact);
}

void ReadPackageMetadata(const QByteArray& json, PointCloudPackageInfo& info)
{
    const QJsonDocument document = QJsonDocument::fromJson(json);
    Require(document.isObject(), "JLAS JSON 元数据无效。");
    info.coordinateReference = document["coordinate_reference"].toString().toStdString();
    for (const QJsonValue& source : document["sources"].toArray())
        info.sources.push_back(ReadSource(source.toObject()));
    for (const QJsonValue& level : document["levels"].toArray())
        info.levels.push_back(ReadLevel(level.toObject()));
}

} // namespace DeVozIO

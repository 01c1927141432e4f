#include "gnss/store/AntennaLibraryFile.h"

#include "Errors.h"
#include "app/ProgramFolders.h"
#include "files/AtomicFile.h"
#include "files/Sha256Digest.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

#include <cmath>
#include <unordered_set>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

using BandOffsets = std::map<std::string, AntennaOffset>;

std::string TrimmedText(const QJsonValue& value)
{
    return value.toString().trimmed().toStdString();
}

std::optional<double> OptionalNumber(const QJsonValue& value)
{
    return value.isUndefined() ? std::nullopt : std::optional(RequireFiniteNumber(value));
}

std::optional<double> OptionalLength(const QJsonValue& value, const char* negativeMessage)
{
    const auto length = OptionalNumber(value);
    Require(length.value_or(0) >= 0, negativeMessage);
    return length;
}

std::optional<double> NullableLength(const QJsonValue& value, const char* negativeMessage)
{
    return value.isNull() ? std::nullopt : OptionalLength(value, negativeMessage);
}

QJsonValue LengthOrNull(const std::optional<double>& length, const char* invalidMessage)
{
    if (!length)
        return QJsonValue::Null;
    Require(std::isfinite(*length) && *length >= 0, invalidMessage);
    return *length;
}

template <class Offset>
Offset OffsetFromJson(const QJsonObject& object)
{
    Offset offset;
    offset.east = RequireFiniteNumber(object["east"]);
    offset.north = RequireFiniteNumber(object["north"]);
    offset.up = RequireFiniteNumber(object["up"]);
    return offset;
}

template <class Offset>
QJsonObject OffsetToJson(const Offset& offset)
{
    return {{"east", offset.east}, {"north", offset.north}, {"up", offset.up}};
}

AntennaFrequencyCorrection FrequencyFromJson(const QJsonObject& object)
{
    auto correction = OffsetFromJson<AntennaFrequencyCorrection>(object);
    correction.zenithStart = RequireFiniteNumber(object["zenithStart"]);
    correction.zenithStep = RequireFiniteNumber(object["zenithStep"]);
    Require(correction.zenithStart >= 0 && correction.zenithStart <= 90 &&
                correction.zenithStep > 0,
            "ANTEX 天顶距网格无效");
    Require(object["noazi"].isArray(), "ANTEX PCV 数组无效");
    const QJsonArray values = object["noazi"].toArray();
    for (const auto value : values)
        correction.noazi.push_back(RequireFiniteNumber(value));
    Require(!values.isEmpty() &&
                correction.zenithStart + double(values.size() - 1) * correction.zenithStep <=
                    90.0001,
            "ANTEX PCV 网格超出范围");
    return correction;
}

QJsonObject FrequencyToJson(const AntennaFrequencyCorrection& correction)
{
    QJsonArray values;
    for (const double value : correction.noazi)
        values.append(value);
    QJsonObject object = OffsetToJson(correction);
    object["zenithStart"] = correction.zenithStart;
    object["zenithStep"] = correction.zenithStep;
    object["noazi"] = values;
    return object;
}

BandOffsets ReadBandOffsets(const QJsonObject& antenna)
{
    const QJsonValue value = antenna["bottomFrequencyOffsets"];
    if (value.isUndefined())
        return {};
    Require(value.isObject(), "底部频段偏移格式错误");
    Require(value.toObject().keys() == QStringList{"L1", "L2"}, "底部频段偏移需完整提供 L1/L2");
    BandOffsets offsets;
    for (const char* band : {"L1", "L2"}) {
        const QJsonObject offset = value[band].toObject();
        Require(offset.size() == 3, "底部频段偏移字段错误");
        offsets[band] = OffsetFromJson<AntennaOffset>(offset);
    }
    return offsets;
}

void WriteBandOffsets(const BandOffsets& offsets, QJsonObject& antenna)
{
    QJsonObject bands;
    for (const auto& [band, offset] : offsets)
        bands[ToQString(band)] = OffsetToJson(offset);
    if (!bands.isEmpty())
        antenna["bottomFrequencyOffsets"] = bands;
}

AntennaModel ReadDistinctEntry(const QJsonObject& entry, std::unordered_set<std::string>& ids)
{
    AntennaModel model = AntennaLibraryEntryFromJson(entry);
    Require(ids.insert(model.id).second, "同一厂商下天线型号重复");
    return model;
}

std::vector<AntennaModel> ReadEntries(const QString& path)
{
    QFile file(path);
    if (!file.exists())
        return {};
    Require(file.open(QIODevice::ReadOnly), "无法读取 antennas.json");
    Require(file.size() < 8 << 20, "天线库文件过大");
    const auto document = QJsonDocument::fromJson(file.readAll());
    Require(document.isObject(), "antennas.json 格式错误，请检查 JSON");
    Require(document.object().size() == 1 && document["antennas"].isArray(),
            "天线库应包含 antennas 数组");

    std::vector<AntennaModel> models;
    std::unordered_set<std::string> ids;
    const QJsonArray entries = document["antennas"].toArray();
    for (const auto entry : entries) {
        Require(entry.isObject(), "天线条目必须为对象");
        models.push_back(ReadDistinctEntry(entry.toObject(), ids));
    }
    return models;
}

/// Offsets only hold for the geometry that they were measured with.
void TakeDefaultOffsets(std::vector<AntennaModel>& models,
                        const std::vector<AntennaModel>& defaults)
{
    for (const AntennaModel& twin : defaults) {
        for (AntennaModel& model : models) {
            if (model.bottomFrequencyOffsets.empty() && model.id == twin.id &&
                model.slantRadius == twin.slantRadius &&
                model.bottomToPhaseCenter == twin.bottomToPhaseCenter)
                model.bottomFrequencyOffsets = twin.bottomFrequencyOffsets;
        }
    }
}

} // namespace

double RequireFiniteNumber(const QJsonValue& value)
{
    Require(value.isDouble() && std::isfinite(value.toDouble()), "天线库数值格式错误");
    return value.toDouble();
}

AntennaModel AntennaFromJson(const QJsonObject& object)
{
    AntennaModel model;
    model.id = object["id"].toString().toStdString();
    model.name = TrimmedText(object["name"]);
    model.receiverAlias = TrimmedText(object["receiverAlias"]);
    model.source = object["source"].toString().toStdString();
    model.antex = object["antex"].toString().toStdString();
    Require(!model.id.empty() && !model.name.empty(), "天线型号与标识不能为空");
    model.manufacturer = TrimmedText(object["manufacturer"]);
    model.bottomToPhaseCenter =
        OptionalLength(object["bottomToPhaseCenter"], "底部至相位中心高不能为负数");
    model.bottomToArp = OptionalNumber(object["bottomToArp"]);
    model.slantToArp = OptionalNumber(object["slantToArp"]);
    model.slantRadius = OptionalLength(object["slantRadius"], "量测点半径不能为负数");

    static const QRegularExpression code(QRegularExpression::anchoredPattern("[GRECJIS][0-9]{2}"));
    Require(object["frequencies"].isObject(), "天线频率表格式错误");
    const QJsonObject frequencies = object["frequencies"].toObject();
    for (auto entry = frequencies.begin(); entry != frequencies.end(); ++entry) {
        Require(code.match(entry.key()).hasMatch(), "ANTEX 频率编号错误");
        model.frequencies[entry.key().toStdString()] = FrequencyFromJson(entry.value().toObject());
    }
    model.bottomFrequencyOffsets = ReadBandOffsets(object);
    return model;
}

QJsonObject AntennaToJson(const AntennaModel& model)
{
    QJsonObject frequencies;
    for (const auto& [code, correction] : model.frequencies)
        frequencies[ToQString(code)] = FrequencyToJson(correction);
    QJsonObject object{{"id", ToQString(model.id)},
                       {"name", ToQString(model.name)},
                       {"receiverAlias", ToQString(model.receiverAlias)},
                       {"source", ToQString(model.source)},
                       {"antex", ToQString(model.antex)},
                       {"frequencies", frequencies}};
    if (!model.manufacturer.empty())
        object["manufacturer"] = ToQString(model.manufacturer);
    for (const auto& [key, length] : {std::pair{"bottomToPhaseCenter", model.bottomToPhaseCenter},
                                      {"bottomToArp", model.bottomToArp},
                                      {"slantToArp", model.slantToArp},
                                      {"slantRadius", model.slantRadius}}) {
        if (length)
            object[key] = *length;
    }
    WriteBandOffsets(model.bottomFrequencyOffsets, object);
    return object;
}

AntennaModel AntennaLibraryEntryFromJson(const QJsonObject& entry)
{
    static const QStringList known = {"manufacturer", "model", "slantRadius", "bottomToPhaseCenter",
                                      "bottomFrequencyOffsets"};
    for (const QString& key : entry.keys())
        Require(known.contains(key), "天线条目包含未知字段，请检查拼写");
    Require(entry["manufacturer"].isString() && entry["model"].isString(),
            "厂商和天线型号必须为文本");

    AntennaModel model;
    model.manufacturer = TrimmedText(entry["manufacturer"]);
    model.name = TrimmedText(entry["model"]);
    Require(!model.manufacturer.empty() && !model.name.empty(), "厂商和天线型号不能为空");
    model.slantRadius = NullableLength(entry["slantRadius"], "斜高半径不能为负数");
    model.bottomToPhaseCenter =
        NullableLength(entry["bottomToPhaseCenter"], "底部至相位中心高不能为负数");
    model.id = ShortDigest(ToQString(model.manufacturer + '\n' + model.name).toCaseFolded(), 24)
                   .toStdString();
    model.bottomFrequencyOffsets = ReadBandOffsets(entry);
    return model;
}

QJsonObject AntennaLibraryEntryToJson(const AntennaModel& model)
{
    QJsonObject entry{
        {"manufacturer", ToQString(model.manufacturer)},
        {"model", ToQString(model.name)},
        {"slantRadius", LengthOrNull(model.slantRadius, "斜高半径必须为非负有限数值")},
        {"bottomToPhaseCenter", LengthOrNull(model.bottomToPhaseCenter, "H0 必须为非负有限数值")}};
    WriteBandOffsets(model.bottomFrequencyOffsets, entry);
    return entry;
}

std::string AntennaLibraryPath()
{
    return (JqShared::ProgramDirectory() + "/antennas.json").toStdString();
}

std::string AntennaLibraryVersion(const std::string& path)
{
    QFile file(ToQString(path));
    if (!file.exists())
        return "missing";
    Require(file.open(QIODevice::ReadOnly), "无法读取天线库版本");
    Sha256Digest hash;
    Require(hash.AddRest(file), "无法检查天线库修改");
    return hash.HexDigest();
}

std::vector<AntennaModel> ReadAntennaFile(const std::string& path)
{
    const QFileInfo file(ToQString(path));
    auto models = ReadEntries(file.filePath());
    if (file.exists() && file.fileName() == u"antennas.json")
        TakeDefaultOffsets(models, ReadEntries(file.dir().filePath("antennas.defaults.json")));
    return models;
}

void SaveAntennaFile(const std::string& path, const std::vector<AntennaModel>& models)
{
    QJsonArray entries;
    std::unordered_set<std::string> ids;
    for (const AntennaModel& model : models) {
        const QJsonObject entry = AntennaLibraryEntryToJson(model);
        ReadDistinctEntry(entry, ids); // what is saved must load again
        entries.append(entry);
    }
    Require(EnsureParentDirectory(ToQString(path)), "无法建立天线库目录");
    const SaveOutcome outcome =
        SaveFile(ToQString(path), QJsonDocument(QJsonObject{{"antennas", entries}}).toJson());
    Require(outcome != SaveOutcome::NotCreated,
            "无法写入 " + path + "，请管理员开放该文件夹的写入权限");
    Require(outcome == SaveOutcome::Saved, "保存天线库失败，旧文件保留");
}

} // namespace JqIO::Gnss

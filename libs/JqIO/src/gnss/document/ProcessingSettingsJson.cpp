#include "gnss/document/ProcessingSettingsJson.h"

#include "Errors.h"
#include "gnss/document/LenientJson.h"

namespace JqIO::Gnss {
namespace {

using JqDomain::Gnss::ProcessingSettings;

void SettingsMembers(auto member, auto& settings)
{
    member("endGps", settings.endGps);
    member("engine", settings.engine);
    member("interval", settings.interval);
    member("preciseFiles", settings.preciseFiles);
    member("receiverAntennaFile", settings.receiverAntennaFile);
    member("satelliteAntennaFile", settings.satelliteAntennaFile);
    member("startGps", settings.startGps);
    member("templateVersion", settings.templateVersion);
    member("traceLevel", settings.traceLevel);
}

void ReadOption(const std::string& key, const QJsonValue& value, ProcessingSettings& settings)
{
    const bool known =
        settings.options.contains(key) || key == "static-frequency" || key == "ppk-engine";
    Require(known && value.isString(), "不支持的基线处理参数");
    const std::string text = value.toString().toStdString();
    if (key == "static-frequency")
        Require(text == "auto" || text == "lc", "静态解算方式无效");
    if (key == "ppk-engine")
        Require(text == "native" || text == "dll", "PPK 引擎选项无效");
    settings.options[key] = text;
}

} // namespace

QJsonObject ProcessingSettingsToJson(const ProcessingSettings& settings)
{
    QJsonObject options;
    for (const auto& [key, text] : settings.options)
        options.insert(QString::fromStdString(key), QString::fromStdString(text));
    QJsonObject object;
    SettingsMembers(MemberWriter(object), settings);
    object.insert(u"automaticSatelliteScreening", settings.automaticSatelliteScreening);
    object.insert(u"options", options);
    return object;
}

ProcessingSettings ProcessingSettingsFromJson(const QJsonObject& object)
{
    static const ProcessingSettings defaults;
    ProcessingSettings settings = defaults;
    if (object.isEmpty())
        return settings;
    SettingsMembers(MemberReader(object), settings);
    Require(settings.engine == defaults.engine &&
                settings.templateVersion == defaults.templateVersion,
            "基线处理模板版本不支持");
    const QJsonObject options = object[u"options"].toObject();
    for (auto option = options.begin(); option != options.end(); ++option)
        ReadOption(option.key().toStdString(), option.value(), settings);
    return settings;
}

} // namespace JqIO::Gnss

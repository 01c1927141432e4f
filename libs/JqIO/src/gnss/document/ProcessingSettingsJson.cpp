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

void WriteSettings(const auto& member, const ProcessingSettings& settings)
{
    SettingsMembers(member, settings);
    member("automaticSatelliteScreening", settings.automaticSatelliteScreening);
    member.Object("options", [&](const auto& options) {
        for (const auto& [key, text] : settings.options)
            options(key.c_str(), text);
    });
}

void CheckOption(const std::string& key, const std::string& text)
{
    static const ProcessingSettings defaults;
    Require(defaults.options.contains(key) || key == "static-frequency" || key == "ppk-engine",
            "不支持的基线处理参数");
    if (key == "static-frequency")
        Require(text == "auto" || text == "lc", "静态解算方式无效");
    if (key == "ppk-engine")
        Require(text == "native" || text == "dll", "PPK 引擎选项无效");
}

} // namespace

QJsonObject ProcessingSettingsToJson(const ProcessingSettings& settings)
{
    return MemberWriter::Written(
        [&](const MemberWriter& member) { WriteSettings(member, settings); });
}

void WriteProcessingSettings(const JsonTextWriter& member, const ProcessingSettings& settings)
{
    WriteSettings(member, settings);
}

void CheckProcessingSettings(const ProcessingSettings& settings)
{
    static const ProcessingSettings defaults;
    Require(settings.engine == defaults.engine &&
                settings.templateVersion == defaults.templateVersion,
            "基线处理模板版本不支持");
    for (const auto& [key, text] : settings.options)
        CheckOption(key, text);
}

ProcessingSettings ProcessingSettingsFromJson(const QJsonObject& object)
{
    ProcessingSettings settings;
    if (object.isEmpty())
        return settings;
    SettingsMembers(MemberReader(object), settings);
    const QJsonObject options = object[u"options"].toObject();
    for (auto option = options.begin(); option != options.end(); ++option) {
        Require(option.value().isString(), "不支持的基线处理参数");
        settings.options[option.key().toStdString()] = option.value().toString().toStdString();
    }
    CheckProcessingSettings(settings);
    return settings;
}

} // namespace JqIO::Gnss

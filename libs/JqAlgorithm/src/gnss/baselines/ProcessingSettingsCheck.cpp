#include "gnss/baselines/ProcessingSettingsCheck.h"

#include "text/TextColumns.h"

#include <cmath>
#include <set>

namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::ProcessingSettings;

namespace {

const std::map<std::string_view, int> LargestEnumeratedValues = {
    {"pos1-frequency", 3},     {"pos1-soltype", 2},      {"pos1-navsys", 127},
    {"pos1-ionoopt", 4},       {"pos1-tropopt", 4},      {"pos1-sateph", 1},
    {"pos2-armode", 3},        {"pos2-gloarmode", 3},    {"pos2-bdsarmode", 1},
    {"pos2-arlockcnt", 10000}, {"pos2-arminfix", 10000},
};

const std::set<std::string_view> PositiveOptions = {
    "pos1-frequency", "pos1-navsys",     "stats-eratio1",   "stats-eratio2",
    "pos2-arthres",   "pos2-arthresmin", "pos2-arthresmax",
};

bool AreLimitsValid(const ProcessingSettings& s)
{
    const auto isTime = [](double gps) { return std::isfinite(gps) && gps >= 0; };
    return s.interval >= 0 && s.interval <= 3600 && s.traceLevel >= 0 && s.traceLevel <= 5 &&
           isTime(s.startGps) && isTime(s.endGps) && (s.endGps == 0 || s.startGps < s.endGps);
}

std::string NumericOptionFault(const std::string& key, const std::string& value)
{
    const auto number = OptionNumber(value);
    if (!number || *number < 0)
        return "解算参数必须为有限非负数：" + key;
    if (const auto largest = LargestEnumeratedValues.find(key);
        largest != LargestEnumeratedValues.end() &&
        (*number > largest->second || *number != std::floor(*number)))
        return "解算枚举参数无效：" + key;
    if (*number == 0 && PositiveOptions.contains(key))
        return "解算参数必须大于零：" + key;
    if (key == "pos1-elmask" && *number >= 90)
        return "截止高度角必须小于 90 度";
    return {};
}

std::string OptionFault(const std::string& key, const std::string& value,
                        const ProcessingSettings& defaults)
{
    if (key == "static-frequency")
        return value == "auto" || value == "lc" ? "" : "静态解算方式仅支持自动或 Lc";
    if (key == "ppk-engine")
        return value == "native" || value == "dll" ? "" : "PPK 引擎仅支持 native 或 dll";
    if (!defaults.options.contains(key))
        return "不支持的解算选项：" + key;
    return NumericOptionFault(key, value);
}

} // namespace

std::optional<double> OptionNumber(const std::string& value)
{
    return JqShared::FieldAs<double>(JqShared::Trimmed(value));
}

std::string ValidateProcessingSettings(const ProcessingSettings& settings)
{
    const ProcessingSettings defaults;
    if (settings.engine != defaults.engine || settings.templateVersion != defaults.templateVersion)
        return "解算模板版本不支持";
    if (!AreLimitsValid(settings))
        return "采样间隔、时段或日志级别无效";
    for (const auto& [key, value] : settings.options) {
        if (std::string fault = OptionFault(key, value, defaults); !fault.empty())
            return fault;
    }
    for (const auto& option : defaults.options) {
        if (!settings.options.contains(option.first))
            return "解算参数不完整";
    }
    return {};
}

} // namespace JqAlgorithm::Gnss

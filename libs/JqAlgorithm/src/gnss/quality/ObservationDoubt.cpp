#include "gnss/quality/ObservationDoubt.h"

#include "text/NumberText.h"

#include <cmath>
#include <ranges>
#include <set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

double SizeMm(const QualityCheckItem& item)
{
    return std::hypot(item.component1Mm, item.component2Mm, item.component3Mm);
}

/// Lengths alone are judged of repeated baselines, which an antenna height that is some centimetres
/// off hardly changes.
bool HasOtherHeight(const QualityCheckItem& item)
{
    if (item.kind != QualityCheckKind::RepeatedBaseline)
        return false;
    const double honestMm = 50 + 3e-3 * item.meanLengthM; // of short sessions
    return std::pow(SizeMm(item), 2) - std::pow(item.totalMm, 2) > std::pow(honestMm, 2);
}

std::set<std::string> StationsOf(const QualityCheckItem& item)
{
    std::set<std::string> stations;
    const auto names = std::string_view(item.name).substr(0, item.name.find("（"));
    for (const auto name : std::views::split(names, std::string_view("—")))
        stations.emplace(name.begin(), name.end());
    return stations;
}

} // namespace

std::string FindObservationDoubt(const QualityCheckSet& checks)
{
    std::set<std::string> common; // the stations through which all of them go
    const QualityCheckItem* worst = nullptr;
    int count = 0, exceeded = 0;
    for (const QualityCheckItem& item : checks.items) {
        if (!IsExceeded(StatusOf(item)) && !HasOtherHeight(item))
            continue;
        const auto stations = StationsOf(item);
        if (count++ == 0)
            common = stations;
        std::erase_if(common, [&](const auto& name) { return !stations.contains(name); });
        exceeded += IsExceeded(StatusOf(item));
        if (!worst || SizeMm(item) > SizeMm(*worst))
            worst = &item;
    }
    if (!worst)
        return {};
    return (common.size() == 1 ? *common.begin() + " 的重复基线或闭合环"
                               : "重复基线或闭合环 " + worst->name + " ") +
           (count > 1 ? "等" : "") + "相差达 " +
           JqShared::FormatFixedNumber(SizeMm(*worst) / 1000, 3) + " m，" +
           (exceeded > 0 ? std::to_string(exceeded) + " 项超限" : "长度却相符") +
           (worst->kind == QualityCheckKind::SynchronousLoop
                ? "：天线高和对中不影响同步环，多半是其中有基线没有解算好，请查看它们的残差"
                : "：多半是某个时段的天线高、对中或点名有误，或点位动过，请核对");
}

} // namespace JqAlgorithm::Gnss

#include "gnss/quality/AdjustmentInput.h"

#include "gnss/AdjustmentProgress.h"
#include "gnss/GpsTime.h"
#include "gnss/LocalFrame.h"
#include "gnss/quality/QualityStandards.h"

#include <initializer_list>
#include <unordered_set>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

bool IsPositive(double value)
{
    return std::isfinite(value) && value > 0;
}

bool IsNonNegative(double value)
{
    return std::isfinite(value) && value >= 0;
}

std::string StandardFault(const NetworkInput& input)
{
    const auto* standard = FindQualityStandard(input.qualityStandard);
    if (!standard)
        return "质量规范无效，请在工程设置中重新选择";
    if (!FindQualityGrade(*standard, input.qualityGrade))
        return "质量等级与所选规范不匹配，请重新选择";
    return {};
}

std::string SettingsFault(const NetworkInput& input)
{
    if (!IsPositive(input.residualLimit))
        return "标准化残差检视阈值必须为正数";
    if (!IsNonNegative(input.baselineCheckFixedError) ||
        !IsNonNegative(input.baselineCheckProportionalErrorPpm))
        return "基线检核固定误差和比例误差必须为有限非负数";
    if (!IsPositive(input.configuredNetworkReferenceFactor))
        return "设置网参考因子必须为正数";
    if (auto fault = ValidateEllipsoid(input.sourceEllipsoid); !fault.empty())
        return fault;
    return ValidateProjectionSettings(input.projection, false);
}

std::string ApproximatePositionFault(const NetworkInput& input)
{
    if (input.hasReference &&
        (input.referencePoint.empty() || !IsPlausibleGeocentric(input.referenceCoordinate)))
        return "请为近似基准点提供有效点号和米制地心 XYZ 坐标";
    if (!input.approximateStations.empty() && input.frame != "CGCS2000")
        return "厂家近似站点自动定位目前只支持 CGCS2000";
    for (const auto& station : input.approximateStations) {
        if (station.id.empty() || !IsPlausibleGeodetic(station.geodetic) ||
            !IsPlausibleGeocentric(ToGeocentric(station.geodetic, input.sourceEllipsoid)))
            return "厂家近似站点的经纬度或大地高无效：" + station.id;
    }
    return {};
}

std::string BaselineFault(const NetworkInput& input, const CancelCallback& cancel)
{
    std::unordered_set<std::string_view> ids(input.baselines.size());
    for (const Baseline* const each : input.baselines) {
        const Baseline& baseline = *each;
        StopIfCanceled(cancel);
        const auto& id = baseline.id;
        const auto& start = baseline.observationStart;
        const auto& end = baseline.observationEnd;
        if (id.empty() || baseline.from.empty() || baseline.to.empty() ||
            baseline.from == baseline.to)
            return "基线编号或起终点号无效：" + id;
        if (!ids.insert(id).second)
            return "基线编号重复：" + id;
        if (start.empty() != end.empty())
            return "基线观测起止时间必须同时提供：" + id;
        if (!start.empty() &&
            !(IsValidObservationTime(start) && IsValidObservationTime(end) && start < end))
            return "基线观测起止时间无效：" + id;
        if (!AllFinite(baseline.delta))
            return "基线向量包含非有限数值：" + id;
        if (!AllFinite(baseline.covariance))
            return "基线协方差包含非有限数值：" + id;
        if (!WhiteningMatrix(baseline.covariance))
            return "基线协方差必须正定：" + id;
    }
    return {};
}

std::string ControlFault(const NetworkInput& input)
{
    std::unordered_set<std::string_view> ids;
    for (const auto& control : input.controls) {
        const auto& id = control.id;
        if (id.empty() || !ids.insert(id).second)
            return "控制点号为空或重复：" + id;
        if (control.hasTarget
                ? !AllFinite(control.target) || (control.targetVertical && !control.hasTargetHeight)
                : control.targetHorizontal || control.targetVertical)
            return "目标坐标缺失或包含非有限数值：" + id;
        if (control.hasGeodeticInput && !IsPlausibleGeodetic(control.geodeticInput))
            return "控制点大地坐标输入无效：" + id;
        if (!IsPlausibleGeocentric(control.coordinate))
            return "控制点必须采用米制地心 XYZ：" + id;
        if (unsigned(control.use) > unsigned(ControlPointUse::Excluded))
            return "控制点使用方式无效：" + id;
        if (!IsNonNegative(control.horizontalSigma) || !IsNonNegative(control.verticalSigma))
            return "控制点精度必须为有限非负数，零表示未定权：" + id;
    }
    return {};
}

std::string FirstFault(const NetworkInput& input,
                       std::initializer_list<std::string (*)(const NetworkInput&)> checks)
{
    for (const auto check : checks) {
        if (auto fault = check(input); !fault.empty())
            return fault;
    }
    return {};
}

} // namespace

std::string ValidateAdjustmentInput(const NetworkInput& input, const CancelCallback& cancel)
{
    if (auto fault = FirstFault(input, {StandardFault, SettingsFault, ApproximatePositionFault});
        !fault.empty())
        return fault;
    if (auto fault = BaselineFault(input, cancel); !fault.empty())
        return fault;
    return ControlFault(input);
}

std::string ValidateObservationInput(const NetworkInput& input, const CancelCallback& cancel)
{
    auto fault = StandardFault(input);
    return fault.empty() ? BaselineFault(input, cancel) : fault;
}

bool IsValidObservationTime(std::string_view text)
{
    constexpr std::string_view pattern = "####-##-##T##:##:##.#########";
    constexpr std::size_t wholeSeconds = 19;
    if (text.size() < wholeSeconds || text.size() > pattern.size())
        return false;
    if (text.size() > wholeSeconds && (text.back() == '.' || text.back() == '0'))
        return false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (pattern[i] == '#' ? text[i] < '0' || text[i] > '9' : text[i] != pattern[i])
            return false;
    }
    const auto twoDigits = [&](int at) { return (text[at] - '0') * 10 + (text[at + 1] - '0'); };
    const int year = twoDigits(0) * 100 + twoDigits(2);
    return year >= 1980 && twoDigits(17) <= 59 &&
           JqDomain::Gnss::CalendarToSeconds(year, twoDigits(5), twoDigits(8), twoDigits(11),
                                             twoDigits(14));
}

} // namespace JqAlgorithm::Gnss

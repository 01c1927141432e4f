#include "gnss/screening/ControlResiduals.h"

#include "ErrorText.h"
#include "gnss/HoldingControls.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/quality/AdjustmentInput.h"
#include "gnss/screening/ControlScreening.h"
#include "gnss/screening/SimilarityModel.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

bool TakesPartInFit(const ControlPoint& control)
{
    return IsConstraint(control) && (control.horizontal || control.vertical);
}

std::vector<CommonPoint> CommonPoints(const NetworkInput& project,
                                      const AdjustmentResult& freeResult)
{
    const NameIndex adjusted(freeResult.points, &AdjustedPoint::name);
    std::vector<CommonPoint> points;
    for (const ControlPoint& control : project.controls) {
        const AdjustedPoint* point = adjusted.Find(control.id);
        if (!point || !TakesPartInFit(control))
            continue;
        Require(IsPlausibleGeocentric(control.coordinate) && IsPlausibleGeocentric(point->xyz),
                "七参共同点必须采用米制地心坐标：" + control.id);
        points.push_back({&control, point->xyz});
    }
    return points;
}

SevenParameterResult FitAndTransform(const NetworkInput& project,
                                     const AdjustmentResult& freeResult,
                                     const CancelCallback& cancel)
{
    StopIfCanceled(cancel);
    Require(freeResult.valid && !freeResult.canceled && freeResult.mode == AdjustmentMode::Free &&
                !freeResult.points.empty(),
            "请先计算当前工程的自由网成果");
    Require(freeResult.positioned, "自由网缺少地心坐标基准，无法拟合地心七参数");
    RequireNoError(ValidateAdjustmentInput(project));
    const std::vector<CommonPoint> points = CommonPoints(project, freeResult);
    const SimilarityModel model(points, project.sourceEllipsoid);
    Require(points.size() >= 3 && model.rows.size() >= 7,
            "七参成果至少需要 3 个分布合理的同名控制点及 7 个有效分量");
    Require(model.HasExtent(), "共同点分布范围不足，七参数不可解");
    const auto fit = FitLeastSquares(model.design, model.observed);
    Require(fit, "共同点近共线或参与分量不足，七参数秩亏；请调整控制点分布及参与开关");
    Require(fit->unknowns.allFinite(), "七参数拟合出现无效数值");

    SevenParameterResult result;
    result.sevenParameters = model.ParametersOf(fit->unknowns);
    result.componentCount = int(model.rows.size());
    result.redundancy = result.componentCount - 7;
    result.rmsResidual =
        (model.design * fit->unknowns - model.observed).norm() / std::sqrt(result.componentCount);
    for (const CommonPoint& point : points)
        result.commonPoints.push_back(point.control->id);
    for (const AdjustedPoint& source : freeResult.points) {
        StopIfCanceled(cancel);
        AdjustedPoint& point = result.transformedPoints.emplace_back();
        point.name = source.name;
        point.xyz = ApplySevenParameters(result.sevenParameters, source.xyz);
        Require(IsPlausibleGeocentric(point.xyz), "七参转换后坐标无效：" + point.name);
        point.geodetic = ToGeodetic(point.xyz, project.sourceEllipsoid);
    }
    StopIfCanceled(cancel);
    result.message = "自由网七参成果计算完成";
    result.valid = true;
    return result;
}

/// However the user has weighted the controls, the screening judges them all alike.
std::vector<ControlPoint> WithAllScreened(std::vector<ControlPoint> controls)
{
    for (ControlPoint& control : controls) {
        control.automaticWeight = TakesPartInFit(control);
        control.use =
            control.automaticWeight ? ControlPointUse::Weighted : ControlPointUse::Excluded;
    }
    return controls;
}

/// A result with entries for the common points only, and without residuals.
ControlScreeningResult ScreenOrFit(const NetworkInput& network, const AdjustmentResult& freeResult,
                                   const ScreeningInput& input, const CancelCallback& cancel)
{
    Require(input.ids.size() >= 3, "三维残差至少需要 3 个分布合理的有效共同点");
    ControlScreeningResult result;
    for (const std::string& id : input.ids)
        result.entries.push_back(UnweightedEntry(id, true));
    if (input.ids.size() == 3) {
        result.sevenParameters = FitAndTransform(network, freeResult, cancel).sevenParameters;
        result.unavailableReason = "三个共同点仅计算拟合残差；自动估权至少需要 4 点及足够冗余";
        return result;
    }
    Require(HasKnownScale(input), "自由网缺少冗余，无法可靠估计筛查精度");
    const ScreeningFit fit = ScreenSevenParameters(network, freeResult, input, result.entries,
                                                   {cancel, {}}, &result.unavailableReason);
    result.sigmaHorizontal = fit.sigmaHorizontal;
    result.sigmaVertical = fit.sigmaVertical;
    result.iterations = fit.iterations;
    result.sevenParameters = fit.sevenParameters;
    result.automaticWeightingAvailable = result.unavailableReason.empty();
    return result;
}

std::vector<ControlScreeningEntry> EntriesWithResiduals(const Project& project,
                                                        const AdjustmentResult& freeResult,
                                                        const ControlScreeningResult& screened)
{
    const NameIndex adjusted(freeResult.points, &AdjustedPoint::name);
    const NameIndex screenedEntries(screened.entries, &ControlScreeningEntry::name);
    std::vector<ControlScreeningEntry> entries;
    for (const ControlPoint& control : project.controls) {
        const AdjustedPoint* point = adjusted.Find(control.id);
        if (!point || !control.HasKnownPosition())
            continue;
        const ControlScreeningEntry* known = screenedEntries.Find(control.id);
        auto& entry = entries.emplace_back(known ? *known : UnweightedEntry(control.id, false));
        const Triple residual =
            LocalDifference(ApplySevenParameters(screened.sevenParameters, point->xyz),
                            control.coordinate, project.sourceEllipsoid);
        entry.residualEast = residual[0];
        entry.residualNorth = residual[1];
        entry.residualUp = residual[2];
    }
    return entries;
}

template <class Result>
Result FailedFor(const Project& project, const CancelCallback& cancel, const char* canceledText)
{
    Result result;
    MarkFailed(result, cancel, canceledText);
    const auto released = DescribeReleasedControls(project, AdjustmentMode::Rigid);
    if (!result.canceled && !released.empty())
        result.message += "。" + released;
    return result;
}

} // namespace

SevenParameterResult ComputeFreeNetworkSevenParameters(const Project& project,
                                                       const AdjustmentResult& freeResult,
                                                       const CancelCallback& cancel)
{
    const std::vector<ControlPoint> controls = HoldingControls(project);
    try {
        NetworkInput input = project;
        input.controls = controls;
        return FitAndTransform(input, freeResult, cancel);
    } catch (...) {
        return FailedFor<SevenParameterResult>(project, cancel, "已取消七参成果计算");
    }
}

ControlScreeningResult ComputeControlResiduals(const Project& project, const CancelCallback& cancel,
                                               const SharedQuality& previousQuality)
{
    const std::vector<ControlPoint> holding = HoldingControls(project);
    try {
        const std::vector<ControlPoint> controls = WithAllScreened(holding);
        NetworkInput screened = project;
        screened.controls = controls;
        ScreeningInput input;
        const AdjustmentResult freeResult = RunNetworkAdjustment(
            screened, AdjustmentMode::Free, {cancel, {}}, &input, previousQuality);
        Require(freeResult.valid, freeResult.message);
        ControlScreeningResult result = ScreenOrFit(screened, freeResult, input, cancel);
        result.entries = EntriesWithResiduals(project, freeResult, result);
        StopIfCanceled(cancel);
        result.message = result.automaticWeightingAvailable
                             ? "控制点残差已更新"
                             : "控制点拟合残差已更新；自动估权不可用：" + result.unavailableReason;
        result.valid = true;
        return result;
    } catch (...) {
        return FailedFor<ControlScreeningResult>(project, cancel, "已取消筛查");
    }
}

} // namespace JqAlgorithm::Gnss

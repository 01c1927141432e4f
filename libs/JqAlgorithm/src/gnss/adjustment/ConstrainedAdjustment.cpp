#include "gnss/adjustment/ConstrainedAdjustment.h"

#include "ErrorText.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/adjustment/ResidualTests.h"
#include "gnss/screening/ControlScreening.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr int MaxTargetIterations = 12;
constexpr double TargetTolerance = 1e-6;

/// The free network on which a constrained run builds.
struct FreeRun {
    std::shared_ptr<const AdjustmentResult> result;
    bool weightsControls = false;
    ScreeningInput screening;
};

FreeRun AdjustFreeNetwork(const Project& project, AdjustmentMode mode,
                          const AdjustmentCallbacks& callbacks, const SharedQuality& quality)
{
    FreeRun run;
    run.weightsControls =
        mode == AdjustmentMode::Weighted &&
        std::any_of(project.controls.begin(), project.controls.end(), IsAutomaticallyWeighted);
    const auto progress = [&](int percent, const std::string& text) {
        ReportAdjustmentProgress(callbacks, percent / 5, "自由网：" + text);
    };
    const auto adjust = [&](const Project& input) {
        return RunNetworkAdjustment(input, AdjustmentMode::Free, {callbacks.cancel, progress},
                                    run.weightsControls ? &run.screening : nullptr, quality);
    };
    AdjustmentResult result =
        mode == AdjustmentMode::TwoDimensional && project.approximateStations.empty()
            ? adjust(PositionedByTargets(project))
            : adjust(project);
    Require(result.valid, result.message);
    AttachPlaneCoordinates(project, result);
    run.result = std::make_shared<const AdjustmentResult>(std::move(result));
    return run;
}

/// Both results hold the same baselines in the same order.
void CompareWithFreeNetwork(const Project& project, const FreeRun& run,
                            const AdjustmentCallbacks& callbacks, AdjustmentResult& result)
{
    for (std::size_t k = 0; k < result.baselines.size(); ++k) {
        result.baselines[k].hasFreeResidual = true;
        result.baselines[k].freeResidual = run.result->baselines.at(k).residual;
    }
    CheckBaselineComponents(project, result);
    AttachQualityChecks(project, run.result->rawQuality, callbacks, result);
    result.freeResult = run.result;
}

void LineariseAt(const AdjustmentResult& result, Project& project)
{
    project.approximateStations.clear();
    if (!result.positioned)
        return;
    for (const AdjustedPoint& point : result.points)
        project.approximateStations.push_back({point.name, point.geodetic, "二维约束线性化初值"});
}

/// Fills the plane coordinates and target residuals; returns the largest in a held component.
double CompareWithTargets(const Project& project, AdjustmentResult& result)
{
    const auto transform = MakeTargetPlaneTransform(project.projection);
    const NameIndex controls(project.controls, &ControlPoint::id);
    const bool hasHeight = HasTargetConversion(project.projection) && HasUsableHeights(result);
    double largest = 0;
    for (AdjustedPoint& point : result.points) {
        point.plane = ToTriple(transform(ToPoint(point.xyz)));
        point.hasPlane = true;
        point.hasHeight = hasHeight;
        const ControlPoint* control = controls.Find(point.name);
        if (!control || !control->hasTarget)
            continue;
        const auto [dx, dy, dH] = point.plane - control->target;
        const bool vertical = control->targetVertical && hasHeight;
        result.targetResiduals.push_back(
            {point.name, dx, dy, hasHeight ? dH : 0, control->targetHorizontal, vertical});
        largest = std::max({largest, control->targetHorizontal ? std::hypot(dx, dy) : 0,
                            vertical ? std::abs(dH) : 0});
    }
    return largest;
}

std::string TargetDatumText(const JqDomain::GaussProjectionSettings& settings)
{
    std::string text = "目标投影坐标平面固定约束";
    if (settings.modelCode == JqDomain::ConversionModel::Combined ||
        settings.modelCode == JqDomain::ConversionModel::FourParameter)
        text += "；应用四参数";
    if (settings.hasHeightAnomaly)
        text += "；正常高采用工程常量 h-H";
    else if (HasHeightFitting(settings))
        text += "；应用高程拟合";
    return text;
}

AdjustmentResult AdjustToTargets(const Project& project, const FreeRun& run,
                                 const AdjustmentCallbacks& callbacks)
{
    RequireNoError(ValidateProjectionSettings(project.projection, true));
    const AdjustmentCallbacks silent{callbacks.cancel, {}};
    Project linearised = project;
    LineariseAt(*run.result, linearised);
    for (int iteration = 0; iteration < MaxTargetIterations; ++iteration) {
        ReportAdjustmentProgress(callbacks, 20 + 5 * iteration,
                                 "二维目标坐标约束迭代 " + std::to_string(iteration + 1));
        auto result = RunUncheckedAdjustment(linearised, AdjustmentMode::TwoDimensional, silent);
        if (!result.valid)
            return result;
        if (CompareWithTargets(project, result) >= TargetTolerance) {
            LineariseAt(result, linearised);
            continue;
        }
        CompareWithFreeNetwork(linearised, run, silent, result);
        result.coordinateSystem = project.projection;
        result.datumText = TargetDatumText(project.projection);
        if (!HasUsableHeights(result))
            result.notes.emplace_back(UnusableHeightsNote);
        ReportAdjustmentProgress(callbacks, 100, "二维约束计算完成");
        return result;
    }
    ThrowRuntimeError("二维目标约束未收敛，请检查控制点与投影参数");
}

std::vector<ControlScreeningEntry> WeightedControls(const Project& project,
                                                    const AdjustmentResult& freeResult)
{
    const NameIndex points(freeResult.points, &AdjustedPoint::name);
    std::vector<ControlScreeningEntry> entries;
    for (const auto& control : project.controls) {
        if (control.use != ControlPointUse::Weighted || !points.Find(control.id))
            continue;
        ControlScreeningEntry& entry = entries.emplace_back();
        entry.name = control.id;
        entry.automaticWeight = control.automaticWeight;
        entry.sigmaHorizontal = control.horizontalSigma;
        entry.sigmaVertical = control.verticalSigma;
        entry.precisionSource = control.precisionSource;
        if (entry.precisionSource.empty())
            entry.precisionSource =
                control.automaticWeight ? "自由网拟合与方差分量估计" : "人工设置";
    }
    return entries;
}

/// Controls are judged against the free network, so it must be beyond doubt itself.
void RequireSoundFreeNetwork(const AdjustmentResult& freeResult)
{
    Require(HasEstimableScale(freeResult),
            "自由网缺少可估计的验后尺度，不能自动定权；请补充冗余观测或手工设置控制点精度");
    // In a free network only repeats, loops and corrections can be exceeded without reservation.
    for (const QualityCheckItem& item : freeResult.qualityChecks.items) {
        if (StatusOf(item) == QualityStatus::Exceeded)
            ThrowRuntimeError("自由网基线或闭合检核超限，先核查观测再自动估权：" + item.name);
    }
}

/// Puts baselines and controls on one scale: that of their estimated errors.
Project Reweighted(Project project, double varianceFactor,
                   const std::vector<ControlScreeningEntry>& entries)
{
    for (Baseline& baseline : project.baselines) {
        for (double& value : baseline.covariance)
            value *= varianceFactor;
    }
    const NameIndex byName(entries, &ControlScreeningEntry::name);
    for (ControlPoint& control : project.controls) {
        const ControlScreeningEntry* entry = byName.Find(control.id);
        if (entry && entry->automaticWeight) {
            control.horizontalSigma = entry->sigmaHorizontal;
            control.verticalSigma = entry->sigmaVertical;
        }
    }
    return project;
}

void DescribeAutomaticWeights(const ScreeningFit& fit, double varianceFactor,
                              AdjustmentResult& result)
{
    result.autoWeighted = true;
    result.autoWeightSigmaH = fit.sigmaHorizontal;
    result.autoWeightSigmaV = fit.sigmaVertical;
    result.autoWeightIterations = fit.iterations;
    result.sevenParameters = fit.sevenParameters;
    result.varianceFactor = varianceFactor;
    result.notes.emplace_back(
        "自动估权评估控制点与本次基线网的相容性，共同系统偏差不能由网内残差确定；控制精度及抗差权为本次估计结果");
    for (const ControlScreeningEntry& entry : result.controlWeights) {
        if (entry.flagged)
            result.notes.push_back("控制点抗差降权，仍需核查：" + entry.name);
    }
}

AdjustmentResult AdjustToControls(const Project& project, AdjustmentMode mode, const FreeRun& run,
                                  const AdjustmentCallbacks& callbacks)
{
    const AdjustmentResult& freeResult = *run.result;
    const double varianceFactor = freeResult.sigma0 * freeResult.sigma0;
    std::vector<ControlScreeningEntry> entries;
    if (mode == AdjustmentMode::Weighted)
        entries = WeightedControls(project, freeResult);
    ScreeningFit fit;
    if (run.weightsControls) {
        RequireSoundFreeNetwork(freeResult);
        fit = ScreenSevenParameters(project, freeResult, run.screening, entries, callbacks);
    }

    const auto progress = [&](int percent, const std::string& text) {
        ReportAdjustmentProgress(callbacks, 75 + percent / 4, text);
    };
    const AdjustmentCallbacks lastQuarter{callbacks.cancel, progress};
    AdjustmentResult result =
        run.weightsControls ? RunUncheckedAdjustment(Reweighted(project, varianceFactor, entries),
                                                     mode, lastQuarter)
                            : RunUncheckedAdjustment(project, mode, lastQuarter);
    if (!result.valid)
        return result;
    result.controlWeights = std::move(entries);
    if (run.weightsControls)
        DescribeAutomaticWeights(fit, varianceFactor, result);
    CompareWithFreeNetwork(project, run, lastQuarter, result);
    AttachPlaneCoordinates(project, result);
    ReportAdjustmentProgress(callbacks, 100, "平差计算完成");
    return result;
}

} // namespace

Project PositionedByTargets(Project project)
{
    for (const auto& control : project.controls) {
        if (control.hasTarget)
            project.approximateStations.push_back(
                {control.id, ToGeodetic(control.coordinate, project.sourceEllipsoid),
                 "控制点近似定位"});
    }
    return project;
}

AdjustmentResult RunConstrainedAdjustment(const Project& project, AdjustmentMode mode,
                                          const AdjustmentCallbacks& callbacks,
                                          SharedQuality& quality)
{
    try {
        if (mode == AdjustmentMode::Free) {
            auto result = RunNetworkAdjustment(project, mode, callbacks, nullptr, quality);
            if (result.valid)
                AttachPlaneCoordinates(project, result);
            return result;
        }
        const FreeRun run = AdjustFreeNetwork(project, mode, callbacks, quality);
        quality = run.result->rawQuality;
        return mode == AdjustmentMode::TwoDimensional
                   ? AdjustToTargets(project, run, callbacks)
                   : AdjustToControls(project, mode, run, callbacks);
    } catch (...) {
        AdjustmentResult result;
        result.mode = mode;
        MarkFailed(result, callbacks.cancel, "已取消平差");
        return result;
    }
}

AdjustmentResult RunConstrainedAdjustment(const Project& project, AdjustmentMode mode,
                                          const AdjustmentCallbacks& callbacks)
{
    SharedQuality quality;
    return RunConstrainedAdjustment(project, mode, callbacks, quality);
}

} // namespace JqAlgorithm::Gnss

#include "gnss/screening/ConstrainedAdjustment.h"

#include "ErrorText.h"
#include "coordinates/ParameterFitting.h"
#include "coordinates/TargetPlaneTransform.h"
#include "gnss/AgreedOffset.h"
#include "gnss/FitHold.h"
#include "gnss/HoldingControls.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/adjustment/PlaneCoordinates.h"
#include "gnss/adjustment/ResidualTests.h"
#include "gnss/screening/ControlScreening.h"
#include "text/NameList.h"
#include "text/NumberText.h"

#include <algorithm>
#include <complex>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr int MaxTargetIterations = 12;
constexpr double TargetTolerance = 1e-6;
constexpr double LargestOffset = 1000; // approximate positions are good to some hundred metres

/// The free network on which a constrained run builds.
struct FreeRun {
    std::shared_ptr<const AdjustmentResult> result;
    bool weightsControls = false;
    ScreeningInput screening;
};

/// Lists of known points hold many that nobody occupied; those need no weight.
bool HasAutomaticWeights(const NetworkInput& input)
{
    const ObservedNetwork network(input.baselines);
    return std::ranges::any_of(input.controls, [&](const ControlPoint& control) {
        return IsAutomaticallyWeighted(control) && network.Find(control.id) >= 0;
    });
}

/// What a network that was moved by `offset` lacks in height.
Triple RiseTo(const std::vector<const ControlPoint*>& known, const NameIndex<AdjustedPoint>& points,
              const Triple& offset, const JqDomain::EllipsoidParameters& ellipsoid)
{
    std::vector<Triple> rises;
    for (const ControlPoint* control : known) {
        const Triple now = ToGeodetic(points.At(control->id).xyz + offset, ellipsoid);
        rises.push_back({ToGeodetic(control->coordinate, ellipsoid)[2] - now[2]});
    }
    const Triple& place = known.front()->coordinate;
    return AgreedOffset(rises)[0] * Transposed(LocalFrameAxes(place, true, ellipsoid))[2];
}

/// The free network lies on its known positions, or else where its control points lay before. Where
/// heights are ticked apart from places, it is as high as they are.
void PlaceNetwork(const NetworkInput& input, AdjustmentResult& result)
{
    const NameIndex points(result.points, &AdjustedPoint::name);
    std::vector<Triple> known, last;
    std::vector<const ControlPoint*> high;
    bool areTickedApart = false;
    for (const ControlPoint& control : input.controls) {
        const AdjustedPoint* point = points.Find(control.id);
        if (!point)
            continue;
        const Triple offset = control.coordinate - point->xyz;
        if (!control.HasKnownPosition()) {
            last.push_back(offset);
        } else if (IsConstraint(control)) {
            if (control.horizontal)
                known.push_back(offset);
            if (control.vertical)
                high.push_back(&control);
            areTickedApart |= control.horizontal != control.vertical;
        }
    }
    if (known.empty() && last.empty())
        return;
    Triple offset = AgreedOffset(known.empty() ? last : known);
    if (areTickedApart && !known.empty() && !high.empty())
        offset = offset + RiseTo(high, points, offset, input.sourceEllipsoid);
    for (AdjustedPoint& point : result.points) {
        point.xyz = point.xyz + offset;
        point.geodetic = ToGeodetic(point.xyz, input.sourceEllipsoid);
    }
    const NameIndex controls(input.controls, &ControlPoint::id);
    for (ControlResidual& residual : result.controlResiduals) {
        const auto [east, north, up] = LocalDifference(
            points.At(residual.id).xyz, controls.At(residual.id).coordinate, input.sourceEllipsoid);
        residual = {residual.id, residual.use, east, north, up};
    }
}

AdjustmentResult AdjustFreeNetwork(const NetworkInput& input, const AdjustmentCallbacks& callbacks,
                                   ScreeningInput* screening, const SharedQuality& quality)
{
    AdjustmentResult result =
        RunNetworkAdjustment(input, AdjustmentMode::Free, callbacks, screening, quality);
    if (result.valid && result.positioned)
        PlaceNetwork(input, result);
    if (result.valid)
        AttachPlaneCoordinates(input, result, callbacks.cancel);
    return result;
}

FreeRun BeginWithFreeNetwork(const NetworkInput& input, AdjustmentMode mode,
                             const AdjustmentCallbacks& callbacks, const SharedQuality& quality)
{
    FreeRun run;
    run.weightsControls = mode == AdjustmentMode::Weighted && HasAutomaticWeights(input);
    const auto progress = [&](int percent, const std::string& text) {
        ReportAdjustmentProgress(callbacks, percent / 5, "自由网：" + text);
    };
    AdjustmentResult result =
        AdjustFreeNetwork(input, {callbacks.cancel, progress},
                          run.weightsControls ? &run.screening : nullptr, quality);
    Require(result.valid, result.message);
    run.result = std::make_shared<const AdjustmentResult>(std::move(result));
    return run;
}

/// Both results hold the same baselines in the same order.
void CompareWithFreeNetwork(const NetworkInput& input, const FreeRun& run,
                            const AdjustmentCallbacks& callbacks, AdjustmentResult& result)
{
    for (std::size_t k = 0; k < result.baselines.size(); ++k) {
        StopIfCanceled(callbacks.cancel);
        result.baselines[k].hasFreeResidual = true;
        result.baselines[k].freeResidual = run.result->baselines.at(k).residual;
    }
    CheckBaselineComponents(input, result, callbacks.cancel);
    AttachQualityChecks(input, run.result->rawQuality, callbacks, result);
    result.baselineGeometry = run.result->baselineGeometry;
    result.freeResult = run.result;
}

std::vector<ApproximateStation> StationsAt(const AdjustmentResult& result)
{
    std::vector<ApproximateStation> stations;
    if (result.positioned) {
        for (const AdjustedPoint& point : result.points)
            stations.push_back({point.name, point.geodetic, "二维约束线性化初值"});
    }
    return stations;
}

/// From the free network to where the stations were observed; nothing unless most of them agree,
/// because a receiver may have written the position of another site.
std::optional<Triple> OffsetOfStations(const NetworkInput& input,
                                       const AdjustmentResult& freeResult)
{
    const NameIndex points(freeResult.points, &AdjustedPoint::name);
    std::vector<Triple> offsets;
    for (const ApproximateStation& station : input.approximateStations) {
        if (const AdjustedPoint* point = points.Find(station.id))
            offsets.push_back(ToGeocentric(station.geodetic, input.sourceEllipsoid) - point->xyz);
    }
    return CommonOffset(offsets, LargestOffset);
}

/// A control that is further off has another point's name or a mistyped coordinate. Few controls
/// leave no other trace of that: a single one carries the whole network along.
void RequireControlsAtStations(const NetworkInput& input, const AdjustmentResult& freeResult)
{
    const auto offset = OffsetOfStations(input, freeResult);
    const NameIndex points(freeResult.points, &AdjustedPoint::name);
    for (const ControlPoint& control : input.controls) {
        const AdjustedPoint* point = points.Find(control.id);
        if (!offset || !point || !IsConstraint(control))
            continue;
        const double distance = Length(control.coordinate - point->xyz - *offset);
        if (!(distance <= LargestOffset))
            ThrowRuntimeError("控制点与观测的近似位置不符：" + control.id + " 相差 " +
                              JqShared::FormatFixedNumber(distance / 1000, 1) +
                              " km；请核对控制点的点名和坐标，以及站点的近似坐标");
    }
}

/// One of the two has the values of the other.
std::string DescribeSameTarget(const NetworkInput& input, const ControlPoint& control)
{
    for (const ControlPoint& other : input.controls) {
        if (&other != &control && other.FitsPlane() &&
            std::equal(&control.target[0], &control.target[2], &other.target[0]))
            return "；" + control.id + "、" + other.id + " 的 X、Y 相同";
    }
    return {};
}

/// A target beside the place that the free network gives its point on the plane.
struct TargetOffset {
    const ControlPoint* control;
    std::complex<double> place;
    double distance;
    FitHold hold{};

    /// Of the target, if it alone is wrong.
    double Error() const { return distance / std::sqrt(std::max(NoEffect, hold.Redundancy())); }
};

std::vector<TargetOffset> OffsetsOfTargets(const NetworkInput& input,
                                           const AdjustmentResult& freeResult)
{
    const auto transform = MakeTargetPlaneTransform(input.projection);
    const NameIndex points(freeResult.points, &AdjustedPoint::name);
    std::vector<TargetOffset> offsets;
    for (const ControlPoint& control : input.controls) {
        const AdjustedPoint* point = points.Find(control.id);
        if (!point || !control.hasTarget || !control.targetHorizontal)
            continue;
        const Triple place = ToTriple(transform(ToPoint(point->xyz)));
        const auto [dx, dy, dH] = place - control.target;
        offsets.push_back({&control, {place[0], place[1]}, std::hypot(dx, dy)});
    }
    return offsets;
}

/// Leaves the one that is furthest off. Parameters that were fitted to it have carried the others
/// along, and may not tell which it is.
void KeepWrongTargets(std::vector<TargetOffset>& offsets, bool areFitted)
{
    FitValues places;
    for (const TargetOffset& offset : offsets)
        places.push_back(offset.place);
    for (std::size_t i = 0; const double leverage : FitLeverages(places, places, ShiftTurnAndScale))
        offsets[i++].hold = {leverage, areFitted};
    const double distinct = areFitted ? DistinctError : 1;
    const double least = distinct * std::ranges::max(offsets, {}, &TargetOffset::Error).Error();
    std::erase_if(offsets, [=](const TargetOffset& offset) { return !(offset.Error() >= least); });
}

/// A target that is further off lies on another plane: the network would be carried there, and bent
/// to fit. A central meridian that is one minute off moves it by 1.6 km.
void RequireTargetsOnPlane(const NetworkInput& input, const AdjustmentResult& freeResult)
{
    if (!freeResult.positioned)
        return;
    auto offsets = OffsetsOfTargets(input, freeResult);
    const auto isNear = [](const TargetOffset& offset) { return offset.distance <= LargestOffset; };
    if (std::ranges::all_of(offsets, isNear))
        return;
    KeepWrongTargets(offsets, HasFourParameters(input.projection));
    std::vector<std::string> names;
    std::string same;
    double furthest = 0;
    for (const TargetOffset& wrong : offsets) {
        names.push_back(wrong.control->id);
        furthest = std::max(furthest, wrong.distance);
        if (same.empty())
            same = DescribeSameTarget(input, *wrong.control);
    }
    ThrowRuntimeError("二维目标坐标与工程投影平面不符：" + JqShared::ListNames(names, "点") +
                      " 偏离其近似位置 " + JqShared::FormatFixedNumber(furthest / 1000, 1) + " km" +
                      same +
                      "；请核对目标坐标、近似经纬度、中央子午线、加常数和四参数。"
                      "目标坐标在地方坐标系里时，请先在“坐标系统”的“参数计算”页求出并应用参数");
}

/// Fills the plane coordinates and target residuals; returns the largest in a held component.
double CompareWithTargets(const NetworkInput& input, AdjustmentResult& result)
{
    const auto transform = MakeTargetPlaneTransform(input.projection);
    const NameIndex controls(input.controls, &ControlPoint::id);
    const bool hasHeight = HasTargetConversion(input.projection) && result.heightConstrained;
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
        result.targetResiduals.push_back({point.name, dx, dy,
                                          hasHeight && control->hasTargetHeight ? dH : 0,
                                          control->targetHorizontal, vertical});
        largest = std::max({largest, control->targetHorizontal ? std::hypot(dx, dy) : 0,
                            vertical ? std::abs(dH) : 0});
    }
    return largest;
}

std::string TargetDatumText(const JqDomain::GaussProjectionSettings& settings)
{
    std::string text = "目标投影坐标平面固定约束";
    if (HasFourParameters(settings))
        text += "；应用四参数";
    if (settings.hasHeightAnomaly)
        text += "；正常高采用工程常量 h-H";
    else if (HasHeightFitting(settings))
        text += "；应用高程拟合";
    return text;
}

/// There are control points, and nobody gave the position of any that could hold the network.
bool LiesAsFree(const NetworkInput& input, const AdjustmentResult& freeResult)
{
    const NameIndex points(freeResult.points, &AdjustedPoint::name);
    const auto isThere = [&](bool known) {
        return std::ranges::any_of(input.controls, [&](const ControlPoint& control) {
            return (known ? IsConstraint(control) : !control.HasKnownPosition()) &&
                   points.Find(control.id);
        });
    };
    return isThere(false) && !isThere(true);
}

AdjustmentResult AdjustToTargets(const NetworkInput& input, const FreeRun& run,
                                 const AdjustmentCallbacks& callbacks)
{
    RequireNoError(ValidateProjectionSettings(input.projection, true));
    RequireTargetsOnPlane(input, *run.result);
    const AdjustmentCallbacks silent{callbacks.cancel, {}};
    NetworkInput linearised = input;
    std::vector<ApproximateStation> stations = StationsAt(*run.result);
    for (int iteration = 0; iteration < MaxTargetIterations; ++iteration) {
        ReportAdjustmentProgress(callbacks, 20 + 5 * iteration,
                                 "二维目标坐标约束迭代 " + std::to_string(iteration + 1));
        linearised.approximateStations = stations;
        auto result = RunUncheckedAdjustment(linearised, AdjustmentMode::TwoDimensional, silent);
        if (!result.valid)
            return result;
        if (CompareWithTargets(input, result) >= TargetTolerance) {
            stations = StationsAt(result);
            continue;
        }
        CompareWithFreeNetwork(input, run, silent, result);
        result.coordinateSystem = input.projection;
        result.datumText = TargetDatumText(input.projection);
        if (HasFourParameters(input.projection) && LiesAsFree(input, *run.result))
            result.notes.emplace_back(
                "控制点都没有已知的经纬度和大地高：成果的经纬度和大地高由转换参数"
                "反算，参数由自由网求得时只是近似值");
        ReportAdjustmentProgress(callbacks, 100, "二维约束计算完成");
        return result;
    }
    ThrowRuntimeError("二维目标约束未收敛，请检查控制点与投影参数");
}

std::vector<ControlScreeningEntry> WeightedControls(const NetworkInput& input,
                                                    const AdjustmentResult& freeResult)
{
    const NameIndex points(freeResult.points, &AdjustedPoint::name);
    std::vector<ControlScreeningEntry> entries;
    for (const auto& control : input.controls) {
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
void RequireSoundFreeNetwork(const FreeRun& run)
{
    Require(
        HasKnownScale(run.screening),
        "自由网缺少可估计的验后尺度，不能自动定权；请补充冗余观测或手工定权（控制点属性里的“定权方式”）");
    // In a free network only repeats, loops and corrections can be exceeded without reservation.
    for (const QualityCheckItem& item : run.result->qualityChecks.items) {
        if (StatusOf(item) == QualityStatus::Exceeded)
            ThrowRuntimeError("自由网基线或闭合检核超限，先核查观测再自动估权：" + item.name);
    }
}

std::vector<ControlPoint> Reweighted(std::span<const ControlPoint> controls,
                                     const std::vector<ControlScreeningEntry>& entries)
{
    std::vector<ControlPoint> weighted(controls.begin(), controls.end());
    const NameIndex byName(entries, &ControlScreeningEntry::name);
    for (ControlPoint& control : weighted) {
        const ControlScreeningEntry* entry = byName.Find(control.id);
        if (entry && entry->automaticWeight) {
            control.horizontalSigma = entry->sigmaHorizontal;
            control.verticalSigma = entry->sigmaVertical;
        }
    }
    return weighted;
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

AdjustmentResult FreeNetworkAs(AdjustmentMode mode, const NetworkInput& input, const FreeRun& run,
                               const AdjustmentCallbacks& callbacks)
{
    AdjustmentResult result = *run.result;
    result.mode = mode;
    result.liesAsFree = true;
    result.notes.insert(result.notes.begin(),
                        "控制点都没有已知的经纬度和大地高，本次成果就是自由网成果。要把某点按现在的"
                        "位置固定，请在它的属性里手工定权");
    CompareWithFreeNetwork(input, run, callbacks, result);
    return result;
}

AdjustmentResult AdjustToControls(const NetworkInput& input, AdjustmentMode mode,
                                  const FreeRun& run, const AdjustmentCallbacks& callbacks)
{
    const AdjustmentResult& freeResult = *run.result;
    if (LiesAsFree(input, freeResult))
        return FreeNetworkAs(mode, input, run, callbacks);
    RequireControlsAtStations(input, freeResult);
    std::vector<ControlScreeningEntry> entries;
    if (mode == AdjustmentMode::Weighted)
        entries = WeightedControls(input, freeResult);
    ScreeningFit fit;
    NetworkInput weighted = input;
    std::vector<ControlPoint> controls;
    if (run.weightsControls) {
        RequireSoundFreeNetwork(run);
        fit = ScreenSevenParameters(input, freeResult, run.screening, entries, callbacks);
        // Baselines and controls come on one scale: that of their estimated errors.
        weighted.covarianceFactor = run.screening.varianceFactor;
        weighted.controls = controls = Reweighted(input.controls, entries);
    }

    const auto progress = [&](int percent, const std::string& text) {
        ReportAdjustmentProgress(callbacks, 75 + percent / 4, text);
    };
    const AdjustmentCallbacks lastQuarter{callbacks.cancel, progress};
    AdjustmentResult result = RunUncheckedAdjustment(weighted, mode, lastQuarter);
    if (!result.valid)
        return result;
    result.controlWeights = std::move(entries);
    if (run.weightsControls)
        DescribeAutomaticWeights(fit, weighted.covarianceFactor, result);
    CompareWithFreeNetwork(input, run, lastQuarter, result);
    AttachPlaneCoordinates(input, result, callbacks.cancel);
    ReportAdjustmentProgress(callbacks, 100, "平差计算完成");
    return result;
}

AdjustmentResult Adjust(const NetworkInput& input, AdjustmentMode mode,
                        const AdjustmentCallbacks& callbacks, SharedQuality& quality)
{
    try {
        if (mode == AdjustmentMode::Free)
            return AdjustFreeNetwork(input, callbacks, nullptr, quality);
        const FreeRun run = BeginWithFreeNetwork(input, mode, callbacks, quality);
        quality = run.result->rawQuality;
        return mode == AdjustmentMode::TwoDimensional
                   ? AdjustToTargets(input, run, callbacks)
                   : AdjustToControls(input, mode, run, callbacks);
    } catch (...) {
        AdjustmentResult result;
        result.mode = mode;
        MarkFailed(result, callbacks.cancel, "已取消平差");
        return result;
    }
}

/// `known` heights didn't take part, since nothing converts them.
std::string AdviceOnHeights(std::ptrdiff_t known, int heightType)
{
    const std::string cause = "坐标系统里没有高程转换，已知高程没有参与约束。";
    if (known < 2)
        return cause + "已知高程只有一个时，请在“坐标系统”的“投影”页勾选“使用常量高程异常”，"
                       "填入该点的大地高减已知高程";
    return cause + "请在“坐标系统”的“参数计算”页计算并应用参数" +
           (known < HeightTermCount(heightType)
                ? "；已知高程太少，拟合不出所选的模型，请先在“高程拟合”页改选“固定差”"
                : "");
}

/// For baselines that don't say where they lie.
std::vector<ApproximateStation> StationsAtControls(const NetworkInput& input)
{
    std::vector<ApproximateStation> stations;
    for (const auto& control : input.controls) {
        if (input.frame == "CGCS2000" && (control.hasTarget || !control.HasKnownPosition()))
            stations.push_back({control.id, ToGeodetic(control.coordinate, input.sourceEllipsoid),
                                "控制点近似定位"});
    }
    return stations;
}

} // namespace

AdjustmentResult RunConstrainedAdjustment(const NetworkInput& given, AdjustmentMode mode,
                                          const AdjustmentCallbacks& callbacks,
                                          SharedQuality& quality)
{
    const std::vector<ControlPoint> controls = HoldingControls(given);
    NetworkInput input = given;
    input.controls = controls;
    const std::vector<ApproximateStation> stations = StationsAtControls(input);
    if (input.approximateStations.empty())
        input.approximateStations = stations;
    AdjustmentResult result = Adjust(input, mode, callbacks, quality);
    const auto released = DescribeReleasedControls(given, mode);
    if (!released.empty() && !result.valid && !result.canceled)
        result.message += "。" + released;
    if (!released.empty() && !result.liesAsFree)
        result.notes.push_back(released);
    const auto heights = std::ranges::count_if(given.controls, &ControlPoint::FitsHeight);
    if (mode == AdjustmentMode::TwoDimensional && !HasTargetConversion(given.projection) &&
        heights > 0)
        result.notes.push_back(AdviceOnHeights(heights, given.projection.forward.Type));
    return result;
}

AdjustmentResult RunConstrainedAdjustment(const NetworkInput& input, AdjustmentMode mode,
                                          const AdjustmentCallbacks& callbacks)
{
    SharedQuality quality;
    return RunConstrainedAdjustment(input, mode, callbacks, quality);
}

} // namespace JqAlgorithm::Gnss

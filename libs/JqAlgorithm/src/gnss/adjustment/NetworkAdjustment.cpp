#include "gnss/adjustment/NetworkAdjustment.h"

#include "ErrorText.h"
#include "gnss/adjustment/AdjustmentPrecision.h"
#include "gnss/adjustment/ResidualTests.h"
#include "gnss/quality/AdjustmentInput.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/QualityStandards.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/quality/ResultGrading.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr std::size_t MaxScreenedControls = 512;

void CheckInput(const NetworkInput& input, AdjustmentResult& result)
{
    Require(!input.frame.empty(), "工程必须具有坐标参考框架");
    if (input.epoch.empty())
        result.notes.emplace_back("输入未提供坐标历元，本次未进行历元转换");
    Require(unsigned(result.mode) <= unsigned(AdjustmentMode::TwoDimensional), "未知平差模式");
    if (result.mode == AdjustmentMode::TwoDimensional)
        RequireNoError(ValidateProjectionSettings(input.projection, true));
}

void DescribeDatum(const NetworkModel& model, AdjustmentResult& result)
{
    const std::string& name = model.network.points[model.datum.point];
    result.positioned = model.datum.positioned;
    result.datumText = model.IsFree() ? "全网三平移内约束" : "输入控制点";
    if (model.IsFree() && result.positioned)
        result.datumText += "（" + name + " 仅作成果定位）";
    if (model.datum.fromApproximateStation) {
        result.notes.push_back(
            "采用全网改正数零和内约束；" + name +
            " 的厂家近似坐标仅用于定位显示，不作为起算点或控制点。原始来源保存在工程快照中。");
        result.notes.emplace_back(
            "本次经纬度和大地高为自由网近似成果，不代表已获得外部控制的绝对精度");
    }
    result.observationCount = model.observationCount;
    result.unknownCount = model.unknownCount;
    result.degreesOfFreedom = model.observationCount - model.unknownCount;
    // Heights alone would place the network by the direction of their verticals, metres off.
    Require(model.Constrains(0), result.mode == AdjustmentMode::TwoDimensional
                                     ? "没有控制点约束平面位置，请至少勾选一个控制点的“平面”"
                                     : "没有控制点约束平面位置，请至少勾选一个控制点的“平控”");
    result.heightConstrained = model.Constrains(2);
}

/// The factor that makes the baselines' covariances those of their errors. Without redundancy it
/// can't be estimated; baselines that were solved from timed observations are then taken at their
/// word.
double VarianceFactorOf(const NetworkModel& model, const AdjustmentResult& result)
{
    const auto isTimed = [](const Baseline* line) { return !line->observationStart.empty(); };
    if (result.degreesOfFreedom == 0 && std::ranges::all_of(model.network.baselines, isTimed))
        return 1;
    return result.sigma0 * result.sigma0;
}

ScreeningInput CommonControls(const NetworkModel& model, const NetworkSolution& solution,
                              double varianceFactor, const CancelCallback& cancel)
{
    ScreeningInput input;
    input.varianceFactor = varianceFactor;
    std::vector<int> points;
    for (const auto& control : model.input.controls) {
        const int point = model.network.Find(control.id);
        if (point >= 0 && IsAutomaticallyWeighted(control)) {
            input.ids.push_back(control.id);
            points.push_back(point);
        }
    }
    Require(
        points.size() <= MaxScreenedControls,
        "自动定权支持最多 512 个同名控制点；更大控制集请分组处理或使用已有精度手工定权（控制点属性里的“定权方式”）");
    input.covariance = solution.JointCofactor(points, cancel);
    for (double& value : input.covariance)
        value *= varianceFactor;
    return input;
}

/// What the precisions do and do not mean.
void AddPrecisionNotes(const NetworkModel& model, AdjustmentResult& result)
{
    const auto isCheck = [](const auto& control) { return control.use == ControlPointUse::Check; };
    auto& notes = result.notes;
    if (result.degreesOfFreedom <= 0)
        notes.emplace_back("网络没有冗余观测，不能利用残差检验粗差或估计单位权中误差");
    if (result.mode == AdjustmentMode::Free)
        notes.emplace_back(
            "自由网采用全网三平移内约束，点位精度为该内约束下的网内精度，不代表绝对精度");
    if (result.mode == AdjustmentMode::Rigid)
        notes.emplace_back("刚性约束精度以固定坐标无误差为条件，不包含外部控制点的不确定度");
    if (!result.heightConstrained)
        notes.emplace_back(UnusableHeightsNote);
    if (!result.positioned)
        notes.emplace_back("未提供地心近似基准，本次为相对 XYZ 网，不输出经纬度和绝对高程");
    if (std::ranges::none_of(model.input.controls, isCheck))
        notes.emplace_back("未做独立外部精度验证");
    if (std::ranges::any_of(model.network.baselines, &std::string::empty,
                            &Baseline::observationStart))
        notes.emplace_back(
            "当前按基线之间、控制点之间相互独立处理；同源 VRS 或同一时段基线的跨记录相关性未建模");
}

void Adjust(const NetworkInput& input, const AdjustmentCallbacks& callbacks,
            ScreeningInput* screening, AdjustmentResult& result)
{
    CheckInput(input, result);
    StopIfCanceled(callbacks.cancel);
    const NetworkModel model(input, result.mode, result.notes, callbacks.cancel);
    const NetworkSolution solution(model, callbacks);
    DescribeDatum(model, result);
    DescribeSolution(model, solution, callbacks, result);
    if (screening && model.IsFree())
        *screening =
            CommonControls(model, solution, VarianceFactorOf(model, result), callbacks.cancel);
    TestVarianceFactor(input.configuredNetworkReferenceFactor, result);
    TestOutliers(result);
    StopIfCanceled(callbacks.cancel);
    AddPrecisionNotes(model, result);
    CheckBaselineComponents(input, result, callbacks.cancel);
}

/// A failed run keeps its counters and notes, but nothing that could pass for coordinates.
template <class Work>
AdjustmentResult RunGuarded(AdjustmentMode mode, const CancelCallback& cancel, Work work)
{
    AdjustmentResult result;
    result.mode = mode;
    try {
        work(result);
        result.message = "平差计算完成";
        result.valid = true;
    } catch (...) {
        MarkFailed(result, cancel, "已取消平差");
        result.points.clear();
        result.baselines.clear();
        result.controlResiduals.clear();
    }
    return result;
}

} // namespace

AdjustmentResult RunNetworkAdjustment(const NetworkInput& input, AdjustmentMode mode,
                                      const AdjustmentCallbacks& callbacks,
                                      ScreeningInput* screening,
                                      const SharedQuality& previousQuality)
{
    return RunGuarded(mode, callbacks.cancel, [&](AdjustmentResult& result) {
        ReportAdjustmentProgress(callbacks, 0, "校验基线和控制点");
        RequireNoError(ValidateAdjustmentInput(input, callbacks.cancel));
        Adjust(input, callbacks, screening, result);
        AttachQualityChecks(input, previousQuality, callbacks, result);
        StopIfCanceled(callbacks.cancel);
        result.baselineGeometry = BaselineGeometry(input, callbacks.cancel);
        ReportAdjustmentProgress(callbacks, 100, "平差计算完成");
    });
}

AdjustmentResult RunUncheckedAdjustment(const NetworkInput& input, AdjustmentMode mode,
                                        const AdjustmentCallbacks& callbacks)
{
    return RunGuarded(mode, callbacks.cancel,
                      [&](AdjustmentResult& result) { Adjust(input, callbacks, nullptr, result); });
}

void AttachQualityChecks(const NetworkInput& input, const SharedQuality& previousQuality,
                         const AdjustmentCallbacks& callbacks, AdjustmentResult& result)
{
    ReportAdjustmentProgress(callbacks, 94,
                             "执行 " + ChosenQualityRules(input).standard.name + " " +
                                 std::string(input.qualityGrade) + "网质量检核");
    result.rawQuality = CheckRawObservations(input, previousQuality, callbacks.cancel);
    StopIfCanceled(callbacks.cancel);
    result.qualityChecks =
        GradeAdjustmentResult(input, *result.rawQuality, result, callbacks.cancel);
}

} // namespace JqAlgorithm::Gnss

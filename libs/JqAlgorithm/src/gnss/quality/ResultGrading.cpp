#include "gnss/quality/ResultGrading.h"

#include "ErrorText.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/Matrix3.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/quality/AdjustmentInput.h"
#include "gnss/quality/QualityChecks.h"
#include "gnss/quality/QualityStandards.h"
#include "gnss/quality/RawObservationChecks.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

QualityCheckItem NewItem(const QualityRules& rules, QualityCheckKind kind, const std::string& name,
                         const std::array<std::string_view, 4>& clauses)
{
    QualityCheckItem item;
    item.kind = kind;
    item.name = name;
    if (kind != QualityCheckKind::PointPrecision)
        item.baselineIds.push_back(name);
    item.clause = CiteClause(rules.standard.kind, clauses);
    item.evaluations.push_back(NewEvaluation(rules.grade));
    return item;
}

template <class Record>
void SetPrecision(QualityCheckItem& item, const Record& record)
{
    item.component1Mm = 1000 * record.sigmaHorizontal;
    item.component2Mm = 1000 * record.sigmaVertical;
    item.totalMm = 1000 * record.sigmaTotal;
    item.precisionAvailable = record.precisionValid;
}

/// Heights that can't be used have a precision too, but one that says nothing.
QualityCheckItem GradePoint(const QualityRules& rules, const AdjustedPoint& point, bool isFree,
                            bool heightsUsable)
{
    constexpr std::string_view none = "未规定点位分量限差";
    auto item = NewItem(rules, QualityCheckKind::PointPrecision, point.name,
                        {"5.3.2、12.6.2.1", none, none, none});
    SetPrecision(item, point);
    QualityEvaluation& verdict = item.evaluations.front();
    if (!rules.IsGnssStandard()) {
        item.message = "所选规范采用基线长度中误差和最弱边相对中误差衡量成果精度";
        verdict.status = QualityStatus::NotApplicable;
        verdict.basis = "本规范不适用点位水平、垂直分量限差";
        return item;
    }
    const bool judgesHeight = heightsUsable && !point.verticalHeld;
    if (point.horizontalHeld && !judgesHeight) {
        item.message = heightsUsable ? "固定控制分量的条件中误差为零，不参与点位等级判定"
                                     : UnusableHeightsNote;
        verdict.status = QualityStatus::NotApplicable;
        return item;
    }
    item.message = isFree ? "验后全网三平移内约束精度，不代表外部绝对精度"
                          : "验后条件精度；固定分量不参与等级判定";
    verdict.horizontalLimitMm = point.horizontalHeld ? -1 : rules.grade.pointHorizontalMm;
    verdict.verticalLimitMm = judgesHeight ? rules.grade.pointVerticalMm : -1;
    if (!point.precisionValid) {
        verdict.basis = "无验后单位权中误差";
        return item;
    }
    verdict.status = ProvisionalVerdict(
        (point.horizontalHeld || item.component1Mm <= verdict.horizontalLimitMm) &&
        (!judgesHeight || item.component2Mm <= verdict.verticalLimitMm));
    verdict.basis = isFree ? "网内精度，不代表外部绝对精度" : "条件精度，不代表外部绝对精度";
    return item;
}

QualityCheckItem GradeBaseline(const QualityRules& rules, const BaselineResidual& baseline,
                               bool sessionsKnown)
{
    auto item = NewItem(rules, QualityCheckKind::BaselinePrecision, baseline.id,
                        {"5.3.2、12.6.2.1", "3.2.1、3.2.15", "3.2.4、5.6.5", "3.2.1、3.2.6"});
    item.message = "验后基线向量协方差；边长精度沿基线方向传播";
    SetPrecision(item, baseline);
    item.lengthSigmaMm = 1000 * baseline.sigmaLength;
    QualityEvaluation& verdict = item.evaluations.front();
    if (!baseline.precisionValid) {
        verdict.basis = "无验后单位权中误差";
    } else if (rules.IsGnssStandard()) {
        verdict.horizontalLimitMm = rules.grade.baselineHorizontalMm;
        verdict.verticalLimitMm = rules.grade.baselineVerticalMm;
        verdict.status = ProvisionalVerdict(item.component1Mm <= verdict.horizontalLimitMm &&
                                            item.component2Mm <= verdict.verticalLimitMm);
        verdict.basis = sessionsKnown ? "同步观测按独立基线数定权" : "同一时段跨基线相关性未建模";
    } else if (baseline.adjustedLength > 0) {
        verdict.lengthErrorLimitMm =
            1000 * baseline.adjustedLength / rules.grade.weakestSideRelative;
        verdict.status = ProvisionalVerdict(item.lengthSigmaMm <= verdict.lengthErrorLimitMm);
        verdict.basis = "按边长中误差/边长比较最弱边相对中误差限值";
    } else {
        verdict.basis = "零长度基线无法评定相对精度";
    }
    return item;
}

QualityCheckItem GradeFreeCorrection(const QualityRules& rules, const BaselineResidual& baseline)
{
    auto item = NewItem(rules, QualityCheckKind::FreeCorrection, baseline.id,
                        {"12.6.2.1.2", "3.2.15", "5.6.5", "3.2.6"});
    item.message = "无约束平差基线分量改正数";
    SetComponents(item, baseline.hasFreeResidual ? baseline.freeResidual : baseline.residual);
    item.evidenceComplete = true;
    QualityEvaluation& verdict = item.evaluations.front();
    if (rules.IsGnssGradeB()) {
        verdict.status = QualityStatus::NotApplicable;
        verdict.basis = "本条为 C、D、E 级无约束平差要求";
    } else {
        verdict.componentLimitMm = 3 * rules.BaselineSigmaMm(baseline.observedLength);
        verdict.status = Verdict(ComponentsWithin(item, verdict.componentLimitMm));
    }
    return item;
}

QualityCheckItem GradeConstraintDifference(const QualityRules& rules,
                                           const BaselineResidual& baseline)
{
    const QualityStandardKind kind = rules.standard.kind;
    auto item = NewItem(rules, QualityCheckKind::ConstraintDifference, baseline.id,
                        {"12.6.2 整体平差，式（13）", "3.2.16 第3款", "待核验", "待核验"});
    item.message = "同批观测：约束平差基线改正数减自由网改正数";
    SetComponents(item, baseline.residual - baseline.freeResidual);
    item.evidenceComplete = true;
    QualityEvaluation& verdict = item.evaluations.front();
    if (kind == QualityStandardKind::Urban || kind == QualityStandardKind::Railway ||
        rules.IsGnssGradeB()) {
        verdict.basis = "当前规范等级的约束前后较差条款尚未实现";
    } else {
        verdict.componentLimitMm = 2 * rules.BaselineSigmaMm(baseline.observedLength);
        verdict.status = Verdict(ComponentsWithin(item, verdict.componentLimitMm));
    }
    return item;
}

bool HasSameBaselineIds(const ObservedNetwork& network, const AdjustmentResult& result)
{
    return std::ranges::equal(network.baselines, result.baselines, {}, &Baseline::id,
                              &BaselineResidual::id);
}

} // namespace

QualityCheckSet GradeAdjustmentResult(const NetworkInput& input,
                                      const ObservationQuality& rawQuality,
                                      const AdjustmentResult& result, const CancelCallback& cancel)
{
    const QualityRules rules = ChosenQualityRules(input);
    const bool isFree = result.mode == AdjustmentMode::Free;
    QualityCheckSet set = rawQuality.checks;
    const auto append = [&](QualityCheckItem item) {
        StopIfCanceled(cancel);
        AppendCheckItem(set, std::move(item));
    };
    const bool heightsUsable = result.heightConstrained;
    for (const AdjustedPoint& point : result.points)
        append(GradePoint(rules, point, isFree, heightsUsable));
    for (const BaselineResidual& baseline : result.baselines) {
        append(GradeBaseline(rules, baseline, set.baselinesWithoutInterval == 0));
        if (isFree || baseline.hasFreeResidual)
            append(GradeFreeCorrection(rules, baseline));
    }
    for (const BaselineResidual& baseline : result.baselines) {
        if (!isFree && baseline.hasFreeResidual)
            append(GradeConstraintDifference(rules, baseline));
    }
    SummarizeChecks(set, rules.grade);
    return set;
}

QualityCheckSet QualityChecksFor(const NetworkInput& input, const ObservationQuality& rawQuality,
                                 const AdjustmentResult* result)
{
    if (!result)
        return rawQuality.checks;
    const ObservedNetwork network(input.baselines);
    Require(network.baselines.size() == result->baselines.size(), "检核展示与平差基线不匹配");
    Require(HasSameBaselineIds(network, *result), "检核展示与平差基线顺序不匹配");
    return GradeAdjustmentResult(input, rawQuality, *result);
}

QualityCheckSet RecheckAdjustmentResult(const NetworkInput& input, const AdjustmentResult& result)
{
    Require(result.valid && !result.canceled, "没有有效平差成果，不能重新检核");
    RequireNoError(ValidateAdjustmentInput(input));
    const ObservedNetwork network(input.baselines);
    Require(!network.baselines.empty() && network.baselines.size() == result.baselines.size() &&
                network.points.size() == result.points.size(),
            "观测数据与平差成果不匹配，需要重新平差");
    Require(std::ranges::equal(network.points, result.points, {}, {}, &AdjustedPoint::name),
            "点位成果与当前网络不匹配");
    Require(HasSameBaselineIds(network, result), "基线成果与当前观测顺序不匹配");
    return GradeAdjustmentResult(input, *CheckRawObservations(input, result.rawQuality), result);
}

} // namespace JqAlgorithm::Gnss

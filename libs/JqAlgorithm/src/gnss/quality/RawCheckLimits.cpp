#include "gnss/quality/RawCheckLimits.h"

#include "gnss/AdjustmentProgress.h"
#include "gnss/quality/QualityChecks.h"

#include <cmath>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

std::vector<std::string> Reservations(const QualityRules& rules, bool sessionsKnown)
{
    // clang-format off
    std::vector<std::string> notes = {
        "厂家基线成果不包含 RINEX 原始观测、多路径效应、数据剔除率、仪器检定、天线高量测和完整外业手簿，不能替代规范规定的全部检查与验收。",
        sessionsKnown
            ? "输入没有同一时段各基线之间的完整方差—协方差阵；平差按同步观测的独立基线数定权和计算自由度，自由网点位精度属于全网三平移内约束下的网内评定。"
            : "输入没有同一时段各基线之间的完整方差—协方差阵；本次平差及精度按基线记录相互独立处理，自由网点位精度属于全网三平移内约束下的网内评定。",
        "本报告只采用工程所选规范和等级，不混用其他规范或等级的限差。",
    };
    if (rules.IsGnssGradeB())
        notes.emplace_back("B级还应结合 12.4 的重复性拟合、分量较差及基于完整协方差的环检核；当前厂家成果不具备完整时段协方差和解算统计。");
    if (rules.standard.kind == QualityStandardKind::Railway)
        notes.emplace_back("TB 10101—2018 的 GNSS 条款引用 TB 10054；本软件仅实现当前输入能够支持的基线复测、独立环、无约束改正数和最弱边精度检核，同步环按本规范显示不适用。");
    // clang-format on
    return notes;
}

bool ClosesWithin(const QualityCheckItem& loop, const QualityEvaluation& limits)
{
    return ComponentsWithin(loop, limits.componentLimitMm) && loop.totalMm <= limits.totalLimitMm;
}

/// Only the lengths are compared; the ranges of the components are there to be looked at.
void JudgeRepeat(const QualityRules& rules, QualityCheckItem& item, QualityEvaluation& verdict)
{
    item.clause = CiteClause(rules.standard.kind, {"12.2.4、12.2.5", "3.2.12", "5.6.3", "3.2.5"});
    verdict.totalLimitMm = 2 * std::sqrt(2.0) * rules.BaselineSigmaMm(item.meanLengthM);
    const bool within = item.totalMm <= verdict.totalLimitMm;
    verdict.status = item.evidenceComplete ? Verdict(within) : ProvisionalVerdict(within);
    verdict.basis = item.evidenceComplete ? "复测时段已由非重叠观测区间区分" : "观测时段未确认";
}

void JudgeSynchronousLoop(const QualityRules& rules, QualityCheckItem& item,
                          QualityEvaluation& verdict)
{
    const QualityStandardKind kind = rules.standard.kind;
    item.clause = CiteClause(kind, {"12.2.6、附录 F", "3.2.12", "5.6.3", "本规范未规定同步环检核"});
    if (kind == QualityStandardKind::Railway) {
        verdict.status = QualityStatus::NotApplicable;
        verdict.basis = "本规范不适用：TB 10101—2018 未规定同步环检核";
        return;
    }
    if (item.count != 3) {
        verdict.basis = "多边同步环保留实测闭合差，不套用三边同步环限差";
        return;
    }
    if (kind == QualityStandardKind::Urban) {
        const double perimeterKm = item.count * item.meanLengthM / 1000;
        verdict.componentLimitMm = perimeterKm * rules.grade.syncLoopComponentPpm;
        verdict.totalLimitMm = perimeterKm * rules.grade.syncLoopTotalPpm;
        verdict.basis = "按表5.6.3相对闭合差计算";
    } else {
        const double sigma = rules.BaselineSigmaMm(item.meanLengthM);
        verdict.componentLimitMm = std::sqrt(3.0) * sigma / 5;
        verdict.totalLimitMm = 3 * sigma / 5;
        verdict.basis = "按同步环闭合差限差计算";
    }
    verdict.status = Verdict(ClosesWithin(item, verdict));
}

void JudgeAsynchronousLoop(const QualityRules& rules, QualityCheckItem& item,
                           QualityEvaluation& verdict)
{
    item.clause =
        CiteClause(rules.standard.kind, {"6.1.3、12.2.7", "3.2.12", "5.1.4、5.6.3", "3.2.5"});
    const double allowed =
        (rules.IsGnssStandard() ? 3 : 2) * rules.BaselineSigmaMm(item.meanLengthM);
    verdict.componentLimitMm = std::sqrt(item.count) * allowed;
    verdict.totalLimitMm = std::sqrt(3 * item.count) * allowed;
    verdict.maxEdges = rules.grade.maxAsyncLoopEdges;
    verdict.status = Verdict(ClosesWithin(item, verdict));
    verdict.basis = verdict.maxEdges > 0 ? "按组成观测检核坐标闭合差、全长闭合差和最大边数"
                                         : "按组成观测检核坐标闭合差和全长闭合差";
    if (verdict.maxEdges == 0 || item.count <= verdict.maxEdges || !IsPassed(verdict.status))
        return;
    // The standard limits the sides of the loops that control the baselines. One that could be
    // drawn besides them says nothing against the network.
    const bool needed = item.sidesNeeded > verdict.maxEdges;
    verdict.status = needed ? QualityStatus::Exceeded : QualityStatus::NotChecked;
    verdict.basis = "闭合差合格；边数 " + std::to_string(item.count) + " 超过 " +
                    std::to_string(verdict.maxEdges);
    if (needed)
        verdict.basis += "，且组成基线没有边数合格的闭合环";
    else if (IsOnlyCheck(item))
        verdict.basis += "，但部分组成基线没有边数合格的异步环或复测，只有本环能查出其对中粗差";
    else
        verdict.basis += "，组成基线均另有边数合格的异步环或复测";
}

} // namespace

void JudgeRawCheck(const QualityRules& rules, QualityCheckItem& item)
{
    item.evaluations.assign(1, NewEvaluation(rules.grade));
    QualityEvaluation& verdict = item.evaluations.front();
    if (item.kind == QualityCheckKind::RepeatedBaseline) {
        JudgeRepeat(rules, item, verdict);
    } else if (item.kind == QualityCheckKind::SynchronousLoop) {
        JudgeSynchronousLoop(rules, item, verdict);
    } else if (item.kind == QualityCheckKind::UndeterminedLoop) {
        item.clause = "时段资料不足";
        verdict.basis = "缺少观测时段";
    } else {
        JudgeAsynchronousLoop(rules, item, verdict);
    }
}

QualityCheckSet EvaluateRawChecks(const NetworkInput& input, QualityCheckSet set,
                                  const JqShared::CancelCallback& cancel)
{
    const QualityRules rules = ChosenQualityRules(input);
    set.standardName = rules.standard.name;
    set.gradeCode = rules.grade.code;
    set.notes = Reservations(rules, set.baselinesWithoutInterval == 0);
    for (QualityCheckItem& item : set.items) {
        StopIfCanceled(cancel);
        JudgeRawCheck(rules, item);
    }
    SummarizeChecks(set, rules.grade);
    return set;
}

} // namespace JqAlgorithm::Gnss

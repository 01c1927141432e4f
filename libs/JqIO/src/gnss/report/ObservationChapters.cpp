#include "gnss/report/ObservationChapters.h"

#include "gnss/GpsTime.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/quality/QualityChecks.h"
#include "gnss/report/CheckIndex.h"
#include "text/AngleText.h"
#include "text/TextColumns.h"
#include "text/Utf8.h"

#include <unordered_map>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using JqAlgorithm::Gnss::BaselineList;
using JqShared::AsciiUpper;
using JqShared::FormatDms;

namespace {

constexpr char NoSuchCheck[] = "未形成该类检核，不计作通过。";

std::string StationTable(const std::vector<ApproximateStation>& stations)
{
    if (stations.empty())
        return {};
    ReportTable table({"点号", "近似纬度 (°′″)", "近似经度 (°′″)", "近似大地高 (m)"});
    for (const ApproximateStation& station : stations) {
        const auto& [b, l, h] = station.geodetic;
        table.Row({station.id, FormatDms(b, 2), FormatDms(l, 3), NumberText(h)});
    }
    return ReportHeading(3, "原始近似站点") +
           "<p>原始近似坐标仅用于成果定位显示，不作为起算点或控制点。</p>" + table.Html();
}

std::string ModeText(const Baseline& baseline)
{
    const std::string mode = AsciiUpper(baseline.observationMode);
    return mode == "STATIC" || mode == "STATIC OR FAST STATIC" ? "静态" : baseline.observationMode;
}

std::string SolutionText(const Baseline& baseline)
{
    const std::string status = AsciiUpper(baseline.solutionStatus);
    if (status == "FIXED")
        return baseline.frequencyMode + "固定解";
    return baseline.frequencyMode + (status == "FLOAT" ? "浮点解" : baseline.solutionStatus);
}

std::string TimeText(const std::string& iso)
{
    return ToQString(iso).replace('T', ' ').left(19).toStdString();
}

std::string MinutesText(const Baseline& baseline)
{
    if (baseline.observationStart.empty())
        return {};
    try {
        const double end = UtcTextToGpsSeconds(baseline.observationEnd);
        return NumberText((end - UtcTextToGpsSeconds(baseline.observationStart)) / 60);
    } catch (const std::exception&) {
        return NumberText(0);
    }
}

std::string SolutionTable(const BaselineList& baselines)
{
    ReportTable table({"编号", "起点", "终点", "启用", "观测方式", "开始时间", "结束时间",
                       "时长 (min)", "解类型", "Ratio", "RMS (m)"});
    for (const Baseline* line : baselines) {
        table.Row({line->id, line->from, line->to, line->enabled ? "是" : "否", ModeText(*line),
                   TimeText(line->observationStart), TimeText(line->observationEnd),
                   MinutesText(*line), SolutionText(*line),
                   line->hasRatio ? NumberText(line->ratio) : "",
                   line->hasRms ? NumberText(line->rms) : ""});
    }
    return ReportHeading(3, "原始基线成果") + table.Html();
}

std::string VectorTable(const BaselineList& baselines,
                        std::span<const BaselineGeometryRow> geometry)
{
    std::unordered_map<std::string_view, const BaselineGeometryRow*> geometryById;
    for (const BaselineGeometryRow& row : geometry)
        geometryById.try_emplace(row.id, &row);

    const BaselineGeometryRow unknown;
    ReportTable table({"编号", "dX (m)", "dY (m)", "dZ (m)", "平距 (m)", "高差 (m)"});
    for (const Baseline* line : baselines) {
        const auto found = geometryById.find(line->id);
        const auto& derived = found == geometryById.end() ? unknown : *found->second;
        table.Row({line->id, NumberText(line->delta[0]), NumberText(line->delta[1]),
                   NumberText(line->delta[2]),
                   OptionalNumberText(derived.horizontalDistance, derived.valid),
                   OptionalNumberText(derived.heightDifference, derived.valid)});
    }
    return ReportHeading(3, "输入基线向量") + table.Html() +
           ReportNote("平距、高差由原始基线推算，高差为终点减起点大地高差。");
}

std::string CheckSummary(const QualityCheckSet& checks)
{
    ReportTable table({"检核类型", "数量", "合格数", "不合格数", "未检核/不适用"});
    for (const QualityCategoryCount& count : checks.categoryCounts) {
        if (count.category != QualityCategory::BaselineResults) {
            table.Row({CheckKindName(count.category), std::to_string(count.total),
                       std::to_string(count.passed), std::to_string(count.failed),
                       std::to_string(count.notChecked)});
        }
    }
    return ReportHeading(3, "原始观测检核汇总") +
           "<p>重复基线、同步环和异步环检核为工程共享结果，仅列一次。</p>" + StandardTable(checks) +
           table.Html() + "<p>" + EscapedHtml(checks.summary) + "</p>";
}

std::string RepeatedBaselineTable(const CheckRows& rows)
{
    ReportTable table(
        {"基线", "观测数", "X (mm)", "Y (mm)", "Z (mm)", "长度较差 (mm)",
         LimitColumn("全长/较差限差 (mm)", rows.assessments, &QualityEvaluation::totalLimitMm),
         VerdictColumn(rows.assessments)});
    for (const QualityCheckItem* item : rows.items) {
        const QualityEvaluation& verdict = FirstGradeAssessment(item);
        table.Row({item->name, std::to_string(item->count), NumberText(item->component1Mm),
                   NumberText(item->component2Mm), NumberText(item->component3Mm),
                   NumberText(item->totalMm), LimitValueText(verdict.totalLimitMm),
                   QualityStatusText(verdict.status)});
    }
    if (rows.items.empty())
        table.SpanRow(NoSuchCheck);
    return table.Html();
}

std::string ClosureCheckTable(const CheckRows& rows)
{
    int maxSides = 0;
    for (const QualityEvaluation* verdict : rows.assessments)
        maxSides = std::max(maxSides, verdict->maxEdges);
    const std::string limit = maxSides > 0 ? "（≤" + std::to_string(maxSides) + "）" : "";
    ReportTable table(
        {"环点号", "边数" + limit, "X (mm)", "Y (mm)", "Z (mm)", "全长闭合差 (mm)",
         LimitColumn("分量限差 (mm)", rows.assessments, &QualityEvaluation::componentLimitMm),
         LimitColumn("全长限差 (mm)", rows.assessments, &QualityEvaluation::totalLimitMm),
         VerdictColumn(rows.assessments)});
    for (const QualityCheckItem* item : rows.items) {
        const QualityEvaluation& verdict = FirstGradeAssessment(item);
        table.Row({item->name, std::to_string(item->count), NumberText(item->component1Mm),
                   NumberText(item->component2Mm), NumberText(item->component3Mm),
                   NumberText(item->totalMm), LimitValueText(verdict.componentLimitMm),
                   LimitValueText(verdict.totalLimitMm), QualityStatusText(verdict.status)});
    }
    if (rows.items.empty())
        table.SpanRow(NoSuchCheck);
    return table.Html();
}

} // namespace

std::string RawObservationSection(const Project& project,
                                  std::span<const BaselineGeometryRow> geometry)
{
    const BaselineList baselines = JqAlgorithm::Gnss::NetworkBaselines(project);
    return StationTable(project.approximateStations) + SolutionTable(baselines) +
           VectorTable(baselines, geometry);
}

std::string RawCheckSection(const ObservationQuality& quality)
{
    using enum QualityCheckKind;
    const QualityCheckSet& checks = quality.checks;
    std::string html = CheckSummary(checks);
    html += ReportSectionHeading("closure", "重复基线检核", 3);
    html += RepeatedBaselineTable(CheckRows(checks, {RepeatedBaseline}));
    html += ReportHeading(3, "同步环检核");
    html += ClosureCheckTable(CheckRows(checks, {SynchronousLoop}));
    html += ReportHeading(3, "异步环检核");
    html += ClosureCheckTable(CheckRows(checks, {AsynchronousLoop, UndeterminedLoop}));
    if (const auto count =
            std::ranges::count(checks.items, UndeterminedLoop, &QualityCheckItem::kind)) {
        html += ReportNote("时段不明环 " + std::to_string(count) +
                           " 个，保留闭合差，不归入同步环或异步环。");
    }
    if (!checks.allLoopsListed)
        html += ReportNote(JqAlgorithm::Gnss::UnlistedLoopsNote);
    if (!checks.complete)
        html += ReportNote("检核枚举未完成，以下数量不是全网总数。");
    return html;
}

} // namespace JqIO::Gnss

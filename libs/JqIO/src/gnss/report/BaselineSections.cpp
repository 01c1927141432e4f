#include "gnss/report/ResultSections.h"

#include <cmath>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

bool HasLengthPrecision(const BaselineResidual& line)
{
    return line.precisionValid && line.adjustedLength > 0;
}

std::string VectorSection(const ReportedResult& part)
{
    ReportTable table({"基线", "ΔX (m)", "ΔY (m)", "ΔZ (m)", "σΔX (mm)", "σΔY (mm)", "σΔZ (mm)",
                       "边长 (m)", "σL (mm)", "相对中误差"});
    for (const BaselineResidual& line : part.result.baselines) {
        const auto sigma = [&](int axis) {
            return MillimetreText(line.sigmaDelta[axis], line.precisionValid);
        };
        table.Row({line.id, NumberText(line.adjustedDelta[0]), NumberText(line.adjustedDelta[1]),
                   NumberText(line.adjustedDelta[2]), sigma(0), sigma(1), sigma(2),
                   NumberText(line.adjustedLength),
                   MillimetreText(line.sigmaLength, HasLengthPrecision(line)),
                   RelativePrecisionText(line.relativeLengthPrecision, HasLengthPrecision(line))});
    }
    return part.Heading("vectors", "平差后基线向量与边长") + table.Html();
}

std::string BaselinePrecisionSection(const ReportedResult& part)
{
    const Assessments rows = part.checks.AssessmentsOf(
        QualityCheckKind::BaselinePrecision, part.result.baselines, &BaselineResidual::id);
    ReportTable table({"基线", "水平 (mm)", "垂直 (mm)", "三维合成 (mm)", "边长 σL (mm)",
                       LimitColumn("水平限差 (mm)", rows, &QualityEvaluation::horizontalLimitMm),
                       LimitColumn("垂直限差 (mm)", rows, &QualityEvaluation::verticalLimitMm),
                       LimitColumn("边长限差 (mm)", rows, &QualityEvaluation::lengthErrorLimitMm),
                       VerdictColumn(rows)});
    for (auto next = rows.begin(); const BaselineResidual& line : part.result.baselines) {
        const QualityEvaluation& verdict = **next++;
        table.Row({line.id, MillimetreText(line.sigmaHorizontal, line.precisionValid),
                   MillimetreText(line.sigmaVertical, line.precisionValid),
                   MillimetreText(line.sigmaTotal, line.precisionValid),
                   MillimetreText(line.sigmaLength, HasLengthPrecision(line)),
                   LimitValueText(verdict.horizontalLimitMm),
                   LimitValueText(verdict.verticalLimitMm),
                   LimitValueText(verdict.lengthErrorLimitMm), QualityStatusText(verdict.status)});
    }
    return part.Heading("基线验后精度") + table.Html();
}

std::string ResidualSection(const ReportedResult& part)
{
    ReportTable table(
        {"基线", "vX (mm)", "vY (mm)", "vZ (mm)", "σvX (mm)", "σvY (mm)", "σvZ (mm)"});
    for (const BaselineResidual& line : part.result.baselines) {
        const auto sigma = [&](int axis) {
            return MillimetreText(line.sigmaResidual[axis], line.precisionValid);
        };
        table.Row({line.id, MillimetreText(line.residual[0]), MillimetreText(line.residual[1]),
                   MillimetreText(line.residual[2]), sigma(0), sigma(1), sigma(2)});
    }
    return part.Heading("residuals", "基线残差（计算值减观测值）") + table.Html();
}

std::string ExceededAxesText(const BaselineResidual& line)
{
    std::string text;
    for (int axis = 0; axis < 3; ++axis)
        if (line.componentExceeded[axis])
            text.append(text.empty() ? "" : "、").push_back("XYZ"[axis]);
    return text;
}

std::string ComponentCheckSection(const ReportedResult& part)
{
    ReportTable table(
        {"基线", "检核 X (mm)", "检核 Y (mm)", "检核 Z (mm)", "分量限差 (mm)", "超限分量", "结论"});
    for (const BaselineResidual& line : part.result.baselines) {
        const auto value = [&](double metres) { return MillimetreText(metres, line.checked); };
        const char* verdict = line.checkExceeded ? "超限" : "通过";
        table.Row({line.id, value(line.checkValues[0]), value(line.checkValues[1]),
                   value(line.checkValues[2]), value(line.checkLimit), ExceededAxesText(line),
                   line.checked ? verdict : "未检核"});
    }
    const char* method =
        part.IsFree() ? "<p>比较自由网 XYZ 改正数。</p>"
                      : "<p>比较约束后减自由网的 XYZ 改正数较差，统一采用项目配置的 3 倍限差。</p>";
    return part.Heading("基线分量限差检核") + method + table.Html();
}

/// `symbol` heads the three components: "v" gives "|vX| (mm)".
std::string CorrectionTable(const ReportedResult& part, QualityCheckKind kind,
                            const std::string& symbol, const char* emptyText)
{
    const CheckRows rows(part.result.qualityChecks, {kind});
    ReportTable table(
        {"基线", '|' + symbol + "X| (mm)", '|' + symbol + "Y| (mm)", '|' + symbol + "Z| (mm)",
         LimitColumn("分量限差 (mm)", rows.assessments, &QualityEvaluation::componentLimitMm),
         VerdictColumn(rows.assessments)});
    for (const QualityCheckItem* item : rows.items) {
        const QualityEvaluation& verdict = FirstGradeAssessment(item);
        table.Row({item->name, NumberText(std::abs(item->component1Mm)),
                   NumberText(std::abs(item->component2Mm)),
                   NumberText(std::abs(item->component3Mm)),
                   LimitValueText(verdict.componentLimitMm), QualityStatusText(verdict.status)});
    }
    if (rows.items.empty())
        table.SpanRow(emptyText);
    return table.Html();
}

} // namespace

std::string BaselineSections(const ReportedResult& part)
{
    std::string html = VectorSection(part);
    html += BaselinePrecisionSection(part);
    html += ResidualSection(part);
    html += ComponentCheckSection(part);
    html += part.Heading("无约束平差基线改正数检核");
    html +=
        CorrectionTable(part, QualityCheckKind::FreeCorrection, "v", "当前模式不适用或没有结果。");
    if (!part.IsFree()) {
        html += part.Heading("约束前后基线改正数较差检核");
        html += CorrectionTable(part, QualityCheckKind::ConstraintDifference, "dV",
                                "缺少同批基线自由网对比结果。");
    }
    return html;
}

} // namespace JqIO::Gnss

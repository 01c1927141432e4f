#include "gnss/conversion/ResultWarnings.h"
#include "gnss/report/ResultSections.h"
#include "text/NumberText.h"

namespace JqIO::Gnss {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using JqShared::FormatFixedNumber;
using std::to_string;

namespace {

std::string WarningTexts(const ReportedResult& part)
{
    std::string html;
    const auto doubts = JqAlgorithm::Gnss::FindResultDoubts(part.project, part.result);
    for (const std::string& warning : doubts.warnings)
        html += ReportWarning(warning);
    for (const std::string& statement : doubts.Statements())
        html += ReportNote(statement + "。");
    return html;
}

std::string FigureTables(const Project& project, const AdjustmentResult& result)
{
    ReportTable figures({"点数", "参与基线", "控制点配置数", "标量观测数", "未知数", "自由度",
                         "vᵀPv", "验后单位权中误差"});
    figures.Row({to_string(result.points.size()), to_string(result.baselines.size()),
                 to_string(project.controls.size()), to_string(result.observationCount),
                 to_string(result.unknownCount), to_string(result.degreesOfFreedom),
                 NumberText(result.vtpv),
                 OptionalNumberText(result.sigma0, result.degreesOfFreedom > 0)});

    const ChiSquareTest& test = result.chiSquare;
    ReportTable factors({"设置网参考因子", "建议网参考因子", "χ² 目标值", "单位权中误差比"});
    factors.Row({NumberText(project.configuredNetworkReferenceFactor),
                 OptionalNumberText(test.suggestedReferenceFactor, test.suggestedFactorValid),
                 OptionalNumberText(test.target, test.tested),
                 OptionalNumberText(test.sigmaRatio, test.suggestedFactorValid)});
    return figures.Html() + factors.Html();
}

/// Of the baselines only: repeated baselines and loops are the same for all modes.
std::string CheckCountTable(const QualityCheckSet& checks)
{
    ReportTable table({"检核类型", "数量", "合格数", "不合格数"});
    const auto addRow = [&table](const char* name, const QualityCategoryCount& count) {
        table.Row({name, to_string(count.total), to_string(count.passed), to_string(count.failed)});
    };
    QualityCategoryCount sum;
    std::string unchecked;
    for (const QualityCategoryCount& count : checks.categoryCounts) {
        if (count.category != QualityCategory::BaselineResults)
            continue;
        const char* name = CheckKindName(count.category);
        addRow(name, count);
        sum.total += count.total;
        sum.passed += count.passed;
        sum.failed += count.failed;
        if (count.notChecked > 0) {
            unchecked += unchecked.empty() ? "" : "、";
            unchecked += name + (' ' + to_string(count.notChecked)) + " 项";
        }
    }
    addRow("合计", sum);
    return table.Html() +
           (unchecked.empty() ? "" : ReportNote("未检核或不适用：" + unchecked + "。"));
}

std::string TestSection(const ReportedResult& part)
{
    const AdjustmentResult& result = part.result;
    const ChiSquareTest& test = result.chiSquare;
    const char* chiVerdict = test.suggestedFactorPassed ? "通过" : "超限";
    const char* componentVerdict = result.exceededBaselines > 0 ? "超限" : "通过";

    ReportTable table({"检验", "显著性水平", "统计量 / 数量", "临界值 / 区间", "结论"});
    table.Row({"采用建议因子后的 χ²（尺度归一化）", NumberText(test.alpha * 100) + '%',
               OptionalNumberText(test.suggestedFactorStatistic, test.suggestedFactorValid),
               test.tested ? NumberText(test.lower) + " ～ " + NumberText(test.upper) : test.note,
               test.suggestedFactorValid ? chiVerdict : "不可计算"});
    table.Row({"基线分量限差检核", "3 倍固定/比例误差",
               to_string(result.checkedBaselines) + " 条；超限 " +
                   to_string(result.exceededBaselines) + " 条 / " +
                   to_string(result.exceededComponents) + " 分量",
               "逐条按边长计算", result.checkedBaselines > 0 ? componentVerdict : "未检核"});
    return part.Heading("统计检验与基线检核") + table.Html() + "<p>固定误差 a：" +
           MillimetreText(part.project.baselineCheckFixedError) + " mm；比例误差 b：" +
           NumberText(part.project.baselineCheckProportionalErrorPpm) + " ppm。</p>" +
           ReportNote("采用建议因子后的 χ² 是尺度归一化结果；其通过不能代替基线分量检核或规范检核"
                      "结论。成果中误差为验后 1σ。");
}

std::string SevenParameterText(const T47SevenParameters& seven)
{
    const auto three = [](double x, double y, double z, int decimals) {
        return FormatFixedNumber(x, decimals) + " / " + FormatFixedNumber(y, decimals) + " / " +
               FormatFixedNumber(z, decimals);
    };
    return "<p>地心七参数（坐标框架旋转）：平移 " + three(seven.CX, seven.CY, seven.CZ, 3) +
           " m；旋转 " + three(seven.RX, seven.RY, seven.RZ, 12) + " rad；尺度差 " +
           FormatFixedNumber(seven.Km * 1e6, 3) + " ppm。</p>";
}

std::string FourParameterText(const PlaneFitParameters& fit)
{
    return "<p>平面四参数：CX=" + FormatFixedNumber(fit.CX, 3) +
           " m；CY=" + FormatFixedNumber(fit.CY, 3) + " m；旋转=" + FormatFixedNumber(fit.Ra, 12) +
           " rad；尺度=" + FormatFixedNumber(fit.Km, 9) + "。</p>";
}

std::string HeightFitText(const PlaneFitParameters& fit)
{
    constexpr std::array models = {"固定差", "平面", "二次曲面", "TGO"};
    std::string html = "<p>正常高采用";
    html += fit.Type >= 0 && fit.Type < std::ssize(models) ? models[fit.Type] : "";
    html += "高程拟合；系数 a～f：";
    for (const double coefficient : {fit.a, fit.b, fit.c, fit.d, fit.e, fit.f})
        html += JqShared::FormatCoefficient(coefficient) + "；";
    return html + "基于四参数变换前的投影坐标和目标椭球大地高。</p>";
}

std::string ConversionSections(const ReportedResult& part)
{
    const GaussProjectionSettings& plane = part.project.projection;
    const std::string html = part.Heading("空间转换参数") + SevenParameterText(plane.sevenForward) +
                             part.Heading("平面四参数") + FourParameterText(plane.forward);
    if (plane.hasHeightAnomaly)
        return html + "<p>正常高采用工程常量 h-H = " + NumberText(plane.heightAnomaly) + " m。</p>";
    if (HasTargetConversion(plane))
        return html + part.Heading("高程拟合参数") + HeightFitText(plane.forward);
    return html + "<p>未设置高程异常或高程拟合，正常高 H 留空。</p>";
}

} // namespace

std::string SummarySections(const ReportedResult& part)
{
    const QualityCheckSet& checks = part.result.qualityChecks;
    return part.Heading("overview", "平差结果汇总") + WarningTexts(part) + StandardTable(checks) +
           FigureTables(part.project, part.result) + CheckCountTable(checks) + TestSection(part) +
           (part.IsPlanar() ? ConversionSections(part) : "");
}

} // namespace JqIO::Gnss

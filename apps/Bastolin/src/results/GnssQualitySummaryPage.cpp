#include "results/GnssQualitySummaryPage.h"

#include "forms/Layouts.h"
#include "gnss/baselines/TaskParticipation.h"
#include "gnss/conversion/ResultWarnings.h"
#include "results/GnssResultSelector.h"
#include "tables/ControlPointTexts.h"
#include "tables/GnssTexts.h"

#include <QTextBrowser>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

QString Escaped(const std::string& text)
{
    return ToQString(text).toHtmlEscaped();
}

QString CategoryName(QualityCategory category)
{
    return QStringList{"基线", "重复基线", "同步环", "异步环"}.value(int(category));
}

QString HeadingHtml(const QualityCheckSet& checks)
{
    return QString(
               "<style>th,td{text-align:center;vertical-align:middle}</style><h3>质量检查</h3>"
               "<p>完整协方差参与基线定权。水平约束指当地东、北两个分量，高程约束指当地天分量。</p>"
               "<h4>%1</h4><p>选用等级：<b>%2网</b>。</p><p><b>%3</b></p>")
        .arg(Escaped(checks.standardName), Escaped(GradeLabel(checks.gradeCode)),
             Escaped(checks.summary));
}

QString CountsHtml(const std::vector<QualityCategoryCount>& counts)
{
    QString html = "<table border='1' cellspacing='0' cellpadding='5'>"
                   "<tr><th>检核类型</th><th>数量</th><th>合格数</th><th>不合格数</th></tr>";
    const auto addRow = [&](const QString& name, const QualityCategoryCount& count) {
        html += QString("<tr><td>%1</td><td>%2</td><td>%3</td><td>%4</td></tr>")
                    .arg(name, QString::number(count.total), QString::number(count.passed),
                         QString::number(count.failed));
    };
    QualityCategoryCount sum;
    for (const QualityCategoryCount& count : counts) {
        addRow(CategoryName(count.category), count);
        sum.total += count.total;
        sum.passed += count.passed;
        sum.failed += count.failed;
    }
    addRow("合计", sum);
    return html + "</table>";
}

QString UncountedHtml(const QualityCheckSet& checks,
                      const std::vector<QualityCategoryCount>& counts)
{
    QStringList unchecked;
    for (const QualityCategoryCount& count : counts)
        if (count.notChecked > 0)
            unchecked << CategoryName(count.category) + QString(" %1 项").arg(count.notChecked);
    QStringList parts;
    if (!unchecked.isEmpty())
        parts << "未检核或不适用：" + unchecked.join("、");
    if (const auto loops = std::ranges::count(checks.items, QualityCheckKind::UndeterminedLoop,
                                              &QualityCheckItem::kind))
        parts << QString("时段不明环 %1 个未归入同步环或异步环").arg(loops);
    if (!checks.complete)
        parts << "检核枚举未完成";
    return parts.isEmpty() ? QString()
                           : "<p>" + parts.join("；") + "。上述项目不计作合格或不合格。</p>";
}

/// Beside the verdict, which doesn't speak of them.
QString LeftOutHtml(const Project& project)
{
    const std::string leftOut = JqAlgorithm::Gnss::FindLeftOutBaselines(project).text;
    return leftOut.empty() ? QString() : "<p><b>" + Escaped(leftOut) + "。</b></p>";
}

QString ResultHtml(const Project& project, const AdjustmentResult& result)
{
    const ChiSquareTest& test = result.chiSquare;
    const auto estimate = [&](double value) {
        return test.suggestedFactorValid ? FormatNumberText(value) : "不可计算";
    };
    QString html =
        QString("<p>基准：%1</p><p>标量观测数：%2　未知数：%3　自由度：%4　验后总尺度：%5</p>"
                "<p>设置网参考因子：%6　建议网参考因子：%7　单位权中误差比：%8</p><ul>")
            .arg(Escaped(result.datumText), QString::number(result.observationCount),
                 QString::number(result.unknownCount), QString::number(result.degreesOfFreedom),
                 result.degreesOfFreedom < 1 ? "不可估计" : FormatNumberText(result.sigma0),
                 FormatNumberText(project.configuredNetworkReferenceFactor),
                 estimate(test.suggestedReferenceFactor), estimate(test.sigmaRatio));
    const auto doubts = JqAlgorithm::Gnss::FindResultDoubts(project, result);
    for (const std::string& warning : doubts.warnings)
        html += "<li><b>" + Escaped(warning) + "</b></li>";
    for (const std::string& statement : doubts.Statements())
        html += "<li>" + Escaped(statement) + "</li>";
    for (const std::string& note : result.notes)
        html += "<li>" + Escaped(note) + "</li>";
    html +=
        "</ul><p>基线状态采用 3√(a²+(bD)²) 分量限差。自由网比较改正数，约束模式比较约束后减自由网改正数。规范精度另按所选等级检核。</p>"
        "<h4>控制点坐标差：成果减输入 (m)</h4>";
    for (const ControlResidual& control : result.controlResiduals)
        html += QString("<p>%1 [%2]　E %3 / N %4 / U %5</p>")
                    .arg(Escaped(control.id), ControlUseText(control.use),
                         FormatNumberText(control.east), FormatNumberText(control.north),
                         FormatNumberText(control.up));
    return html;
}

QString SummaryHtml(const GnssStateController& state)
{
    const QualityCheckSet& checks =
        state.controller().QualityChecks(state.resultMode(ResultView::Quality));
    const AdjustmentResult* result = state.currentResult(ResultView::Quality);
    auto counts = checks.categoryCounts;
    std::erase_if(counts, [&](const QualityCategoryCount& count) {
        return !result && count.category == QualityCategory::BaselineResults;
    });
    return HeadingHtml(checks) + (result ? LeftOutHtml(state.project()) : "") + CountsHtml(counts) +
           UncountedHtml(checks, counts) +
           "<p>左侧分类表可逐项查看，选中一行可追溯组成基线和规范依据。</p>" +
           (result ? ResultHtml(state.project(), *result)
                   : "<p>以上为启用的原始观测检核。平差后补充对应模式的精度和改正数检核。</p>");
}

} // namespace

GnssQualitySummaryPage::GnssQualitySummaryPage(GnssContext& context)
    : GnssPage(context), m_browser(new QTextBrowser)
{
    m_browser->setObjectName("gnssQualitySummary");
    setLayout(
        Padded(Column({new GnssResultSelector(state(), ResultView::Quality), Grow(m_browser)}), 0));
}

void GnssQualitySummaryPage::refresh()
{
    if (const QString html = SummaryHtml(state()); std::exchange(m_html, html) != html)
        m_browser->setHtml(html);
}

} // namespace DuVazuVa

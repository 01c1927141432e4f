#include "gnss/report/ReportText.h"

#include "gnss/report/ReportTable.h"
#include "text/NumberText.h"

#include <cmath>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

void AppendLimit(std::string& text, const char* name, double limit)
{
    if (IsFiniteNonNegative(limit))
        text.append(text.empty() ? "" : "；").append(name).append(NumberText(limit)).append(" mm");
}

std::string JoinedLimits(const QualityEvaluation& limits, bool withSigma)
{
    std::string text;
    AppendLimit(text, "水平≤", limits.horizontalLimitMm);
    AppendLimit(text, "垂直≤", limits.verticalLimitMm);
    if (withSigma)
        AppendLimit(text, "σL≤", limits.lengthErrorLimitMm);
    return text.empty() ? NoValue : text;
}

} // namespace

void AppendEscapedHtml(std::string& html, std::string_view text)
{
    for (const char c : text) {
        switch (c) {
        case '&':
            html += "&amp;";
            break;
        case '<':
            html += "&lt;";
            break;
        case '>':
            html += "&gt;";
            break;
        case '"':
            html += "&quot;";
            break;
        default:
            html += c;
        }
    }
}

std::string EscapedHtml(std::string_view text)
{
    std::string html;
    AppendEscapedHtml(html, text);
    return html;
}

std::string ReportHeading(int level, const std::string& title)
{
    const std::string tag = 'h' + std::to_string(level);
    return '<' + tag + '>' + title + "</" + tag + '>';
}

std::string ReportSectionHeading(const std::string& anchor, const std::string& title, int level)
{
    return "<a name=\"" + anchor + "\" id=\"" + anchor + "\"></a>" + ReportHeading(level, title);
}

std::string ReportNote(const std::string& html)
{
    return "<p class=\"note\">" + html + "</p>";
}

std::string ReportWarning(const std::string& sentence)
{
    return "<p><b>" + EscapedHtml(sentence) + "。</b></p>";
}

std::string NumberText(double value, int decimals)
{
    return JqShared::FormatFixedNumber(value, decimals);
}

std::string OptionalNumberText(double value, bool exists, int decimals)
{
    return exists ? NumberText(value, decimals) : NoValue;
}

std::string MillimetreText(double metres, bool exists)
{
    return OptionalNumberText(metres * 1000, exists);
}

std::string RelativePrecisionText(double ratio, bool exists)
{
    if (!exists)
        return NoValue;
    return ratio > 0 ? "1:" + NumberText(1 / ratio, 0) : "0（估计值）";
}

bool IsFiniteNonNegative(double value)
{
    return std::isfinite(value) && value >= 0;
}

std::string LimitValueText(double limit)
{
    return OptionalNumberText(limit, IsFiniteNonNegative(limit));
}

std::string LimitText(const QualityEvaluation& limits)
{
    return JoinedLimits(limits, false);
}

std::string LimitTextWithSigma(const QualityEvaluation& limits)
{
    return JoinedLimits(limits, true);
}

const QualityEvaluation& FirstGradeAssessment(const QualityCheckItem* item)
{
    static const QualityEvaluation none;
    return item ? VerdictOf(*item) : none;
}

const char* CheckKindName(QualityCategory category)
{
    switch (category) {
    case QualityCategory::BaselineResults:
        return "基线";
    case QualityCategory::RepeatedBaselines:
        return "重复基线";
    case QualityCategory::SynchronousLoops:
        return "同步环";
    default:
        return "异步环";
    }
}

std::string StandardTable(const QualityCheckSet& checks)
{
    ReportTable table({"测量规范", "控制等级"});
    table.Row({checks.standardName, GradeLabel(checks.gradeCode) + "网"});
    return table.Html();
}

} // namespace JqIO::Gnss

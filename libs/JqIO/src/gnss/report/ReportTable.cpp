#include "gnss/report/ReportTable.h"

#include "gnss/report/ReportText.h"

#include <algorithm>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr char VerdictHeader[] = "结论";
constexpr std::string_view NotApplicable = QualityStatusText(QualityStatus::NotApplicable);

} // namespace

ReportColumn LimitColumn(const char* header, std::span<const Assessments::value_type> rows,
                         double QualityEvaluation::*limit)
{
    return {header, std::ranges::any_of(rows, IsFiniteNonNegative, limit)};
}

ReportColumn VerdictColumn(std::span<const Assessments::value_type> rows)
{
    const auto applies = [](auto* row) { return row->status != QualityStatus::NotApplicable; };
    return {VerdictHeader, rows.empty() || std::ranges::any_of(rows, applies)};
}

ReportTable::ReportTable(ReportColumnSet columns)
    : m_columns(std::move(columns)),
      m_html(R"(<table width="99%" cellspacing="0" cellpadding="5"><tr>)")
{
    for (const ReportColumn& column : m_columns)
        if (column.visible)
            m_html += "<th>" + EscapedHtml(column.header) + "</th>";
    m_html += "</tr>\n";
}

void ReportTable::Row(std::initializer_list<std::string_view> cells)
{
    m_html += "<tr>";
    for (std::size_t index = 0; const std::string_view cell : cells) {
        const ReportColumn& column = m_columns.at(index++);
        if (!column.visible)
            continue;
        m_html += "<td>";
        AppendEscapedHtml(m_html,
                          cell == NotApplicable && column.header == VerdictHeader ? NoValue : cell);
        m_html += "</td>";
    }
    m_html += "</tr>\n";
}

void ReportTable::SpanRow(std::string_view text)
{
    const auto span = std::ranges::count(m_columns, true, &ReportColumn::visible);
    m_html +=
        "<tr><td colspan=\"" + std::to_string(span) + "\">" + EscapedHtml(text) + "</td></tr>";
}

} // namespace JqIO::Gnss

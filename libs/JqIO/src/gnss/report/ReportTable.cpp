#include "gnss/report/ReportTable.h"

#include "gnss/report/ReportText.h"

#include <algorithm>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr char VerdictHeader[] = "结论";
constexpr int RowsOfGroup = 100; // even, for the stripes
constexpr std::string_view NotApplicable = QualityStatusText(QualityStatus::NotApplicable);

/// Print may break such a text over several lines. A number, a name or a verdict stays whole.
bool MayWrap(std::string_view text)
{
    constexpr int longestName = 24; // in Latin letters; a Chinese character takes two
    int width = 0;
    for (const char c : text) {
        if (c == ' ')
            return true;
        const auto byte = static_cast<unsigned char>(c);
        width += byte < 0x80 ? 1 : byte >= 0xC0 ? 2 : 0;
    }
    return width > longestName;
}

/// A text of several names: print may break it between them, but not at the hyphen of one.
void AppendNames(std::string& html, std::string_view text)
{
    while (text.find('-') != text.npos) {
        std::size_t end = text.size();
        std::size_t next = end;
        for (const std::string_view separator : {" ", "—", "、", "（"}) {
            if (const std::size_t at = text.find(separator); at < end) {
                end = at;
                next = at + separator.size();
            }
        }
        html += "<span>";
        AppendEscapedHtml(html, text.substr(0, end));
        html += "</span>";
        html += text.substr(end, next - end);
        html += "<wbr>";
        text.remove_prefix(next);
    }
    AppendEscapedHtml(html, text);
}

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
      m_html(R"(<table width="99%" cellspacing="0" cellpadding="5"><thead><tr>)")
{
    for (const ReportColumn& column : m_columns)
        if (column.visible)
            m_html += "<th>" + EscapedHtml(column.header) + "</th>";
    m_html += "</tr></thead>\n";
}

void ReportTable::Row(std::initializer_list<ReportCell> cells)
{
    BeginRow();
    for (std::size_t index = 0; const auto& [text, beyondLimit] : cells) {
        const ReportColumn& column = m_columns.at(index++);
        if (!column.visible)
            continue;
        const bool isLong = MayWrap(text);
        m_html += isLong ? "<td class=\"long\"" : "<td";
        m_html += beyondLimit ? " style=\"color:#c62828;font-weight:600\">" : ">";
        if (isLong)
            AppendNames(m_html, text);
        else
            AppendEscapedHtml(
                m_html, text == NotApplicable && column.header == VerdictHeader ? NoValue : text);
        m_html += "</td>";
    }
    m_html += "</tr>\n";
}

void ReportTable::SpanRow(std::string_view text)
{
    const auto span = std::ranges::count(m_columns, true, &ReportColumn::visible);
    BeginRow();
    m_html += "<td colspan=\"" + std::to_string(span) + "\">" + EscapedHtml(text) + "</td></tr>\n";
}

std::string ReportTable::Html() const
{
    return m_html + (m_rows > 0 ? "</tbody></table>" : "</table>");
}

/// In groups, so that a browser can take a long table piece by piece.
void ReportTable::BeginRow()
{
    if (m_rows % RowsOfGroup == 0)
        m_html += m_rows > 0 ? "</tbody><tbody>" : "<tbody>";
    ++m_rows;
    m_html += "<tr>";
}

} // namespace JqIO::Gnss

#pragma once

#include "gnss/QualityCheckRecords.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace JqIO::Gnss {

struct ReportColumn {
    ReportColumn(const char* text, bool isVisible = true) : header(text), visible(isVisible) {}
    ReportColumn(std::string text) : header(std::move(text)) {}

    std::string header;
    bool visible = true;
};

using ReportColumnSet = std::vector<ReportColumn>;

/// The evaluation of each row of a table.
using Assessments = std::vector<const JqDomain::Gnss::QualityEvaluation*>;

/// A column that is shown when some row has this limit.
ReportColumn LimitColumn(const char* header, std::span<const Assessments::value_type> rows,
                         double JqDomain::Gnss::QualityEvaluation::*limit);
/// "结论", shown unless there are rows and the standard applies to none of them.
ReportColumn VerdictColumn(std::span<const Assessments::value_type> rows);

/// One table of the report. It takes plain texts and escapes them all.
class ReportTable {
public:
    explicit ReportTable(ReportColumnSet columns);

    /// One cell for every column, the hidden ones too. The verdict "不适用" is written as a dash.
    void Row(std::initializer_list<std::string_view> cells);
    /// One cell across the table.
    void SpanRow(std::string_view text);

    std::string Html() const { return m_html + "</table>"; }

private:
    ReportColumnSet m_columns;
    std::string m_html;
};

} // namespace JqIO::Gnss

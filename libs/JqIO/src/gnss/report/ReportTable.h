#pragma once

#include "gnss/QualityCheckRecords.h"

#include <concepts>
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

/// One cell: a plain text, which the table escapes. It must outlive the row's call.
struct ReportCell {
    template <class Text>
    requires std::convertible_to<const Text&, std::string_view>
    ReportCell(const Text& plain, bool isBeyondLimit = false)
        : text(plain), beyondLimit(isBeyondLimit)
    {
    }

    std::string_view text;
    bool beyondLimit = false; // in red
};

/// One table of the report, whose column heads print repeats on every page.
class ReportTable {
public:
    explicit ReportTable(ReportColumnSet columns);

    /// One cell for every column, the hidden ones too. The verdict "不适用" is written as a dash.
    void Row(std::initializer_list<ReportCell> cells);
    /// One cell across the table.
    void SpanRow(std::string_view text);

    std::string Html() const;

private:
    void BeginRow();

    ReportColumnSet m_columns;
    std::string m_html;
    int m_rows = 0;
};

} // namespace JqIO::Gnss

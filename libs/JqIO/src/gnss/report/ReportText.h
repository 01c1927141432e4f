#pragma once

#include "gnss/QualityCheckRecords.h"

#include <string>
#include <string_view>

// The words and numbers that all chapters of the adjustment report share. Texts are UTF-8.
namespace JqIO::Gnss {

/// Stands for a figure that doesn't exist.
inline constexpr char NoValue[] = "—";

void AppendEscapedHtml(std::string& html, std::string_view text);
std::string EscapedHtml(std::string_view text);

// These three take HTML: escape what comes from the project.
std::string ReportHeading(int level, const std::string& title);
std::string ReportSectionHeading(const std::string& anchor, const std::string& title,
                                 int level = 2);
std::string ReportNote(const std::string& html);
/// The client, too, must learn what makes the numbers doubtful.
std::string ReportWarning(const std::string& sentence);

/// `FormatFixedNumber` with the decimals that most columns have.
std::string NumberText(double value, int decimals = 3);
std::string OptionalNumberText(double value, bool exists, int decimals = 3);
std::string MillimetreText(double metres, bool exists = true);
/// "1:50000" for 0.00002.
std::string RelativePrecisionText(double ratio, bool exists);

/// Whether a limit is set.
bool IsFiniteNonNegative(double value);
std::string LimitValueText(double limit);
/// "水平≤20.000 mm；垂直≤40.000 mm", as far as these are set.
std::string LimitText(const JqDomain::Gnss::QualityEvaluation& limits);
std::string LimitTextWithSigma(const JqDomain::Gnss::QualityEvaluation& limits);

/// Without an item or an evaluation: not checked, and no limits.
const JqDomain::Gnss::QualityEvaluation&
FirstGradeAssessment(const JqDomain::Gnss::QualityCheckItem* item);
const char* CheckKindName(JqDomain::Gnss::QualityCategory category);
/// The table of the survey standard and the grade.
std::string StandardTable(const JqDomain::Gnss::QualityCheckSet& checks);

} // namespace JqIO::Gnss

#pragma once

#include <optional>
#include <string_view>
#include <vector>

// Lines and fields of comma-separated instrument text, which knows no quoting. The results are
// views into the text and trimmed of ASCII white space.
namespace JqShared {

/// Splits at line feeds and drops the blank lines.
std::vector<std::string_view> SplitNonEmptyLines(std::string_view text);

/// Splits at ",". Empty fields stay, but for the one after a comma that ends the line.
std::vector<std::string_view> SplitFields(std::string_view line);

/// The finite number that is the whole text, blanks aside; else 0.
double ParseNumberOrZero(std::string_view text);

/// The finite number that the text begins with, as 1.5 in "1.5m".
std::optional<double> LeadingNumber(std::string_view text);

} // namespace JqShared

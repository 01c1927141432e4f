#pragma once

#include <string>

// Numbers as text, with a decimal point whatever the locale.
namespace JqShared {

/// Fixed decimals. What rounds to zero has no sign; what isn't finite is "—".
std::string FormatFixedNumber(double value, int decimals);

/// The same, appended: for writers of large tables.
void AppendFixedNumber(std::string& text, double value, int decimals);

/// For a factor of any size, to be noted down: nine decimals, or 1.23456789012e-09 where these
/// would show no more than a digit or two.
std::string FormatCoefficient(double value);

/// The shortest text that reads back as exactly this value.
std::string FormatShortestNumber(double value);

/// 17 significant digits, as "%.17g" writes them: 0.1 is 0.10000000000000001.
std::string FormatFullNumber(double value);

} // namespace JqShared

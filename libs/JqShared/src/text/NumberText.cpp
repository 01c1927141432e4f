#include "text/NumberText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <string_view>

namespace JqShared {
namespace {

/// Everyday values as whole numbers of their last decimal, which is twice as fast as `to_chars`.
/// False where the rounding of that product could decide the last digit.
bool AppendScaled(std::string& text, double value, int decimals)
{
    constexpr double powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10};
    if (decimals < 1 || decimals > 10)
        return false;
    const double scaled = std::abs(value) * powers[decimals];
    if (!(scaled < 1e13))
        return false;
    auto units = static_cast<std::int64_t>(scaled);
    const double rest = scaled - static_cast<double>(units);
    if (std::abs(rest - 0.5) < 0.002) // doubles below 1e13 lie less than this apart
        return false;
    units += rest > 0.5;
    const bool negative = value < 0 && units != 0;

    char buffer[24];
    char* start = std::end(buffer);
    for (int digit = 0; digit <= decimals || units != 0; ++digit, units /= 10) {
        if (digit == decimals)
            *--start = '.';
        *--start = static_cast<char>('0' + units % 10);
    }
    if (negative)
        *--start = '-';
    text.append(start, std::end(buffer) - start);
    return true;
}

} // namespace

void AppendFixedNumber(std::string& text, double value, int decimals)
{
    if (AppendScaled(text, value, decimals))
        return;
    if (!std::isfinite(value)) {
        text += "—";
        return;
    }
    char buffer[400]; // the largest double has 309 digits before the point
    const auto written = std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed,
                                       std::clamp(decimals, 0, 60));
    std::string_view digits(buffer, written.ptr);
    if (digits.front() == '-' && digits.find_first_not_of("-0.") == digits.npos)
        digits.remove_prefix(1);
    text += digits;
}

std::string FormatFixedNumber(double value, int decimals)
{
    std::string text;
    AppendFixedNumber(text, value, decimals);
    return text;
}

std::string FormatCoefficient(double value)
{
    constexpr double smallestFixed = 1e-3;
    if (value == 0 || !(std::abs(value) < smallestFixed))
        return FormatFixedNumber(value, 9);
    char buffer[32];
    return {buffer,
            std::to_chars(buffer, std::end(buffer), value, std::chars_format::scientific, 11).ptr};
}

std::string FormatShortestNumber(double value)
{
    char buffer[32];
    return {buffer, std::to_chars(buffer, std::end(buffer), value).ptr};
}

std::string FormatFullNumber(double value)
{
    char buffer[32];
    return {buffer,
            std::to_chars(buffer, std::end(buffer), value, std::chars_format::general, 17).ptr};
}

} // namespace JqShared

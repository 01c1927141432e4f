#include "text/NumberText.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

namespace JqShared {

void AppendFixedNumber(std::string& text, double value, int decimals)
{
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

std::string FormatShortestNumber(double value)
{
    char buffer[32];
    return {buffer, std::to_chars(buffer, std::end(buffer), value).ptr};
}

} // namespace JqShared

#include "text/TextFields.h"

#include "text/TextColumns.h"

#include <charconv>
#include <cmath>

namespace JqShared {
namespace {

std::vector<std::string_view> Split(std::string_view text, char separator)
{
    std::vector<std::string_view> pieces;
    for (std::size_t start = 0; start < text.size();) {
        const auto end = std::min(text.find(separator, start), text.size());
        pieces.push_back(Trimmed(text.substr(start, end - start)));
        start = end + 1;
    }
    return pieces;
}

} // namespace

std::vector<std::string_view> SplitNonEmptyLines(std::string_view text)
{
    auto lines = Split(text, '\n');
    std::erase(lines, std::string_view());
    return lines;
}

std::vector<std::string_view> SplitFields(std::string_view line)
{
    return Split(line, ',');
}

double ParseNumberOrZero(std::string_view text)
{
    return FieldAs<double>(Trimmed(text)).value_or(0);
}

std::optional<double> LeadingNumber(std::string_view text)
{
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (read.ec != std::errc() || !std::isfinite(number))
        return std::nullopt;
    return number;
}

} // namespace JqShared

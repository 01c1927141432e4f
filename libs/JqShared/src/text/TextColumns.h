#pragma once

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>

/// Fields of fixed-column and blank-separated text, as views: no string is made per line or field.
/// Only ASCII white space counts, because 0x85 and 0xA0 are parts of Chinese characters.
namespace JqShared {

constexpr bool IsSpace(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}

constexpr std::string_view Trimmed(std::string_view text)
{
    while (!text.empty() && IsSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

/// With a to z in capitals; all other bytes stay.
inline std::string AsciiUpper(std::string_view text)
{
    std::string upper(text);
    for (char& c : upper)
        if (c >= 'a' && c <= 'z')
            c = char(c - 'a' + 'A');
    return upper;
}

/// Columns `first` to `last`, counted from 1 as format descriptions do, and trimmed. What lies
/// beyond the end of the line is blank.
constexpr std::string_view Columns(std::string_view line, std::size_t first, std::size_t last)
{
    return Trimmed(line.substr(std::min(first - 1, line.size()), last - first + 1));
}

/// The first Count words; nothing when there are fewer.
template <std::size_t Count>
std::optional<std::array<std::string_view, Count>> FirstWords(std::string_view text)
{
    std::array<std::string_view, Count> words;
    auto next = text.begin();
    for (std::string_view& word : words) {
        const auto start = std::find_if_not(next, text.end(), IsSpace);
        if (start == text.end())
            return std::nullopt;
        next = std::find_if(start, text.end(), IsSpace);
        word = {start, next};
    }
    return words;
}

/// The int or finite double that is the whole of a trimmed field.
template <class Number>
std::optional<Number> FieldAs(std::string_view field)
{
    if (field.starts_with('+') && !field.starts_with("+-"))
        field.remove_prefix(1);
    Number number{};
    const char* end = field.data() + field.size();
    const auto parsed = std::from_chars(field.data(), end, number);
    if (parsed.ec != std::errc() || parsed.ptr != end || !std::isfinite(double(number)))
        return std::nullopt;
    return number;
}

} // namespace JqShared

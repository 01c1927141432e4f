#include "coordinates/CoordinateNotation.h"

#include "coordinates/CoordinateCells.h"
#include "text/TextColumns.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

/// With ASCII digits, and colons for the signs of angles.
std::string WithPlainSigns(std::string text)
{
    constexpr std::pair<std::string_view, std::string_view> signs[] = {
        {"０", "0"}, {"１", "1"}, {"２", "2"}, {"３", "3"}, {"４", "4"}, {"５", "5"}, {"６", "6"},
        {"７", "7"}, {"８", "8"}, {"９", "9"}, {"．", "."}, {"－", "-"}, {"，", ","}, {"　", " "},
        {"度", ":"}, {"分", ":"}, {"秒", ""},  {"米", "m"}, {"°", ":"},  {"′", ":"},  {"″", ""},
        {"'", ":"},  {"\"", ""},  {"º", ":"},  {"’", ":"},  {"”", ""},   {"＇", ":"}, {"＂", ""},
    };
    for (const auto& [sign, plain] : signs)
        for (auto at = text.find(sign); at != text.npos; at = text.find(sign, at + plain.size()))
            text.replace(at, sign.size(), plain);
    return std::string(JqShared::Trimmed(text));
}

bool IsDigit(char c)
{
    return c >= '0' && c <= '9';
}

/// Whether the commas can only part thousands: 3,456.7. Elsewhere 1,562 means 1.562.
bool HasThousands(std::string_view text)
{
    const std::string_view whole = text.substr(0, text.find('.'));
    if (whole.size() == text.size() && std::ranges::count(text, ',') < 2)
        return false;
    for (std::size_t i = 0; i < whole.size(); ++i)
        if ((whole[i] == ',') != (i > 0 && (whole.size() - i) % 4 == 0))
            return false;
    return true;
}

} // namespace

void MakePlain(std::string& cell)
{
    const auto isPlain = [](char c) { return IsDigit(c) || c == '.'; };
    if (std::all_of(cell.begin() + cell.starts_with('-'), cell.end(), isPlain) || // most are
        ReadAngleCell(cell, true))
        return;
    std::string text = WithPlainSigns(cell);
    if (text.size() > 1 && text.back() == 'm' && (IsDigit(text.end()[-2]) || text.end()[-2] == ' '))
        text = JqShared::Trimmed(std::string_view(text).substr(0, text.size() - 1));
    if (text.size() > 1 && std::string_view("NSEW").find(text[0]) != std::string_view::npos)
        std::ranges::rotate(text, text.begin() + 1);
    if (HasThousands(text))
        std::erase(text, ',');
    // 31-15-40.1 or 31 15 40.1, but no date
    constexpr std::size_t DigitsOfDegrees = 3;
    if (text.find_first_of("- ", 1) <= DigitsOfDegrees)
        std::replace_if(
            text.begin() + 1, text.end(), [](char c) { return c == '-' || c == ' '; }, ':');
    if (ReadAngleCell(text, true))
        cell = std::move(text);
}

} // namespace JqAlgorithm

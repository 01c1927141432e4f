#include "text/AngleText.h"

#include "text/TextColumns.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <optional>
#include <stdexcept>
#include <vector>

namespace JqShared {
namespace {

using Fields = std::vector<std::string_view>;

constexpr std::string_view AsciiBlanks = " \t\r\n";

/// Also drops the no-break and the ideographic space, which spreadsheets leave in cells.
std::string_view WithoutBlanks(std::string_view text)
{
    for (auto before = text.size() + 1; text.size() < before;) {
        before = text.size();
        for (std::string_view blank : {" ", "\t", "\r", "\n", "\u00a0", "\u3000"}) {
            if (text.starts_with(blank))
                text.remove_prefix(blank.size());
            if (text.ends_with(blank))
                text.remove_suffix(blank.size());
        }
    }
    return text;
}

std::string Replaced(std::string_view source, std::initializer_list<std::string_view> marks,
                     std::string_view replacement)
{
    std::string text(source);
    for (const auto mark : marks) {
        for (auto at = text.find(mark); at != text.npos; at = text.find(mark, at))
            text.replace(at, mark.size(), replacement);
    }
    return text;
}

std::string SymbolsToColons(std::string_view text)
{
    return Replaced(text, {"°", "º", "′", "'", "″", "\""}, ":");
}

std::string SeparatorsToColons(std::string_view text)
{
    return Replaced(SymbolsToColons(text), {"："}, ":");
}

Fields SplitAt(std::string_view text, std::string_view separators)
{
    Fields fields;
    while (true) {
        const auto end = text.find_first_of(separators);
        fields.push_back(WithoutBlanks(text.substr(0, end)));
        if (end == text.npos)
            return fields;
        text.remove_prefix(end + 1);
    }
}

Fields WithoutEmpty(Fields fields)
{
    std::erase(fields, std::string_view());
    return fields;
}

struct Dms {
    double degrees = 0;
    double minutes = 0;
    double seconds = 0;

    double Magnitude() const
    {
        return std::abs(degrees) + std::abs(minutes) / 60 + std::abs(seconds) / 3600;
    }
};

/// One to three numbers.
std::optional<Dms> ReadFields(const Fields& fields)
{
    if (fields.empty() || fields.size() > 3)
        return {};
    double values[3] = {};
    for (std::size_t i = 0; i < fields.size(); ++i) {
        if (!TryParseWholeNumber(fields[i], values[i]))
            return {};
    }
    return Dms{values[0], values[1], values[2]};
}

bool Store(const std::optional<Dms>& angle, bool negative, double& degrees)
{
    if (!angle || !std::isfinite(angle->Magnitude()))
        return false;
    degrees = negative ? -angle->Magnitude() : angle->Magnitude();
    return true;
}

/// The digits of a lenient text: hemisphere letters and every minus are gone.
struct Unsigned {
    explicit Unsigned(std::string_view source)
        : text(Replaced(source, {"E", "W", "N", "S"}, "")),
          negative(WithoutBlanks(text).starts_with('-') ||
                   source.find_first_of("SW") != source.npos)
    {
        std::erase(text, '-');
    }

    std::string text;
    bool negative;
};

/// At least three fields, of which the first three count.
bool ReadCompleteDms(Fields fields, bool negative, double& degrees)
{
    if (fields.size() < 3)
        return false;
    fields.resize(3);
    return Store(ReadFields(fields), negative, degrees);
}

/// Cuts a last N, S, E or W of either case off the text and returns its capital, else '\0'.
char TakeHemisphere(std::string_view& text)
{
    constexpr std::string_view letters = "NSEWnsew";
    const auto index = text.empty() ? letters.npos : letters.find(text.back());
    if (index == letters.npos)
        return '\0';
    text = WithoutBlanks(text.substr(0, text.size() - 1));
    return letters[index % 4];
}

bool IsNegativeHemisphere(char letter)
{
    return letter == 'S' || letter == 'W';
}

} // namespace

bool TryParseWholeNumber(std::string_view text, double& value)
{
    text.remove_prefix(std::min(text.find_first_not_of(AsciiBlanks), text.size()));
    const auto number = FieldAs<double>(text);
    value = number.value_or(value);
    return number.has_value();
}

std::string TrimAsciiWhitespace(std::string_view text)
{
    const auto first = text.find_first_not_of(AsciiBlanks);
    if (first == text.npos)
        return {};
    return std::string(text.substr(first, text.find_last_not_of(AsciiBlanks) - first + 1));
}

std::string ReplaceAngleSeparators(std::string_view text)
{
    return Replaced(text, {"°", "º", "′", "'", "’", "″", "\"", ":"}, " ");
}

bool ParseAngleText(std::string_view text, double& degrees)
{
    if (TryParseWholeNumber(WithoutBlanks(text), degrees))
        return true;
    std::string colons = SeparatorsToColons(text);
    for (std::size_t i = 1; i < colons.size(); ++i) // 31-15-40 has no sign
        if (colons[i] == '-' && colons[i - 1] >= '0' && colons[i - 1] <= '9')
            colons[i] = ':';
    const Unsigned angle(colons);
    return Store(ReadFields(WithoutEmpty(SplitAt(angle.text, ":"))), angle.negative, degrees);
}

bool ParseAngle(std::string_view text, int format, double& degrees)
{
    text = WithoutBlanks(text);
    switch (format) {
    case AngleFormat::Decimal:
        return ParseAngleText(text, degrees);
    case AngleFormat::Colons: {
        if (text.find(':') == text.npos)
            return TryParseWholeNumber(text, degrees);
        const Unsigned angle(text);
        return ReadCompleteDms(SplitAt(angle.text, ":"), angle.negative, degrees);
    }
    case AngleFormat::Packed: {
        double packed = 0;
        return TryParseWholeNumber(text, packed) &&
               Store(Dms{PackedDmsToDegrees(packed)}, packed < 0, degrees);
    }
    case AngleFormat::Symbols: {
        const Unsigned angle(SymbolsToColons(text));
        return ReadCompleteDms(WithoutEmpty(SplitAt(angle.text, ":")), angle.negative, degrees);
    }
    default:
        return false;
    }
}

bool ParseDmsAngle(std::string_view text, double& degrees)
{
    text = WithoutBlanks(text);
    const char hemisphere = TakeHemisphere(text);
    const auto withColons = SeparatorsToColons(text);
    auto fields = SplitAt(withColons, ":");
    while (!fields.empty() && fields.back().empty())
        fields.pop_back();
    const auto angle = ReadFields(fields);
    const auto isSexagesimal = [](double value) { return value >= 0 && value < 60; };
    if (!angle || !isSexagesimal(angle->minutes) || !isSexagesimal(angle->seconds))
        return false;
    const bool negative = hemisphere ? IsNegativeHemisphere(hemisphere) : text.starts_with('-');
    return Store(angle, negative, degrees);
}

bool ParseLatLonText(std::string_view text, bool isLatitude, double& degrees)
{
    text = WithoutBlanks(text);
    const char hemisphere = TakeHemisphere(text);
    if (hemisphere && (hemisphere == 'N' || hemisphere == 'S') != isLatitude)
        return false;
    const auto withBlanks = ReplaceAngleSeparators(text);
    const auto angle = ReadFields(WithoutEmpty(SplitAt(withBlanks, AsciiBlanks)));
    if (!angle || std::abs(angle->minutes) >= 60 || std::abs(angle->seconds) >= 60 ||
        angle->Magnitude() > (isLatitude ? 90 : 180))
        return false;
    return Store(angle, IsNegativeHemisphere(hemisphere) || std::signbit(angle->degrees), degrees);
}

bool IsValidCentralMeridianText(std::string_view text)
{
    constexpr std::string_view lowest = "000:00:00.00000E";
    constexpr std::string_view highest = "999:59:59.99999E";
    text = WithoutBlanks(text);
    if (text.size() != lowest.size() || text == lowest)
        return false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] < lowest[i] || text[i] > highest[i])
            return false;
    }
    return true;
}

bool ReadCentralMeridian(std::string_view text, double& degrees)
{
    return ParseDmsAngle(text, degrees) || ParseAngleText(text, degrees);
}

bool CentralMeridiansDiffer(double first, double second)
{
    return !(std::abs(first - second) <= 1e-10);
}

} // namespace JqShared

#include "text/AngleText.h"

#include "text/NumberText.h"

#include <algorithm>
#include <cmath>

namespace JqShared {
namespace {

/// The magnitude of an angle in whole numbers. They are doubles so that no input overflows.
struct Sexagesimal {
    double degrees = 0;
    double minutes = 0;
    double seconds = 0;
    double fraction = 0; ///< the decimals of the seconds
    int decimals = 0;

    bool IsWholeMinute() const { return seconds == 0 && fraction == 0; }
    bool IsZero() const { return degrees == 0 && minutes == 0 && IsWholeMinute(); }
};

/// Rounds first and divides then, so that 60″ and 60′ cannot appear.
Sexagesimal Split(double degrees, int secondDecimals)
{
    const double unitsPerSecond = std::pow(10.0, secondDecimals);
    double rest = std::round(std::abs(degrees) * (3600 * unitsPerSecond));
    const auto take = [&rest](double base) {
        const double digit = std::fmod(rest, base);
        rest = (rest - digit) / base;
        return digit;
    };
    const double fraction = take(unitsPerSecond);
    const double seconds = take(60);
    const double minutes = take(60);
    return {rest, minutes, seconds, fraction, secondDecimals};
}

std::string Padded(double whole, int width)
{
    const auto digits = FormatFixedNumber(whole, 0);
    return std::string(std::max(0, width - static_cast<int>(digits.size())), '0') + digits;
}

std::string SecondsText(const Sexagesimal& angle, int width)
{
    return Padded(angle.seconds, width) + '.' + Padded(angle.fraction, angle.decimals);
}

std::string SymbolText(const Sexagesimal& angle, int degreeWidth, int secondWidth)
{
    return Padded(angle.degrees, degreeWidth) + "°" + Padded(angle.minutes, 2) + "′" +
           SecondsText(angle, secondWidth) + "″";
}

std::string ColonText(const Sexagesimal& angle, char hemisphere)
{
    auto text =
        Padded(angle.degrees, 3) + ':' + Padded(angle.minutes, 2) + ':' + SecondsText(angle, 2);
    if (hemisphere != '\0')
        text += hemisphere;
    return text;
}

/// Composed from digits: printing the double would show 39°30′ as 39.299999999999997. The last
/// two of the 15 decimals lie below the resolution of the angle.
std::string PackedText(double degrees)
{
    const auto coarse = Split(degrees, 7);
    const auto angle = coarse.IsWholeMinute() ? coarse : Split(degrees, 9);
    return Padded(angle.degrees, 1) + '.' + Padded(angle.minutes, 2) + Padded(angle.seconds, 2) +
           Padded(angle.fraction, 9) + "00";
}

} // namespace

std::string AngleFormatName(int format)
{
    switch (format) {
    case AngleFormat::Colons:
        return "度:分:秒";
    case AngleFormat::Packed:
        return "度.分秒";
    case AngleFormat::Symbols:
        return "度°分′秒″";
    default:
        return "度.度";
    }
}

std::string FormatAngle(double degrees, int format, char hemisphere)
{
    if (!std::isfinite(degrees))
        return {};
    const std::string sign = degrees < 0 ? "-" : "";
    switch (format) {
    case AngleFormat::Decimal:
        return sign + FormatFixedNumber(std::abs(degrees), 15);
    case AngleFormat::Colons:
        return sign + ColonText(Split(degrees, 5), hemisphere);
    case AngleFormat::Packed:
        return sign + PackedText(degrees);
    case AngleFormat::Symbols:
        return sign + SymbolText(Split(degrees, 5), 3, 2);
    default:
        return {};
    }
}

std::string FormatDmsAngle(double degrees, char hemisphere)
{
    return FormatAngle(degrees, AngleFormat::Colons, hemisphere);
}

std::string FormatDms(double degrees, int degreeWidth)
{
    if (!std::isfinite(degrees))
        return "—";
    const auto angle = Split(degrees, 5);
    return (degrees < 0 && !angle.IsZero() ? "-" : "") + SymbolText(angle, degreeWidth, 2);
}

std::string FormatPackedDmsText(double packed)
{
    if (!std::isfinite(packed))
        return "—";
    const auto angle = Split(PackedDmsToDegrees(packed), 2);
    return (packed < 0 && angle.degrees > 0 ? "-" : "") + SymbolText(angle, 1, 1);
}

double PackedDmsToDegrees(double packed)
{
    constexpr double unitsPerSecond = 1e7;
    constexpr double unitsPerPackedMinute = 100 * unitsPerSecond;
    constexpr double unitsPerPackedDegree = 100 * unitsPerPackedMinute;
    const double units = std::round(std::abs(packed) * unitsPerPackedDegree);
    const double degrees = std::floor(units / unitsPerPackedDegree);
    const double belowDegree = std::fmod(units, unitsPerPackedDegree);
    const double minutes = std::floor(belowDegree / unitsPerPackedMinute);
    const double seconds = std::fmod(belowDegree, unitsPerPackedMinute) / unitsPerSecond;
    return std::copysign(degrees + minutes / 60 + seconds / 3600, packed);
}

double DegreesToPackedDms(double degrees, int secondDecimals)
{
    const auto angle = Split(degrees, secondDecimals);
    const double seconds = angle.seconds + angle.fraction / std::pow(10.0, secondDecimals);
    return std::copysign((angle.degrees * 10000 + angle.minutes * 100 + seconds) / 10000, degrees);
}

} // namespace JqShared

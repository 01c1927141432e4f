#include "gnss/GpsTime.h"

#include "Errors.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>

namespace JqDomain::Gnss {
namespace {

constexpr int SecondsPerDay = 86400;
constexpr double GpsMinusBeiDouSeconds = 14;

/// Walks through an ISO 8601 text from left to right.
class IsoText {
public:
    explicit IsoText(std::string_view text) : m_rest(text) {}

    bool AtEnd() const { return m_rest.empty(); }

    /// Passes over the next character when it is one of these.
    bool Take(std::string_view choices)
    {
        if (AtEnd() || choices.find(m_rest.front()) == std::string_view::npos)
            return false;
        m_rest.remove_prefix(1);
        return true;
    }

    void Expect(std::string_view choices) { Check(Take(choices)); }

    int Digits(int count)
    {
        int value = 0;
        for (int i = 0; i < count; ++i) {
            Check(AtDigit());
            value = value * 10 + (m_rest.front() - '0');
            m_rest.remove_prefix(1);
        }
        return value;
    }

    /// The digits after a decimal point, rounded to thousandths.
    int Milliseconds()
    {
        int tenThousandths = Digits(1) * 1000;
        for (int weight = 100; AtDigit(); weight /= 10)
            tenThousandths += Digits(1) * weight;
        return (tenThousandths + 5) / 10;
    }

    static void Check(bool valid) { Require(valid, "请输入有效 UTC 时间"); }

private:
    bool AtDigit() const { return !AtEnd() && m_rest.front() >= '0' && m_rest.front() <= '9'; }

    std::string_view m_rest;
};

double ReadDateSeconds(IsoText& text)
{
    const int year = text.Digits(4);
    text.Expect("-");
    const int month = text.Digits(2);
    text.Expect("-");
    const auto midnight = CalendarToSeconds(year, month, text.Digits(2));
    IsoText::Check(midnight.has_value());
    return midnight.value_or(0);
}

int ReadTimeOfDayMs(IsoText& text)
{
    const int hour = text.Digits(2);
    text.Expect(":");
    const int minute = text.Digits(2);
    const bool hasSeconds = text.Take(":");
    const int second = hasSeconds ? text.Digits(2) : 0;
    const int fraction = hasSeconds && text.Take(".,") ? text.Milliseconds() : 0;
    const int timeMs = ((hour * 60 + minute) * 60 + second) * 1000 + fraction;
    IsoText::Check(minute < 60 && second < 60 && timeMs <= SecondsPerDay * 1000);
    return timeMs;
}

int ReadZoneOffsetSeconds(IsoText& text)
{
    if (text.AtEnd() || text.Take("Zz"))
        return 0;
    const bool behind = text.Take("-");
    if (!behind)
        text.Expect("+");
    const int hours = text.Digits(2);
    const int minutes = text.Take(":") || !text.AtEnd() ? text.Digits(2) : 0;
    IsoText::Check(hours < 24 && minutes < 60);
    return (hours * 60 + minutes) * (behind ? -60 : 60);
}

/// ".25" for 0.25; empty when seven decimals show nothing but zeros.
std::string FractionText(double fraction)
{
    char digits[16];
    const auto written =
        std::to_chars(digits, std::end(digits), fraction, std::chars_format::fixed, 7);
    std::string text(digits + 1, written.ptr);
    text.erase(text.find_last_not_of('0') + 1);
    return text == "." ? std::string() : text;
}

} // namespace

std::optional<double> CalendarToSeconds(int year, int month, int day, int hour, int minute)
{
    if (year < 1 || year > 9999 || month < 1 || month > 12 || day < 1 || day > 31)
        return std::nullopt;
    const auto date = std::chrono::year(year) / month / day;
    if (!date.ok() || hour < 0 || hour > 23 || minute < 0 || minute > 59)
        return std::nullopt;
    const auto days = std::chrono::sys_days(date).time_since_epoch().count();
    return double(days) * SecondsPerDay + hour * 3600 + minute * 60;
}

bool IsValidGpsPeriod(double startGps, double endGps)
{
    return startGps > 0 && startGps <= endGps && std::isfinite(endGps);
}

int LeapSecondsAt(double utcSeconds)
{
    static const auto instants = [] {
        std::array<double, LeapSecondDates.size()> seconds{};
        std::ranges::transform(LeapSecondDates, seconds.begin(), [](std::string_view date) {
            IsoText text(date);
            return ReadDateSeconds(text);
        });
        return seconds;
    }();
    return int(std::ranges::upper_bound(instants, utcSeconds) - instants.begin());
}

double ObservationTimeToGps(double seconds, std::string_view timeSystem)
{
    if (timeSystem == "GPS" || timeSystem == "GAL" || timeSystem == "QZS" || timeSystem == "IRN")
        return seconds;
    if (timeSystem == "BDT")
        return seconds + GpsMinusBeiDouSeconds;
    // RINEX writes GLONASS epochs in UTC, without the three hours of Moscow time.
    if (timeSystem == "UTC" || timeSystem == "GLO")
        return seconds + LeapSecondsAt(seconds);
    ThrowRuntimeError("不支持的观测时间系统：" + std::string(timeSystem));
}

std::string GpsSecondsToUtcText(double gpsSeconds)
{
    // The table is kept in UTC, which is what we are looking for. Inside a leap second the guess
    // swings between two values, and the third round settles on the later one.
    double utc = gpsSeconds - double(LeapSecondDates.size());
    for (int round = 0; round < 3; ++round)
        utc = gpsSeconds - LeapSecondsAt(utc);
    constexpr double StartOfYear1 = -62135596800, StartOfYear10000 = 253402300800;
    if (!(utc >= StartOfYear1 && utc < StartOfYear10000))
        return {};

    using namespace std::chrono;
    const double whole = std::floor(utc);
    const sys_seconds instant{seconds(static_cast<long long>(whole))};
    const sys_days midnight = floor<days>(instant);
    const year_month_day date(midnight);
    const int second = int((instant - midnight).count());
    char text[48];
    std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02d", int(date.year()),
                  unsigned(date.month()), unsigned(date.day()), second / 3600, second / 60 % 60,
                  second % 60);
    return text + FractionText(utc - whole) + "Z";
}

double UtcTextToGpsSeconds(std::string_view text)
{
    IsoText iso(text);
    double utcMs = ReadDateSeconds(iso) * 1000;
    if (iso.Take("Tt ")) {
        utcMs += ReadTimeOfDayMs(iso);
        utcMs -= ReadZoneOffsetSeconds(iso) * 1000.0;
    }
    IsoText::Check(iso.AtEnd());
    const double utc = utcMs / 1000;
    return utc + LeapSecondsAt(utc);
}

} // namespace JqDomain::Gnss

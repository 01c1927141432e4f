#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

/// Every epoch of the GNSS program is one double: seconds since 1970-01-01 00:00:00 read on the
/// GPS time scale, good to about 0.2 µs. All functions here are pure; any thread may call them.
namespace JqDomain::Gnss {

inline constexpr int SecondsPerWeek = 604800;

/// 1980-01-06 00:00:00, the start of GPS week 0.
inline constexpr double GpsEpochSeconds = 315964800;

/// At 00:00:00 UTC of each date GPS time gains one more second on UTC.
inline constexpr std::array<std::string_view, 18> LeapSecondDates = {
    "1981-07-01", "1982-07-01", "1983-07-01", "1985-07-01", "1988-01-01", "1990-01-01",
    "1991-01-01", "1992-07-01", "1993-07-01", "1994-07-01", "1996-01-01", "1997-07-01",
    "1999-01-01", "2006-01-01", "2009-01-01", "2012-07-01", "2015-07-01", "2017-01-01"};
inline constexpr double GpsMinusUtcSeconds = LeapSecondDates.size(); ///< since the last of them

constexpr double GpsWeekToGpsSeconds(int week, double secondsOfWeek)
{
    return double(week) * SecondsPerWeek + GpsEpochSeconds + secondsOfWeek;
}

/// Whole seconds since 1970 of a calendar minute, on whatever scale it is written in.
/// Nothing when there is no such date (years 1 to 9999) or time of day.
std::optional<double> CalendarToSeconds(int year, int month, int day, int hour = 0, int minute = 0);

/// Finite, not reversed, and starting after 0, which stands for no time at all.
bool IsValidGpsPeriod(double startGps, double endGps);

/// GPS time minus UTC at a time given in UTC seconds since 1970.
int LeapSecondsAt(double utcSeconds);

/// Brings a time written in "GPS", "GAL", "QZS", "IRN", "BDT", "UTC" or "GLO" to the GPS scale.
/// Throws for any other name.
double ObservationTimeToGps(double seconds, std::string_view timeSystem);

/// "2017-01-01T00:00:00.25Z": up to seven decimals, none for a whole second. An inserted leap
/// second reads like the second after it. Empty for a time outside the years 1 to 9999.
std::string GpsSecondsToUtcText(double gpsSeconds);

/// Reads an ISO 8601 date and time to the nearest millisecond. A zone is honoured; a text without
/// one is UTC. Throws when the text is no valid time.
double UtcTextToGpsSeconds(std::string_view text);

} // namespace JqDomain::Gnss

#include "foundation/GNSSTime.h"

#include <algorithm>
#include <chrono>

namespace mostrane {
namespace {

constexpr std::int64_t DaysFrom1970To2000 = 10957;

/// UTC minus GPS time from the first day of the month on, newest first.
constexpr struct {
    int year, month, offset;
} LeapSecondTable[] = {
    {2017, 1, -18}, {2015, 7, -17}, {2012, 7, -16}, {2009, 1, -15}, {2006, 1, -14}, {1999, 1, -13},
    {1997, 7, -12}, {1996, 1, -11}, {1994, 7, -10}, {1993, 7, -9},  {1992, 7, -8},  {1991, 1, -7},
    {1990, 1, -6},  {1988, 1, -5},  {1985, 7, -4},  {1983, 7, -3},  {1982, 7, -2},  {1981, 7, -1},
};

bool HasTimeStamp(int year)
{
    return year >= 1970 && year <= 2099;
}

Epoch EpochFromCalendar(const EpochCalendar& calendar)
{
    const std::chrono::sys_days first = std::chrono::year(calendar.year) / calendar.month / 1;
    const auto days = first.time_since_epoch().count() + calendar.day - 1 - DaysFrom1970To2000;
    const Epoch minute{static_cast<std::int32_t>(days),
                       calendar.hour * 3600 + calendar.minute * 60};
    return minute.PlusSeconds(calendar.second);
}

} // namespace

Epoch EpochFromTimeStamp(const TimeStamp& stamp)
{
    const std::int64_t days = stamp.seconds / SecondsPerDay - DaysFrom1970To2000;
    Epoch epoch{static_cast<std::int32_t>(std::clamp<std::int64_t>(days, INT32_MIN, INT32_MAX)),
                static_cast<std::int32_t>(stamp.seconds % SecondsPerDay), stamp.fraction};
    epoch.Normalize();
    return epoch;
}

TimeStamp TimeStampFromEpoch(const Epoch& epoch)
{
    return {(epoch.day + DaysFrom1970To2000) * SecondsPerDay + epoch.second, epoch.fraction};
}

void GNSSTime::FromTimeStamp(const TimeStamp& time)
{
    SetEpoch(EpochFromTimeStamp(time));
}

void GNSSTime::SetCalendar(const EpochCalendar& calendar)
{
    SetEpoch(EpochFromCalendar(calendar));
}

void GNSSTime::SetWeekSecond(int gpsWeek, double seconds)
{
    SetEpoch(Epoch::FromWeekSecond(gpsWeek, seconds));
}

GNSSTime GNSSTime::Shifted(double seconds) const
{
    GNSSTime shifted;
    shifted.SetEpoch(EpochFromTimeStamp(stamp).MinusSeconds(seconds));
    return shifted;
}

GNSSTime GNSSTime::UtcToGps() const
{
    for (const auto& leap : LeapSecondTable) {
        if (year > leap.year || (year == leap.year && month >= leap.month))
            return Shifted(leap.offset);
    }
    return {};
}

TimeStamp GNSSTime::CalendarToTimeStamp(const EpochCalendar& calendar)
{
    if (!HasTimeStamp(calendar.year) || calendar.month < 1 || calendar.month > 12)
        return {};
    return TimeStampFromEpoch(EpochFromCalendar(calendar));
}

void GNSSTime::SetEpoch(const Epoch& epoch)
{
    const EpochCalendar calendar = epoch.ToCalendar();
    year = calendar.year;
    month = calendar.month;
    day = calendar.day;
    hour = calendar.hour;
    minute = calendar.minute;
    second = calendar.second;
    dayOfYear = DayOfYearFromDate(year, month, day);
    const WeekSecond gps = epoch.ToWeekSecond();
    week = gps.week;
    secondOfWeek = gps.second;
    stamp = HasTimeStamp(year) ? TimeStampFromEpoch(epoch) : TimeStamp{};
}

} // namespace mostrane

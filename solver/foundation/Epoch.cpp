#include "foundation/Epoch.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr int DaysFromGpsOriginTo2000 = 7300;

std::int64_t FloorDivide(std::int64_t value, std::int64_t divisor)
{
    return value / divisor - (value % divisor < 0 ? 1 : 0);
}

Epoch Normalized(std::int64_t days, std::int64_t seconds, double fraction)
{
    if (!(std::abs(fraction) < 1e9))
        fraction = 0;
    const double whole = std::floor(fraction);
    seconds += static_cast<std::int64_t>(whole);
    fraction -= whole;
    if (fraction > 0.999999999) {
        ++seconds;
        fraction = 0;
    }
    const std::int64_t carried = FloorDivide(seconds, SecondsPerDay);
    constexpr std::int64_t DayLimit = 10'000'000; // what the calendar of <chrono> can express
    return {static_cast<std::int32_t>(std::clamp(days + carried, -DayLimit, DayLimit)),
            static_cast<std::int32_t>(seconds - carried * SecondsPerDay), fraction};
}

} // namespace

Epoch Epoch::FromWeekSecond(int week, double secondOfWeek)
{
    const int whole = SaturatedInt(secondOfWeek);
    return Normalized(7LL * week - DaysFromGpsOriginTo2000, whole, secondOfWeek - whole);
}

WeekSecond Epoch::ToWeekSecond() const
{
    const int gpsDay = day + DaysFromGpsOriginTo2000;
    const int week = static_cast<int>(FloorDivide(gpsDay, 7));
    return {week, (gpsDay - 7 * week) * SecondsPerDay + second + fraction};
}

void Epoch::Normalize()
{
    *this = Normalized(day, second, fraction);
}

Epoch Epoch::PlusSeconds(double seconds) const
{
    const std::int64_t whole = SaturatedInt(seconds);
    return Normalized(day, second + whole, fraction + (seconds - double(whole)));
}

double ModifiedJulianDate(const Epoch& epoch)
{
    constexpr double MjdOf2000 = 51544;
    return MjdOf2000 + epoch.day + (epoch.second + epoch.fraction) / SecondsPerDay;
}

} // namespace mostrane

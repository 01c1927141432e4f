#include "foundation/GNSSTime.h"

#include <algorithm>
#include <chrono>

namespace mostrane {
namespace {

using namespace std::chrono;

constexpr std::int64_t DaysFrom1970To2000 = 10957;

/// From these days on UTC has another leap second. GPS time began in step with it in 1980.
constexpr sys_days LeapSeconds[] = {1981y / July / 1,    1982y / July / 1,    1983y / July / 1,
                                    1985y / July / 1,    1988y / January / 1, 1990y / January / 1,
                                    1991y / January / 1, 1992y / July / 1,    1993y / July / 1,
                                    1994y / July / 1,    1996y / January / 1, 1997y / July / 1,
                                    1999y / January / 1, 2006y / January / 1, 2009y / January / 1,
                                    2012y / July / 1,    2015y / July / 1,    2017y / January / 1};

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

Epoch GpsFromUtc(const Epoch& utc)
{
    const sys_days date{days(utc.day + DaysFrom1970To2000)};
    return utc.PlusSeconds(std::ranges::upper_bound(LeapSeconds, date) - std::begin(LeapSeconds));
}

} // namespace mostrane

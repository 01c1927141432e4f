#pragma once

#include "StaticSolveInterface.h"
#include "foundation/Epoch.h"

namespace mostrane {

/// The same instant in the solver's form and in that of the exported records, without loss.
Epoch EpochFromTimeStamp(const TimeStamp& stamp);
TimeStamp TimeStampFromEpoch(const Epoch& epoch);

/// One instant as calendar date, GPS week and time stamp; every setter recomputes all fields.
/// Outside 1970 to 2099 the stamp is zero.
class GNSSTime {
public:
    int year = 0, month = 0, day = 0;
    int hour = 0, minute = 0;
    double second = 0;
    int dayOfYear = 0;
    int week = 0;
    double secondOfWeek = 0;
    TimeStamp stamp{};

    GNSSTime() = default;
    explicit GNSSTime(const TimeStamp& time) { FromTimeStamp(time); }

    void FromTimeStamp(const TimeStamp& time);
    void SetCalendar(const EpochCalendar& calendar);
    void SetWeekSecond(int gpsWeek, double seconds);

    /// The instant `seconds` earlier.
    GNSSTime Shifted(double seconds) const;
    /// Reads this as UTC. All fields of the result are zero before the first leap second of 1981.
    GNSSTime UtcToGps() const;

    static TimeStamp CalendarToTimeStamp(const EpochCalendar& calendar);

private:
    void SetEpoch(const Epoch& epoch);
};

} // namespace mostrane

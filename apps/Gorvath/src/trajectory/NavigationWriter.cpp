#include "trajectory/NavigationWriter.h"

#include "gnss/GpsTime.h"
#include "trajectory/RinexText.h"

#include <cmath>
#include <span>

namespace Gorvath {
namespace {

constexpr std::size_t GlonassCount = 15;
constexpr std::size_t ToePlace = 11, WeekPlace = 21;

/// From the date, because converters write the week modulo 1024 or in another system's count.
double WeekOf(const NavigationRecord& record)
{
    using namespace JqDomain::Gnss;
    constexpr int BdsWeekZero = 1356; // in GPS weeks
    const double week =
        std::round((record.time - GpsEpochSeconds - record.values[ToePlace]) / SecondsPerWeek);
    return Systems[record.satellite.system].letter == 'C' ? week - BdsWeekZero : week;
}

void WriteRecord(TextOutput& file, NavigationRecord record)
{
    const SatelliteSystem& system = Systems[record.satellite.system];
    const bool glonass = system.letter == 'R';
    if (!glonass)
        record.values[WeekPlace] = WeekOf(record);
    const CalendarTime t = ToCalendar(std::llround(record.time));
    file.Add("%c%02d %04d %02d %02d %02d %02d %02d", system.letter, record.satellite.prn, t.year,
             t.month, t.day, t.hour, t.minute, t.second);
    const auto values = std::span(record.values).first(glonass ? GlonassCount : 31);
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (i % 4 == 3)
            file.Add("\n    ");
        file.Add("%19.12E", values[i]);
    }
    file.Add("\n");
}

void WriteKlobuchar(TextOutput& file, const char* kind, const double* values)
{
    file.Add("%s %12.4E%12.4E%12.4E%12.4E%7sIONOSPHERIC CORR\n", kind, values[0], values[1],
             values[2], values[3], "");
}

} // namespace

void WriteRinexNavigation(const QString& path, const NavigationFile& navigation)
{
    TextOutput file(path);
    file.AddHeader("     3.04           N: GNSS NAV DATA    M", "RINEX VERSION / TYPE");
    if (navigation.klobuchar) {
        WriteKlobuchar(file, "GPSA", navigation.klobuchar->data());
        WriteKlobuchar(file, "GPSB", navigation.klobuchar->data() + 4);
    }
    file.AddHeader("", "END OF HEADER");
    for (const NavigationRecord& record : navigation.records)
        WriteRecord(file, record);
    file.Close();
}

} // namespace Gorvath

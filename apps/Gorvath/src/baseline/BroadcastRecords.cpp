#include "baseline/BroadcastRecords.h"

#include "gnss/GpsTime.h"

#include <algorithm>
#include <cmath>

namespace Gorvath {
namespace {

using JqDomain::Gnss::GpsEpochSeconds;
using JqDomain::Gnss::SecondsPerWeek;

/// Files write whole numbers as decimals, and a damaged one may hold any.
int Whole(double value)
{
    return int(std::lround(std::clamp(value, -1e9, 1e9)));
}

TimeStamp StampOf(const NavigationRecord& record)
{
    const double whole = std::floor(record.time);
    return {std::int64_t(whole), record.time - whole};
}

template <class Record>
Record KeplerRecord(const NavigationRecord& record)
{
    const auto& v = record.values;
    Record out{};
    // clang-format off
    out.elements = {.prn = record.satellite.prn, .toc = StampOf(record),
                    .af0 = v[0], .af1 = v[1], .af2 = v[2],
                    .issueOfData = Whole(v[3]), .crs = v[4], .deltaN = v[5], .m0 = v[6],
                    .cuc = v[7], .e = v[8], .cus = v[9], .sqrtA = v[10],
                    .toe = v[11], .cic = v[12], .omega0 = v[13], .cis = v[14],
                    .i0 = v[15], .crc = v[16], .omega = v[17], .omegaDot = v[18],
                    .iDot = v[19]};
    // clang-format on
    // From the date, because converters write the week modulo 1024 or in the system's own count.
    out.week = Whole((record.time - GpsEpochSeconds - out.elements.toe) / SecondsPerWeek);
    out.health = Whole(v[24]);
    return out;
}

GlonassNavRecord_t GlonassRecord(const NavigationRecord& record)
{
    const auto& v = record.values;
    const int channel = Whole(v[10]); // some files write it as an unsigned byte
    // clang-format off
    return {.slot = record.satellite.prn, .time = StampOf(record),
            .clockBias = v[0], .gammaN = v[1], .frameTime = v[2],
            .x = v[3], .vx = v[4], .ax = v[5], .health = Whole(v[6]),
            .y = v[7], .vy = v[8], .ay = v[9], .channel = channel > 127 ? channel - 256 : channel,
            .z = v[11], .vz = v[12], .az = v[13], .age = Whole(v[14])};
    // clang-format on
}

} // namespace

void BroadcastRecords::Add(const NavigationRecord& record)
{
    switch (Systems[record.satellite.system].letter) {
    case 'G':
        return gps.push_back(KeplerRecord<GpsNavRecord_t>(record));
    case 'C':
        return bds.push_back(KeplerRecord<BdsNavRecord_t>(record));
    case 'E':
        return galileo.push_back(KeplerRecord<GalileoNavRecord_t>(record));
    case 'J':
        return qzss.push_back(KeplerRecord<GpsNavRecord_t>(record));
    default: // the solver doesn't look at the health of GLONASS
        if (const GlonassNavRecord_t state = GlonassRecord(record); state.health == 0)
            glonass.push_back(state);
    }
}

StaticNav_t BroadcastRecords::View()
{
    return {.count = {int(gps.size()), int(glonass.size()), int(bds.size()), int(galileo.size()),
                      int(qzss.size())},
            .records = {gps.data(), glonass.data(), bds.data(), galileo.data(), qzss.data()}};
}

} // namespace Gorvath

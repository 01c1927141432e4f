#include "recordings/ReceiverOrbits.h"

#include "gnss/GpsTime.h"
#include "recordings/ReceiverObservations.h"

#include <cmath>
#include <set>

namespace Gorvath {
namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

constexpr double BdsLag = 14; // BDS time behind GPS time
constexpr int BdsWeekZero = 1356;

/// A payload whose length was checked.
class Payload {
public:
    explicit Payload(std::string_view bytes) : m_bytes(bytes) {}

    double Real(std::size_t offset) const { return LittleEndianAt<double>(m_bytes, offset); }
    std::uint32_t Whole(std::size_t offset) const
    {
        return LittleEndianAt<std::uint32_t>(m_bytes, offset);
    }
    std::uint16_t Short(std::size_t offset) const
    {
        return LittleEndianAt<std::uint16_t>(m_bytes, offset);
    }
    std::uint8_t Byte(std::size_t offset) const { return std::uint8_t(m_bytes[offset]); }

private:
    std::string_view m_bytes;
};

/// The time with these seconds of the week that lies closest to another.
double NearestWithin(double secondsOfWeek, double time)
{
    const double start = GpsEpochSeconds + secondsOfWeek;
    return start + std::round((time - start) / SecondsPerWeek) * SecondsPerWeek;
}

double WeekOf(double time)
{
    return std::floor((time - GpsEpochSeconds) / SecondsPerWeek);
}

double SecondsOfWeek(double time)
{
    return time - GpsEpochSeconds - WeekOf(time) * SecondsPerWeek;
}

/// Eccentricity, angles and corrections stand in the same order everywhere, after the axis.
void TakeOrbit(const Payload& payload, std::size_t start, NavigationRecord& record)
{
    // Δn, M0, e, ω, Cuc, Cus, Crc, Crs, Cic, Cis, i0, rate of i, Ω0, rate of Ω
    constexpr std::size_t Places[] = {5, 6, 8, 17, 7, 9, 16, 4, 12, 14, 15, 19, 13, 18};
    for (std::size_t i = 0; i < std::size(Places); ++i)
        record.values[Places[i]] = payload.Real(start + 8 * i);
}

/// GPS, QZSS and BDS.
void TakeLegacyOrbit(const Payload& payload, double frameTime, bool bds, NavigationRecord& record)
{
    auto& v = record.values;
    const std::size_t clock = bds ? 188 : 180;
    const double ownTime = frameTime - (bds ? BdsLag : 0);
    record.time = NearestWithin(payload.Real(164), ownTime);
    for (std::size_t i = 0; i < 3; ++i)
        v[i] = payload.Real(clock + 8 * i);
    v[3] = payload.Whole(16);
    TakeOrbit(payload, 48, record);
    v[10] = std::sqrt(payload.Real(40));
    v[11] = payload.Real(32);
    v[21] = WeekOf(NearestWithin(v[11], ownTime)) - (bds ? BdsWeekZero : 0);
    v[23] = std::sqrt(payload.Real(bds ? 224 : 216));
    v[24] = payload.Whole(12);
    v[25] = payload.Real(172);
    v[26] = bds ? payload.Real(180) : payload.Whole(160);
    v[27] = payload.Real(4);
    v[28] = bds ? payload.Whole(160) : 4; // hours that the orbit was fitted to
}

/// Signal-in-space accuracy in metres.
double GalileoAccuracy(int index)
{
    if (index < 50)
        return index * 0.01;
    if (index < 75)
        return 0.5 + (index - 50) * 0.02;
    if (index < 100)
        return 1 + (index - 75) * 0.04;
    return index <= 125 ? 2 + (index - 100) * 0.16 : -1;
}

void TakeGalileoOrbit(const Payload& payload, double frameTime, NavigationRecord& record)
{
    constexpr double FromInav = 517, FromFnav = 258;
    auto& v = record.values;
    const bool inav = payload.Whole(8) == 1;
    const std::size_t clock = inav ? 176 : 148;
    record.time = NearestWithin(payload.Whole(clock), frameTime);
    for (std::size_t i = 0; i < 3; ++i)
        v[i] = payload.Real(clock + 4 + 8 * i);
    v[3] = payload.Whole(20);
    TakeOrbit(payload, 36, record);
    v[10] = payload.Real(28);
    v[11] = payload.Whole(24);
    v[20] = inav ? FromInav : FromFnav;
    v[21] = WeekOf(NearestWithin(v[11], frameTime));
    v[23] = GalileoAccuracy(payload.Byte(18));
    for (int signal = 0; signal < 3; ++signal) // validity, then health, of E1B, E5a and E5b
        v[24] += double((payload.Byte(15 + signal) & 1) << 3 * signal |
                        (payload.Byte(12 + signal) & 3) << (3 * signal + 1));
    v[25] = payload.Real(204);
    v[26] = payload.Real(212);
    v[27] = SecondsOfWeek(frameTime);
}

void TakeGlonassState(const Payload& payload, NavigationRecord& record)
{
    constexpr double MoscowLead = 10800, Day = 86400;
    const double gpsToUtc = double(std::int32_t(payload.Whole(12))) - MoscowLead;
    record.time = GpsWeekToGpsSeconds(payload.Short(6), payload.Whole(8) / 1000.0) + gpsToUtc;
    auto& v = record.values;
    v[0] = -payload.Real(100);
    v[1] = payload.Real(116);
    // The frame's start counts within a day of Moscow; RINEX wants the second of the UTC week.
    const double sent = payload.Whole(124) - MoscowLead;
    v[2] = SecondsOfWeek(sent + std::round((record.time - sent) / Day) * Day);
    for (std::size_t axis = 0; axis < 3; ++axis)
        for (std::size_t order = 0; order < 3; ++order) // position, velocity, acceleration
            v[3 + 4 * axis + order] = payload.Real(28 + 24 * order + 8 * axis) / 1000;
    constexpr std::uint32_t Unhealthy = 4;
    v[6] = payload.Whole(24) >= Unhealthy;
    v[10] = payload.Short(2) - 7;
    v[14] = payload.Whole(136);
}

/// What an ephemeris message holds, by its number in either framing.
struct OrbitMessage {
    char system;
    std::size_t size;
    int oemId;
    int nativeId;
};

constexpr OrbitMessage Messages[] = {{'G', 224, 7, 106},
                                     {'R', 144, 723, 107},
                                     {'C', 232, 1047, 108},
                                     {'E', 220, 1122, 109},
                                     {'J', 224, -1, 110}};

} // namespace

std::optional<NavigationRecord> DecodeReceiverOrbit(const RawFrame& frame)
{
    const auto message = std::ranges::find(
        Messages, frame.messageId, frame.oem ? &OrbitMessage::oemId : &OrbitMessage::nativeId);
    if (message == std::end(Messages) || frame.payload.size() != message->size)
        return std::nullopt;
    const Payload payload(frame.payload);
    const char letter = message->system;
    const int number = letter == 'R' ? payload.Short(0) : int(payload.Whole(0));
    const auto satellite = ReceiverSatellite(SystemOfLetter(letter), number);
    if (!satellite)
        return std::nullopt;

    NavigationRecord record{.satellite = *satellite};
    if (letter == 'R')
        TakeGlonassState(payload, record);
    else if (letter == 'E')
        TakeGalileoOrbit(payload, frame.timeGps, record);
    else
        TakeLegacyOrbit(payload, frame.timeGps, letter == 'C', record);

    const auto& v = record.values;
    const bool empty = letter == 'R' ? v[3] == 0 && v[7] == 0 && v[11] == 0 : v[10] == 0;
    const bool sound = std::isfinite(record.time) &&
                       std::ranges::all_of(v, [](double value) { return std::isfinite(value); });
    return sound && !empty ? std::optional(record) : std::nullopt;
}

std::vector<NavigationRecord> ReadReceiverOrbits(const std::string& path,
                                                 const std::function<void(int)>& tick)
{
    FileCursor file(path, "无法读取观测文件：");
    std::vector<NavigationRecord> records;
    std::set<std::tuple<Satellite, double, double>> seen; // with the issue, or X of GLONASS
    int count = 0;
    for (RawFrame frame; FindFrame(file, frame);) {
        if (++count % 1024 == 0)
            tick(file.Percent());
        const auto record = DecodeReceiverOrbit(frame);
        if (record && seen.emplace(record->satellite, record->time, record->values[3]).second)
            records.push_back(*record);
    }
    return records;
}

} // namespace Gorvath

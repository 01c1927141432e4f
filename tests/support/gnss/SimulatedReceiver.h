#pragma once

#include "gnss/RawFileMaker.h"
#include "simulator/SimulatedSky.h"

#include <map>

// What the solver's simulator observes, as the frames of GNS and HCN files. Link GnssSimulator.
namespace JqTest {
namespace ReceiverFrames {

using RawFileMaker::Framing;
using RawFileMaker::With;

constexpr double GpsStart = 315964800, WeekSeconds = 604800;

inline QByteArray Frame(Framing framing, int id, const TimeStamp& time, const QByteArray& payload)
{
    const double elapsed = double(time.seconds) - GpsStart + time.fraction;
    const int week = int(elapsed / WeekSeconds);
    const auto ms = std::uint32_t(std::llround((elapsed - week * WeekSeconds) * 1000));
    return RawFileMaker::Frame(framing, id, ms, payload, week);
}

inline QByteArray WithReals(QByteArray payload, int offset, std::initializer_list<double> numbers)
{
    for (const double number : numbers) {
        payload = With(payload, offset, number);
        offset += int(sizeof number);
    }
    return payload;
}

inline QByteArray WithOrbit(const QByteArray& payload, int offset, const KeplerElements_t& k)
{
    return WithReals(payload, offset,
                     {k.deltaN, k.m0, k.e, k.omega, k.cuc, k.cus, k.crc, k.crs, k.cic, k.cis, k.i0,
                      k.iDot, k.omega0, k.omegaDot});
}

inline double SecondsOfWeek(const TimeStamp& time)
{
    return std::fmod(double(time.seconds) - GpsStart, WeekSeconds);
}

/// GPS, QZSS and BDS.
inline QByteArray LegacyOrbit(const KeplerElements_t& k, bool bds)
{
    constexpr double Accuracy = 2;
    QByteArray payload = With<std::uint32_t>(QByteArray(bds ? 232 : 224, 0), 0, k.prn);
    payload = With<std::uint32_t>(payload, 16, k.issueOfData);
    payload = WithReals(payload, 32, {k.toe, k.sqrtA * k.sqrtA});
    payload = WithReals(WithOrbit(payload, 48, k), 164, {SecondsOfWeek(k.toc)});
    payload = WithReals(payload, bds ? 188 : 180, {k.af0, k.af1, k.af2});
    return WithReals(payload, bds ? 224 : 216, {Accuracy * Accuracy});
}

inline QByteArray GalileoOrbit(const KeplerElements_t& k)
{
    QByteArray payload = With<std::uint32_t>(QByteArray(220, 0), 0, k.prn);
    payload = With<std::uint32_t>(payload, 8, 1); // I/NAV
    payload[18] = 100;                            // 2 m
    payload = With<std::uint32_t>(payload, 20, k.issueOfData);
    payload = With(payload, 24, std::uint32_t(k.toe));
    payload = WithOrbit(WithReals(payload, 28, {k.sqrtA}), 36, k);
    payload = With(payload, 176, std::uint32_t(SecondsOfWeek(k.toc)));
    return WithReals(payload, 180, {k.af0, k.af1, k.af2});
}

inline QByteArray GlonassOrbit(const GlonassNavRecord_t& r)
{
    constexpr int LeapSeconds = 18;
    const double gps = double(r.time.seconds) + LeapSeconds - GpsStart;
    QByteArray payload = With<std::uint16_t>(QByteArray(144, 0), 0, r.slot + 37);
    payload = With<std::uint16_t>(payload, 2, r.channel + 7);
    payload = With<std::uint16_t>(payload, 6, int(gps / WeekSeconds));
    payload = With<std::uint32_t>(payload, 8, std::fmod(gps, WeekSeconds) * 1000);
    payload = With<std::uint32_t>(payload, 12, 10800 - LeapSeconds);
    payload = WithReals(payload, 28,
                        {r.x * 1e3, r.y * 1e3, r.z * 1e3, r.vx * 1e3, r.vy * 1e3, r.vz * 1e3,
                         r.ax * 1e3, r.ay * 1e3, r.az * 1e3, -r.clockBias});
    payload = WithReals(payload, 116, {r.gammaN});
    return With<std::uint32_t>(payload, 124, std::fmod(r.frameTime + 10800, 86400));
}

} // namespace ReceiverFrames

/// The broadcast orbits, all sent at one time. OEM boards have no message for QZSS.
inline QByteArray SimulatedOrbitFrames(const GnssSimulator::Sky& sky, RawFileMaker::Framing framing,
                                       const TimeStamp& time)
{
    using namespace ReceiverFrames;
    const GnssSimulator::Navigation all = sky.Broadcast();
    const bool oem = framing == RawFileMaker::Oem;
    QByteArray frames;
    for (const auto& record : all.gps)
        frames += Frame(framing, oem ? 7 : 106, time, LegacyOrbit(record.elements, false));
    for (const auto& record : all.bds)
        frames += Frame(framing, oem ? 1047 : 108, time, LegacyOrbit(record.elements, true));
    for (const auto& record : all.galileo)
        frames += Frame(framing, oem ? 1122 : 109, time, GalileoOrbit(record.elements));
    for (const auto& record : all.glonass)
        frames += Frame(framing, oem ? 723 : 107, time, GlonassOrbit(record));
    for (const auto& record : all.qzss)
        if (!oem)
            frames += Frame(framing, 110, time, LegacyOrbit(record.elements, false));
    return frames;
}

/// GPS L1 and L2, BDS B1I and B3I.
inline QByteArray SimulatedObservationFrames(const GnssSimulator::Sky& sky,
                                             const GnssSimulator::Receiver& receiver,
                                             RawFileMaker::Framing framing)
{
    using namespace ReceiverFrames;
    using RawFileMaker::Signal;
    const std::map<int, std::uint32_t> statuses = {
        {1, Signal(0, 0)}, {16, Signal(0, 9)}, {150, Signal(4, 0)}, {173, Signal(4, 21)}};
    const bool oem = framing == RawFileMaker::Oem;
    QByteArray frames;
    for (const EpochObs_t& epoch : sky.Observe(receiver).epochs) {
        QByteArray records;
        for (const SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount))
            for (const SignalObs_t& signal :
                 std::span(satellite.signalSlots, satellite.signalCount)) {
                const auto status = statuses.find(signal.code);
                if (status == statuses.end())
                    continue;
                QByteArray record =
                    With<std::uint16_t>(QByteArray(oem ? 44 : 40, 0), oem ? 0 : 2, satellite.prn);
                record = With(With(record, 4, signal.range), oem ? 16 : 12, -signal.phase);
                records += With(record, oem ? 40 : 36, status->second);
            }
        const auto count = std::uint32_t(records.size() / (oem ? 44 : 40));
        frames +=
            Frame(framing, oem ? 43 : 12, epoch.time, With(QByteArray(4, 0), 0, count) + records);
    }
    return frames;
}

} // namespace JqTest

#pragma once

#include "simulator/SimulatedSky.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <ctime>
#include <string>

// What the solver's simulator observes, as RINEX 3.04. Link GnssSimulator.
namespace JqTest {
namespace RinexText {

std::string Format(const char* format, auto... values)
{
    char text[128];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

inline std::string HeaderLine(std::string content, const char* label)
{
    content.resize(60, ' ');
    return content + label + '\n';
}

inline char Letter(unsigned system)
{
    return "GRCEJ"[std::countr_zero(system)];
}

/// The format takes year to minute as integers, then the seconds.
inline std::string Time(const char* format, const TimeStamp& stamp)
{
    const std::time_t seconds = stamp.seconds;
    std::tm t{};
    gmtime_r(&seconds, &t);
    return Format(format, t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min,
                  t.tm_sec + stamp.fraction);
}

inline std::vector<GnssSimulator::SignalInfo> Tracked(const GnssSimulator::Receiver& receiver,
                                                      unsigned system)
{
    std::vector<GnssSimulator::SignalInfo> tracked;
    for (const auto& info : GnssSimulator::Signals())
        if (info.system == system && (receiver.signalMask & info.signal))
            tracked.push_back(info);
    return tracked;
}

inline std::string SatelliteLine(const SatelliteObs_t& satellite,
                                 const GnssSimulator::Receiver& receiver)
{
    std::string line = Format("%c%02d", Letter(satellite.system), satellite.prn);
    for (const auto& info : Tracked(receiver, satellite.system)) {
        const auto* slot = std::ranges::find(satellite.signalSlots, info.code, &SignalObs_t::code);
        line += slot == std::end(satellite.signalSlots)
                    ? std::string(32, ' ')
                    : Format("%14.3f  %14.3f  ", slot->range, slot->phase);
    }
    return line.erase(line.find_last_not_of(' ') + 1) + '\n';
}

inline std::string Record(char letter, int prn, const TimeStamp& time,
                          std::initializer_list<double> numbers)
{
    std::string text = Format("%c%02d", letter, prn) + Time(" %d %02d %02d %02d %02d %02.0f", time);
    int field = 1;
    for (const double number : numbers)
        text += (field++ % 4 == 0 ? "\n    " : "") + Format("%19.12E", number);
    return text + '\n';
}

std::string KeplerRecords(char letter, const auto& records)
{
    std::string text;
    for (const auto& record : records) {
        const KeplerElements_t& k = record.elements;
        // clang-format off
        text += Record(letter, k.prn, k.toc, {k.af0, k.af1, k.af2,
            double(k.issueOfData), k.crs, k.deltaN, k.m0,
            k.cuc, k.e, k.cus, k.sqrtA,
            k.toe, k.cic, k.omega0, k.cis,
            k.i0, k.crc, k.omega, k.omegaDot,
            k.iDot, letter == 'E' ? 517.0 : 0.0, double(record.week), 0,
            2, double(record.health), 0, 0,
            record.transmissionTime, 0});
        // clang-format on
    }
    return text;
}

} // namespace RinexText

/// The header's position is a few metres off, as a receiver's own is, unless the mark is known.
inline std::string SimulatedObservationFile(const GnssSimulator::Sky& sky,
                                            const GnssSimulator::Receiver& receiver,
                                            const std::string& station, bool knownMark = false)
{
    using namespace RinexText;
    const auto epochs = sky.Observe(receiver).epochs;
    const double turn = receiver.seed;
    const GnssSimulator::NorthEastUp error{2 * std::cos(turn), 2 * std::sin(turn), 1.5};
    const auto p = knownMark ? receiver.mark.position : receiver.mark.Offset(error).position;
    std::string text =
        HeaderLine("     3.04           OBSERVATION DATA    M", "RINEX VERSION / TYPE") +
        HeaderLine("GnssSimulator", "PGM / RUN BY / DATE") +
        HeaderLine("Simulated: no real survey", "COMMENT") + HeaderLine(station, "MARKER NAME") +
        HeaderLine(Format("%-20uSIMULATED", receiver.seed), "REC # / TYPE / VERS") +
        HeaderLine(Format("%-20uSIMULATED", receiver.seed), "ANT # / TYPE") +
        HeaderLine(Format("%14.4f%14.4f%14.4f", p.x, p.y, p.z), "APPROX POSITION XYZ") +
        HeaderLine(Format("%14.4f%14.4f%14.4f", receiver.antennaHeight, 0.0, 0.0),
                   "ANTENNA: DELTA H/E/N");
    for (unsigned system = 1; system <= GnssSimulator::Qzss; system <<= 1) {
        const auto tracked = Tracked(receiver, system & sky.scenario().systems);
        std::string types = Format("%c%5zu", Letter(system), 2 * tracked.size());
        for (const auto& info : tracked)
            types += Format(" C%s L%s", info.rinexCode, info.rinexCode);
        if (!tracked.empty())
            text += HeaderLine(types, "SYS / # / OBS TYPES");
    }
    text += HeaderLine(Format("%10.3f", receiver.interval), "INTERVAL") +
            HeaderLine(Time("%6d%6d%6d%6d%6d%13.7f     GPS", epochs.front().time),
                       "TIME OF FIRST OBS") +
            HeaderLine("", "END OF HEADER");
    for (const EpochObs_t& epoch : epochs) {
        text += Time("> %d %02d %02d %02d %02d%11.7f", epoch.time) +
                Format("  0%3u\n", epoch.satelliteCount);
        for (const SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount))
            text += SatelliteLine(satellite, receiver);
    }
    return text;
}

inline std::string SimulatedNavigationFile(const GnssSimulator::Sky& sky)
{
    using namespace RinexText;
    const GnssSimulator::Navigation all = sky.Broadcast();
    std::string text =
        HeaderLine("     3.04           N: GNSS NAV DATA    M", "RINEX VERSION / TYPE") +
        HeaderLine("GnssSimulator", "PGM / RUN BY / DATE") +
        HeaderLine("Simulated: no real orbits", "COMMENT") + HeaderLine("", "END OF HEADER") +
        KeplerRecords('G', all.gps) + KeplerRecords('C', all.bds) +
        KeplerRecords('E', all.galileo) + KeplerRecords('J', all.qzss);
    for (const GlonassNavRecord_t& r : all.glonass)
        text += Record('R', r.slot, r.time,
                       {r.clockBias, r.gammaN, r.frameTime, r.x, r.vx, r.ax, 0, r.y, r.vy, r.ay,
                        double(r.channel), r.z, r.vz, r.az, 0});
    return text;
}

} // namespace JqTest

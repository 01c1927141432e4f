#include "stages/NavigationLoader.h"

#include "foundation/GNSSTime.h"
#include "foundation/StaticEph.h"

#include <algorithm>
#include <span>

namespace mostrane {
namespace {

template <class Record>
std::span<const Record> Records(const Record* records, int count)
{
    return {records, records && count > 0 ? std::size_t(count) : 0};
}

KeplerNav KeplerRecord(const KeplerElements_t& in, const Epoch& toe, int health)
{
    // clang-format off
    return {.referenceTime = toe, .satellite = in.prn, .health = health,
            .toc = GNSSTime(in.toc).secondOfWeek, .af0 = in.af0, .af1 = in.af1, .af2 = in.af2,
            .crs = in.crs, .deltaN = in.deltaN, .m0 = in.m0,
            .cuc = in.cuc, .e = in.e, .cus = in.cus, .sqrtA = in.sqrtA,
            .toe = in.toe, .cic = in.cic, .omega0 = in.omega0, .cis = in.cis,
            .i0 = in.i0, .crc = in.crc, .omega = in.omega, .omegaDot = in.omegaDot,
            .iDot = in.iDot};
    // clang-format on
}

/// GPS, QZSS and Galileo, whose week field counts GPS weeks.
template <class Record>
KeplerNav KeplerRecord(const Record& in)
{
    return KeplerRecord(in.elements, Epoch::FromWeekSecond(in.week, in.elements.toe), in.health);
}

KeplerNav BdsRecord(const BdsNavRecord_t& in)
{
    const int week = GNSSTime(in.elements.toc).week;
    return KeplerRecord(in.elements, Epoch::FromWeekSecond(week, in.elements.toe), in.health);
}

GLONav GlonassRecord(const GlonassNavRecord_t& in)
{
    return {.referenceTime = EpochFromTimeStamp(GNSSTime(in.time).UtcToGps().stamp),
            .satellite = in.slot,
            .channel = in.channel,
            .tauN = -in.clockBias,
            .gammaN = in.gammaN,
            .position = {in.x, in.y, in.z},
            .velocity = {in.vx, in.vy, in.vz},
            .acceleration = {in.ax, in.ay, in.az}};
}

void LoadPreciseSamples(std::span<const PreciseSample_t> samples, int count)
{
    for (const PreciseSample_t& sample : samples.first(std::clamp(count, 0, int(samples.size())))) {
        const auto [system, prn] = sample.satellite;
        if (system != SystemBds3) {
            PreciseEphemeris::AddSample(SatNo(system, prn), EpochFromTimeStamp(sample.time),
                                        XYZPosition(sample.position), sample.clock);
        }
    }
}

} // namespace

void LoadNavigation(const StaticNav_t& nav, bool withPreciseSamples)
{
    for (const auto& record : Records(nav.records.gps, nav.count[0]))
        BrdcEphG::AddRecord(KeplerRecord(record));
    for (const auto& record : Records(nav.records.glonass, nav.count[1]))
        BrdcEphR::AddRecord(GlonassRecord(record));
    for (const auto& record : Records(nav.records.bds, nav.count[2]))
        BrdcEphC::AddRecord(BdsRecord(record));
    for (const auto& record : Records(nav.records.galileo, nav.count[3]))
        BrdcEphE::AddRecord(KeplerRecord(record));
    for (const auto& record : Records(nav.records.qzss, nav.count[4]))
        BrdcEphJ::AddRecord(KeplerRecord(record));
    if (!withPreciseSamples)
        return;
    for (const PreciseBlock_t& block : Records(nav.preciseBlocks, nav.preciseBlockCount)) {
        LoadPreciseSamples(block.gps, block.gpsCount);
        LoadPreciseSamples(block.glonass, block.glonassCount);
        LoadPreciseSamples(block.bds, block.bdsCount);
        LoadPreciseSamples(block.galileo, block.galileoCount);
    }
}

} // namespace mostrane

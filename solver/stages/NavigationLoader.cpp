#include "stages/NavigationLoader.h"

#include "foundation/GNSSTime.h"
#include "foundation/StaticEph.h"
#include "stages/CallerArrays.h"

namespace mostrane {
namespace {

KeplerNav KeplerRecord(const KeplerElements_t& in, const Epoch& toe, int health)
{
    const WeekSecond toc = EpochFromTimeStamp(in.toc).ToWeekSecond();
    // clang-format off
    return {.referenceTime = toe, .satellite = in.prn, .health = health,
            .toc = toc.second, .af0 = in.af0, .af1 = in.af1, .af2 = in.af2,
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
    const int week = EpochFromTimeStamp(in.elements.toc).ToWeekSecond().week;
    return KeplerRecord(in.elements, Epoch::FromWeekSecond(week, in.elements.toe), in.health);
}

GLONav GlonassRecord(const GlonassNavRecord_t& in)
{
    return {.referenceTime = GpsFromUtc(EpochFromTimeStamp(in.time)),
            .satellite = in.slot,
            .channel = in.channel,
            .tauN = -in.clockBias,
            .gammaN = in.gammaN,
            .position = {in.x, in.y, in.z},
            .velocity = {in.vx, in.vy, in.vz},
            .acceleration = {in.ax, in.ay, in.az}};
}

void LoadPreciseSamples(std::span<const PreciseSample_t> samples)
{
    for (const PreciseSample_t& sample : samples) {
        const auto [system, prn] = sample.satellite;
        if (system != SystemBds3) {
            PreciseEphemeris::AddSample(SatNo(system, prn), EpochFromTimeStamp(sample.time),
                                        XYZPosition(sample.position), sample.clock);
        }
    }
}

} // namespace

bool HasOrbits(const StaticNav_t& nav, bool precise)
{
    if (precise)
        return !Records(nav.preciseBlocks, nav.preciseBlockCount).empty();
    const auto holds = [&](const auto* records, int system) {
        return !Records(records, nav.count[system]).empty();
    };
    const auto& [gps, glonass, bds, galileo, qzss] = nav.records;
    return holds(gps, 0) || holds(glonass, 1) || holds(bds, 2) || holds(galileo, 3) ||
           holds(qzss, 4);
}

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
        LoadPreciseSamples(Filled(block.gps, block.gpsCount));
        LoadPreciseSamples(Filled(block.glonass, block.glonassCount));
        LoadPreciseSamples(Filled(block.bds, block.bdsCount));
        LoadPreciseSamples(Filled(block.galileo, block.galileoCount));
    }
}

} // namespace mostrane

#include "foundation/ZDObsData.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr double LowestGlonassElevation = 0.44;

bool HasSignal(const ZDSatellite& satellite, int slot)
{
    return satellite.code[slot] > 0 && satellite.phase[slot] != 0;
}

bool IsEnabled(int sat, const SatelliteOptions& options)
{
    return options.systemEnabled[SystemSlot(SatSys(sat) == SystemBds3 ? SatNo(SystemBds, 1) : sat)];
}

double ElevationMask(int sat, const SatelliteOptions& options)
{
    return SatSys(sat) == SystemGlonass ? std::max(options.elevationMask, LowestGlonassElevation)
                                        : options.elevationMask;
}

} // namespace

int SatelliteOptions::SecondSlot(int sat) const
{
    constexpr int B3ISlot = 2;
    switch (SatSys(sat)) {
    case SystemBds:
        return BdsPrn(sat) > LastBds2Prn ? B3ISlot : bdsSecondSlot;
    case SystemGalileo:
        return galileoSecondSlot;
    default:
        return 1;
    }
}

void ZDObsData::SetObservations(const Epoch& time, std::span<const SatelliteSignals> observations)
{
    epoch = time;
    m_satellites.clear();
    for (const auto& measured :
         observations.first(std::min(observations.size(), MaxInputSatellites))) {
        if (SatSys(measured.sat) == SystemNone)
            continue;
        Store(measured.sat, measured, 0, FrequencySlotCount);
        if (SatSys(measured.sat) == SystemBds && BdsPrn(measured.sat) > LastBds2Prn)
            Store(SatNo(SystemBds3, BdsPrn(measured.sat) - LastBds2Prn), measured, 3, 2);
    }
    std::ranges::sort(m_satellites, {}, &ZDSatellite::sat);
    IndexSatellites();
}

void ZDObsData::Store(int sat, const SatelliteSignals& measured, int firstValue, int valueCount)
{
    ZDSatellite satellite{.sat = sat};
    bool observed = false;
    for (int slot = 0; slot < valueCount; ++slot) {
        const double code = measured.code[firstValue + slot];
        const double phase = measured.phase[firstValue + slot];
        satellite.code[slot] = std::isfinite(code) && code > 0 ? code : 0;
        satellite.phase[slot] = std::isfinite(phase) ? phase : 0;
        observed = observed || HasSignal(satellite, slot);
    }
    if (!observed)
        return;
    const auto earlier = std::ranges::find(m_satellites, sat, &ZDSatellite::sat);
    if (earlier != m_satellites.end())
        *earlier = satellite;
    else
        m_satellites.push_back(satellite);
}

bool ZDObsData::ComputeSatellites(const XYZPosition& receiver, const SatelliteOptions& options)
{
    for (IList& band : bandSatellites)
        band.clear();
    const LocalFrame frame(receiver.ToBLH());
    bool dualFrequency = false;
    for (ZDSatellite& satellite : m_satellites) {
        const int sat = satellite.sat;
        if (!IsEnabled(sat, options) || !LocateSatellite(satellite, options.usePreciseEphemeris))
            continue;
        const XYZPosition sight = satellite.satPosition - receiver;
        satellite.azimuthElevation = frame.Direction(sight);
        satellite.geometricRange = sight.Length();
        satellite.rangeModel = RangeModel(receiver, satellite.satPosition, satellite.geometricRange,
                                          satellite.satClock);
        satellite.sinElevation = frame.up.Dot(sight) / satellite.geometricRange;
        satellite.relativity =
            RelativisticCorrection(receiver, satellite.satPosition, satellite.satVelocity);
        if (!(satellite.azimuthElevation.elevation >= ElevationMask(sat, options)) ||
            !std::isfinite(satellite.relativity))
            continue;
        for (int slot = 0; slot < FrequencySlotCount; ++slot) {
            if (!HasSignal(satellite, slot))
                continue;
            bandSatellites[slot].push_back(sat);
            if (slot == options.SecondSlot(sat) && HasSignal(satellite, 0))
                dualFrequency = true;
        }
    }
    return dualFrequency;
}

/// The code tells the time of transmission by the satellite's clock, whatever the receiver's clock
/// is off; the satellite's clock offset then leads to GPS time.
bool ZDObsData::LocateSatellite(ZDSatellite& satellite, bool precise)
{
    // Both views of a BDS satellite share one time of transmission; the BDS-3 one comes later.
    const ZDSatellite& twin = (*this)[SatNo(SystemBds, BdsPrn(satellite.sat))];
    if (SatSys(satellite.sat) == SystemBds3 && twin.geometricRange > 0) {
        satellite.satPosition = twin.satPosition;
        satellite.satVelocity = twin.satVelocity;
        satellite.satClock = twin.satClock;
        return true;
    }

    const double code = *std::ranges::find_if(satellite.code, [](double c) { return c > 0; });
    const Epoch bySatelliteClock = epoch.MinusSeconds(code / SpeedOfLight);

    // Real clocks are off by milliseconds. Over so short a time the orbit is straight to some
    // micrometres, alike at both receivers, which saves evaluating it once more.
    constexpr double StraightFor = 0.01;
    double assumedClock = 0;
    for (int round = 0; round < 10; ++round) {
        const auto state =
            m_orbits.At(bySatelliteClock.MinusSeconds(assumedClock), satellite.sat, precise);
        if (!state)
            return false;
        const double rest = assumedClock - state->clock;
        assumedClock = state->clock;
        if (std::abs(rest) > StraightFor)
            continue;
        satellite.satVelocity = state->velocity;
        satellite.satPosition = state->position + satellite.satVelocity * rest;
        satellite.satClock = state->clock;
        satellite.glonassChannel = state->glonassChannel;
        return true;
    }
    return false;
}

double RangeModel(const XYZPosition& receiver, const XYZPosition& satellite, double distance,
                  double clock)
{
    return distance - SpeedOfLight * clock +
           EarthRotationRate / SpeedOfLight * (satellite.X * receiver.Y - satellite.Y * receiver.X);
}

double RelativisticCorrection(const XYZPosition& receiver, const XYZPosition& satellite,
                              const XYZPosition& velocity)
{
    constexpr double TwiceGm = 7.97201e14;
    const double radii = satellite.Length() + receiver.Length();
    const double range = (satellite - receiver).Length();
    return -2 * satellite.Dot(velocity) / SpeedOfLight -
           TwiceGm / Square(SpeedOfLight) * std::log((radii + range) / (radii - range));
}

} // namespace mostrane

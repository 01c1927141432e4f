#include "foundation/ZDObsData.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {
namespace {

constexpr double LowestGlonassElevation = 0.44;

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

void ZDObsData::SetObservations(const Epoch& time, std::span<const SatelliteSignals> observations)
{
    epoch = time;
    m_satellites.clear();
    for (const auto& measured :
         observations.first(std::min(observations.size(), MaxInputSatellites)))
        Store(measured);
}

void ZDObsData::Store(const SatelliteSignals& measured)
{
    ZDSatellite satellite{{.sat = measured.sat}};
    for (int carrier = 0; carrier < CarrierCount; ++carrier) {
        const double code = measured.code[carrier], phase = measured.phase[carrier];
        satellite.code[carrier] = std::isfinite(code) && code > 0 ? code : 0;
        satellite.phase[carrier] = std::isfinite(phase) ? phase : 0;
    }
    if (SatSys(measured.sat) == SystemNone || !(satellite.Has(0) || satellite.Has(1)))
        return;
    const auto place = std::ranges::lower_bound(m_satellites, measured.sat, {}, &ZDSatellite::sat);
    if (place != m_satellites.end() && place->sat == measured.sat)
        *place = satellite;
    else
        m_satellites.Insert(place, satellite);
}

bool ZDObsData::ComputeSatellites(const XYZPosition& receiver, const SatelliteOptions& options)
{
    const LocalFrame frame(receiver.ToBLH());
    bool dualFrequency = false;
    for (ZDSatellite& satellite : m_satellites) {
        const int sat = satellite.sat;
        if (!IsEnabled(sat, options) || !LocateSatellite(satellite, options.usePreciseEphemeris))
            continue;
        const XYZPosition sight = satellite.satPosition - receiver;
        satellite.azimuthElevation = frame.Direction(sight);
        satellite.geometricRange = sight.Length();
        satellite.rangeModel =
            RangeModel(receiver, satellite.satPosition, satellite.geometricRange) -
            SpeedOfLight * satellite.satClock;
        satellite.sinElevation = frame.up.Dot(sight) / satellite.geometricRange;
        satellite.relativity =
            RelativisticCorrection(receiver, satellite.satPosition, satellite.satVelocity);
        if (!(satellite.azimuthElevation.elevation >= ElevationMask(sat, options)) ||
            !std::isfinite(satellite.relativity))
            continue;
        satellite.tracked = {satellite.Has(0), satellite.Has(1)};
        dualFrequency |= satellite.tracked[0] && satellite.tracked[1];
    }
    return dualFrequency;
}

/// The code tells the time of transmission by the satellite's clock, whatever the receiver's clock
/// is off; the satellite's clock offset then leads to GPS time.
bool ZDObsData::LocateSatellite(ZDSatellite& satellite, bool precise)
{
    // Both views of a BDS satellite share one time of transmission; the BDS-3 one comes later.
    if (SatSys(satellite.sat) == SystemBds3) {
        const ZDSatellite& twin = (*this)[SatNo(SystemBds, BdsPrn(satellite.sat))];
        if (twin.geometricRange > 0) {
            satellite.satPosition = twin.satPosition;
            satellite.satVelocity = twin.satVelocity;
            satellite.satClock = twin.satClock;
            return true;
        }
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

double RangeModel(const XYZPosition& receiver, const XYZPosition& satellite, double distance)
{
    return distance +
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

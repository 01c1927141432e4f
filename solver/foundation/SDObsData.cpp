#include "foundation/SDObsData.h"

#include "foundation/SolutionRecords.h"
#include "foundation/SolverNumbers.h"

#include <iterator>
#include <utility>

namespace mostrane {
namespace {

Epoch MeanToTheSecond(const Epoch& a, const Epoch& b)
{
    Epoch mean = b.PlusSeconds(Epoch::DiffSeconds(a, b) / 2 + 0.5);
    mean.fraction = 0;
    return mean;
}

SDSatellite Difference(const ZDSatellite& rover, const ZDSatellite& base)
{
    SDSatellite result{.sat = std::int16_t(rover.sat),
                       .glonassChannel = std::int16_t(rover.glonassChannel),
                       .satPosition = rover.satPosition,
                       .satClock = rover.satClock,
                       .baseRange = base.rangeModel,
                       .sinBaseElevation = float(base.sinElevation),
                       .relativity = float(rover.relativity - base.relativity),
                       .roverAzEl = rover.azimuthElevation,
                       .baseAzEl = base.azimuthElevation};
    for (int slot = 0; slot < FrequencySlotCount; ++slot) {
        if (rover.code[slot] == 0 || base.code[slot] == 0)
            continue;
        result.code[slot] = float(rover.code[slot] - base.code[slot]);
        if (rover.phase[slot] != 0 && base.phase[slot] != 0)
            result.phase[slot] = rover.phase[slot] - base.phase[slot];
    }
    return result;
}

SatModel WithAtmosphere(SatModel model, double k, double tropoDelay, bool ionosphereFree)
{
    model.tropoDelay = tropoDelay;
    if (ionosphereFree)
        model.ionoDelay = 0;
    model.value += tropoDelay - k * model.ionoDelay;
    return model;
}

double GptDelay(const StationModel& station, double sinElevation)
{
    return sinElevation > 0 ? station.gptZenithDelay / sinElevation : 0;
}

double GradientMapping(double elevation)
{
    return 1 / (Square(std::sin(elevation)) / std::cos(elevation) + 0.0032);
}

} // namespace

void SDObsData::FromZeroDifferences(const ZDObsData& rover, const ZDObsData& base)
{
    epoch = MeanToTheSecond(rover.epoch, base.epoch);
    m_followedRover.reset();
    m_satellites.clear();
    m_satellites.reserve(std::min(rover.satellites().count(), base.satellites().count()));
    for (const ZDSatellite& satellite : rover.satellites()) {
        if (base.Has(satellite.sat))
            m_satellites.push_back(Difference(satellite, base[satellite.sat]));
    }
    IndexSatellites();
    for (int slot = 0; slot < FrequencySlotCount; ++slot) {
        bandSatellites[slot].clear();
        bandSatellites[slot].reserve(rover.bandSatellites[slot].count());
        std::ranges::set_intersection(rover.bandSatellites[slot], base.bandSatellites[slot],
                                      std::back_inserter(bandSatellites[slot]));
    }
}

/// Directions and ionosphere cost most of the model, and a metre changes the delay by a
/// micrometre: they are kept until the rover has moved that far.
void SDObsData::FollowRover(const StationPair& stations)
{
    const StationModel& rover = stations.rover();
    if (m_followedRover) {
        const XYZPosition moved = rover.position - *m_followedRover;
        if (moved.Dot(moved) < 1)
            return;
    }
    m_followedRover = rover.position;
    const double second = epoch.ToWeekSecond().second;
    std::array<bool, MaxSatellite + 1> done{};
    for (const IList& band : bandSatellites) {
        for (const int sat : band) {
            if (std::exchange(done[sat], true))
                continue;
            SDSatellite& s = (*this)[sat];
            s.roverAzEl = rover.frame.Direction(s.satPosition - rover.position);
            s.ionoDelay = float(
                KlobucharDelay(stations.klobuchar(), rover.geodetic, second, s.roverAzEl) -
                KlobucharDelay(stations.klobuchar(), stations.base().geodetic, second, s.baseAzEl));
        }
    }
}

SatModel SDObsData::ModelInVacuum(int sat, const StationPair& stations)
{
    FollowRover(stations);
    const SDSatellite& s = (*this)[sat];
    const StationModel& rover = stations.rover();
    const XYZPosition vector = rover.position - s.satPosition;
    const double distance = vector.Length();
    const XYZPosition unit = vector * (1 / distance);
    const double range =
        RangeModel(rover.position, s.satPosition, distance, s.satClock) - s.baseRange;
    return {.value = range - s.relativity,
            .lineOfSight = unit,
            .rangeModel = range,
            .ionoDelay = s.ionoDelay,
            .sinRoverElevation = -rover.frame.up.Dot(unit),
            .sinBaseElevation = s.sinBaseElevation};
}

SatModel SDObsData::ComputeSatModel(double k, int sat, const StationPair& stations)
{
    const SatModel model = ModelInVacuum(sat, stations);
    const double delay = stations.rover().surface.TropoDelay(tropoModel, model.sinRoverElevation) -
                         stations.base().surface.TropoDelay(tropoModel, model.sinBaseElevation);
    return WithAtmosphere(model, k, delay, false);
}

SatModel SDObsData::ComputeSatModelGpt(int mode, double k, int sat, StationPair& stations)
{
    stations.FollowDate(epoch);
    const SatModel model = ModelInVacuum(sat, stations);
    const double delay = GptDelay(stations.rover(), model.sinRoverElevation) -
                         GptDelay(stations.base(), model.sinBaseElevation);
    return WithAtmosphere(model, k, delay, mode == ModeLc);
}

SatModel SDObsData::ComputeSatModelGmf(int mode, double k, int sat, StationPair& stations)
{
    stations.FollowDate(epoch);
    SatModel model = ModelInVacuum(sat, stations);
    const GmfDelay rover = stations.rover().gmf.GmfTropoDelay(model.sinRoverElevation);
    const GmfDelay base = stations.base().gmf.GmfTropoDelay(model.sinBaseElevation);
    model.roverWetMapping = rover.wetMapping;
    model.baseWetMapping = base.wetMapping;
    return WithAtmosphere(model, k, rover.delay - base.delay, mode == ModeLc);
}

TropoGradientPartials SDObsData::GradientPartials(int sat) const
{
    const AzEl& rover = (*this)[sat].roverAzEl;
    const double mapping = GradientMapping(rover.elevation);
    return {std::sin(rover.azimuth) * mapping, std::cos(rover.azimuth) * mapping};
}

} // namespace mostrane

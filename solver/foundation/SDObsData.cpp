#include "foundation/SDObsData.h"

#include "foundation/SolutionRecords.h"
#include "foundation/SolverNumbers.h"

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
    SDSatellite result{
        .sat = std::int16_t(rover.sat),
        .glonassChannel = std::int16_t(rover.glonassChannel),
        .satPosition = rover.satPosition,
        .rangeOffset =
            -SpeedOfLight * rover.satClock - base.rangeModel - (rover.relativity - base.relativity),
        .sinBaseElevation = float(base.sinElevation),
        .roverElevation = float(rover.azimuthElevation.elevation),
        .baseAzEl = base.azimuthElevation,
    };
    for (int carrier = 0; carrier < CarrierCount; ++carrier) {
        result.tracked[carrier] = rover.tracked[carrier] && base.tracked[carrier];
        if (rover.code[carrier] != 0 && base.code[carrier] != 0)
            result.code[carrier] = float(rover.code[carrier] - base.code[carrier]);
        if (rover.Has(carrier) && base.Has(carrier))
            result.phase[carrier] = rover.phase[carrier] - base.phase[carrier];
    }
    return result;
}

SatModel WithAtmosphere(SatModel model, double k, double tropoDelay, bool ionosphereFree)
{
    if (ionosphereFree)
        model.ionoDelay = 0;
    model.value += tropoDelay - k * model.ionoDelay;
    return model;
}

double GptDelay(const StationModel& station, double sinElevation)
{
    return sinElevation > 0 ? station.gptZenithDelay / sinElevation : 0;
}

SatModel ModelInVacuum(const SDSatellite& satellite, const StationPair& stations)
{
    const StationModel& rover = stations.rover();
    const XYZPosition vector = rover.position - satellite.satPosition;
    const double distance = vector.Length();
    const XYZPosition unit = vector * (1 / distance);
    return {.value =
                RangeModel(rover.position, satellite.satPosition, distance) + satellite.rangeOffset,
            .lineOfSight = unit,
            .ionoDelay = satellite.ionoDelay,
            .sinRoverElevation = -rover.frame.up.Dot(unit),
            .sinBaseElevation = satellite.sinBaseElevation};
}

} // namespace

void SDObsData::FromZeroDifferences(const ZDObsData& rover, const ZDObsData& base)
{
    epoch = MeanToTheSecond(rover.epoch, base.epoch);
    m_followedRover.reset();
    m_satellites.clear();
    m_satellites.reserve(int(std::ranges::count_if(rover.satellites(), &ZDSatellite::IsTracked)));
    auto atBase = base.satellites().begin();
    for (const ZDSatellite& satellite : rover.satellites()) {
        while (atBase != base.satellites().end() && atBase->sat < satellite.sat)
            ++atBase;
        if (atBase == base.satellites().end() || atBase->sat != satellite.sat)
            continue;
        if (const SDSatellite both = Difference(satellite, *atBase); both.IsTracked())
            m_satellites.push_back(both);
    }
}

/// The ionosphere costs most of the model, and a metre changes the delay by a micrometre: it is
/// kept until the rover has moved that far.
void SDObsData::Follow(StationPair& stations)
{
    stations.FollowDate(epoch);
    const StationModel& rover = stations.rover();
    if (m_followedRover) {
        const XYZPosition moved = rover.position - *m_followedRover;
        if (moved.Dot(moved) < 1)
            return;
    }
    m_followedRover = rover.position;
    const double second = epoch.ToWeekSecond().second;
    for (SDSatellite& satellite : UsableSatellites()) {
        const AzEl direction = rover.frame.Direction(satellite.satPosition - rover.position);
        satellite.ionoDelay =
            float(KlobucharDelay(stations.klobuchar(), rover.geodetic, second, direction) -
                  KlobucharDelay(stations.klobuchar(), stations.base().geodetic, second,
                                 satellite.baseAzEl));
    }
}

SatModel ComputeSatModel(double k, const SDSatellite& satellite, const StationPair& stations)
{
    const SatModel model = ModelInVacuum(satellite, stations);
    const int troposphere = stations.tropoModel();
    const double delay = stations.rover().surface.TropoDelay(troposphere, model.sinRoverElevation) -
                         stations.base().surface.TropoDelay(troposphere, model.sinBaseElevation);
    return WithAtmosphere(model, k, delay, false);
}

SatModel ComputeSatModelGpt(int mode, double k, const SDSatellite& satellite,
                            const StationPair& stations)
{
    const SatModel model = ModelInVacuum(satellite, stations);
    const double delay = GptDelay(stations.rover(), model.sinRoverElevation) -
                         GptDelay(stations.base(), model.sinBaseElevation);
    return WithAtmosphere(model, k, delay, mode == ModeLc);
}

SatModel ComputeSatModelGmf(int mode, double k, const SDSatellite& satellite,
                            const StationPair& stations)
{
    SatModel model = ModelInVacuum(satellite, stations);
    const GmfDelay rover = stations.rover().gmf.GmfTropoDelay(model.sinRoverElevation);
    const GmfDelay base = stations.base().gmf.GmfTropoDelay(model.sinBaseElevation);
    model.roverWetMapping = rover.wetMapping;
    model.baseWetMapping = base.wetMapping;

    const NEUPosition toSatellite = stations.rover().frame.ToNEU(model.lineOfSight * -1);
    const double gradientMapping =
        1 / (Square(toSatellite.U) + 0.0032 * std::hypot(toSatellite.N, toSatellite.E));
    model.northGradientMapping = toSatellite.N * gradientMapping;
    model.eastGradientMapping = toSatellite.E * gradientMapping;
    return WithAtmosphere(model, k, rover.delay - base.delay, mode == ModeLc);
}

} // namespace mostrane

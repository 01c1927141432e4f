#include "foundation/StationPair.h"

#include "foundation/SolverNumbers.h"

namespace mostrane {

StationModel::StationModel(const XYZPosition& station, const MeteoParameters& weather)
    : position(station), geodetic(station), frame(geodetic), surface(weather, geodetic)
{
}

StationPair::StationPair(const XYZPosition& rover, const XYZPosition& base,
                         const AtmosphereParameters& atmosphere)
    : m_rover(rover, atmosphere.weather), m_base(base, atmosphere.weather),
      m_klobuchar(atmosphere.klobuchar)
{
}

void StationPair::FollowDate(const Epoch& time)
{
    const Epoch hour{time.day, time.second / 3600 * 3600 + 1800};
    if (m_hour == hour)
        return;
    m_hour = hour;

    // Near stations at like heights share their wet delay, so a model of it would only add error.
    const bool sameAir = (m_rover.position - m_base.position).Length() < 30000 &&
                         std::abs(m_rover.geodetic.H - m_base.geodetic.H) < 50;
    for (StationModel* station : {&m_rover, &m_base}) {
        station->gptZenithDelay =
            SaastamoinenModel(hour, station->geodetic, Pi / 2, sameAir ? 0 : 0.7, true);
        station->gmf = GmfTroposphere(hour, station->geodetic);
    }
}

} // namespace mostrane

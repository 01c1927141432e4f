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
      m_klobuchar(atmosphere.klobuchar), m_tropoModel(atmosphere.tropoModel)
{
}

void StationPair::FollowDate(const Epoch& time)
{
    const Epoch hour{time.day, time.second / 3600 * 3600 + 1800};
    if (m_hour == hour)
        return;
    m_hour = hour;

    constexpr double Humidity = 0.7;
    for (StationModel* station : {&m_rover, &m_base}) {
        station->gptZenithDelay = SaastamoinenZenithDelay(hour, station->geodetic, Humidity);
        station->gmf = GmfTroposphere(hour, station->geodetic);
    }
}

} // namespace mostrane

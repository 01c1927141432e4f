#include "coordinates/MeridianOfEasting.h"

#include "AngleUnits.h"
#include "coordinates/CoordinateRecords.h"
#include "coordinates/ZoneNumber.h"

#include <cmath>

namespace JqAlgorithm {

std::optional<double> MeridianOfEasting(double latitude, double longitude, double easting)
{
    constexpr double Beside = 20'000; // the planes lie 200 km apart and more
    const double metresPerDegree = 111'320 * std::cos(latitude * RadiansPerDegree);
    const double own = JqDomain::NearestThreeDegreeCentralMeridian(longitude);
    const double distance = easting - CentralEastingOf(ZoneNumber(easting));
    for (const double meridian : {own, own - 3, own + 3})
        if (std::abs((longitude - meridian) * metresPerDegree - distance) < Beside)
            return meridian;
    return {};
}

} // namespace JqAlgorithm

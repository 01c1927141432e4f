#include "coordinates/MeridianOfEasting.h"

#include "AngleUnits.h"
#include "coordinates/CoordinateRecords.h"
#include "coordinates/ZoneNumber.h"

#include <cmath>

namespace JqAlgorithm {

namespace {

/// Metres between the easting and that of the place, to a few hundred.
double Gap(double latitude, double longitude, double centralMeridian, double easting)
{
    const double metresPerDegree = 111'320 * std::cos(latitude * RadiansPerDegree);
    const double distance = easting - CentralEastingOf(ZoneNumber(easting));
    return std::abs((longitude - centralMeridian) * metresPerDegree - distance);
}

} // namespace

std::optional<double> MeridianOfEasting(double latitude, double longitude, double easting)
{
    constexpr double Beside = 20'000; // the planes lie 200 km apart and more
    const double own = JqDomain::NearestThreeDegreeCentralMeridian(longitude);
    for (const double meridian : {own, own - 3, own + 3})
        if (Gap(latitude, longitude, meridian, easting) < Beside)
            return meridian;
    return {};
}

bool HasEasting(double latitude, double longitude, double centralMeridian, double easting)
{
    constexpr double Near = 2000; // older datums and projection heights move points by less
    return Gap(latitude, longitude, centralMeridian, easting) < Near;
}

} // namespace JqAlgorithm

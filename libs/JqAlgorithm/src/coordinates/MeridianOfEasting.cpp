#include "coordinates/MeridianOfEasting.h"

#include "AngleUnits.h"
#include "coordinates/CoordinateRecords.h"
#include "coordinates/ZoneNumber.h"

#include <cmath>

namespace JqAlgorithm {

namespace {

bool HasEasting(double latitude, double longitude, double centralMeridian, double easting,
                double tolerance)
{
    const double metresPerDegree = 111'320 * std::cos(latitude * RadiansPerDegree);
    const double distance = easting - CentralEastingOf(ZoneNumber(easting));
    return std::abs((longitude - centralMeridian) * metresPerDegree - distance) < tolerance;
}

} // namespace

std::optional<double> MeridianOfEasting(double latitude, double longitude, double easting,
                                        double tolerance)
{
    const double own = JqDomain::NearestThreeDegreeCentralMeridian(longitude);
    for (const double meridian : {own, own - 3, own + 3})
        if (HasEasting(latitude, longitude, meridian, easting, tolerance))
            return meridian;
    return {};
}

std::optional<double> MeridianOfKnownEasting(double latitude, double longitude, double easting,
                                             double centralMeridian)
{
    return HasEasting(latitude, longitude, centralMeridian, easting, SameEasting)
               ? centralMeridian
               : MeridianOfEasting(latitude, longitude, easting);
}

} // namespace JqAlgorithm

#include "gnss/LocalFrame.h"

#include "AngleUnits.h"
#include "coordinates/GeodeticConversions.h"

namespace JqAlgorithm::Gnss {

Triple ToGeodetic(const Triple& xyz, const JqDomain::EllipsoidParameters& ellipsoid)
{
    return ToTriple(CartesianToGeodetic(ToPoint(xyz), ellipsoid));
}

Triple ToGeocentric(const Triple& geodetic, const JqDomain::EllipsoidParameters& ellipsoid)
{
    return ToTriple(GeodeticToCartesian(ToPoint(geodetic), ellipsoid));
}

bool IsPlausibleGeocentric(const Triple& xyz)
{
    const double radius = Length(xyz);
    return radius > 1e6 && radius < 1e8;
}

bool IsPlausibleGeodetic(const Triple& geodetic)
{
    return AllFinite(geodetic) && std::abs(geodetic[0]) <= 90 && std::abs(geodetic[1]) <= 180;
}

Matrix3 LocalFrameAxes(const Triple& xyz, bool positioned,
                       const JqDomain::EllipsoidParameters& ellipsoid)
{
    if (!positioned)
        return IdentityMatrix3;
    const Triple radians = RadiansPerDegree * ToGeodetic(xyz, ellipsoid);
    const double sinB = std::sin(radians[0]);
    const double cosB = std::cos(radians[0]);
    const double sinL = std::sin(radians[1]);
    const double cosL = std::cos(radians[1]);
    return {
        {{-sinL, -sinB * cosL, cosB * cosL}, {cosL, -sinB * sinL, cosB * sinL}, {0, cosB, sinB}}};
}

Triple LocalDifference(const Triple& xyz, const Triple& origin,
                       const JqDomain::EllipsoidParameters& ellipsoid)
{
    return Transposed(LocalFrameAxes(origin, true, ellipsoid)) * (xyz - origin);
}

} // namespace JqAlgorithm::Gnss

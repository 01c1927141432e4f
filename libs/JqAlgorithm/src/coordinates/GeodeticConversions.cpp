#include "coordinates/GeodeticConversions.h"

#include "coordinates/VectorMath.h"

namespace JqAlgorithm {

using JqDomain::EllipsoidParameters;
using JqDomain::UCoordinatePoint;
using namespace VectorMath;

namespace {

JQ_INLINE UCoordinatePoint CartesianOf(SinCos latitude, SinCos longitude, double height, double a,
                                       double e2)
{
    const double normal = a / std::sqrt(1 - e2 * latitude.sin * latitude.sin);
    const double fromAxis = (normal + height) * latitude.cos;
    return {fromAxis * longitude.cos, fromAxis * longitude.sin,
            (normal * (1 - e2) + height) * latitude.sin};
}

/// This form has no division by the cosine, so it holds at the poles too.
JQ_INLINE double HeightOf(SinCos latitude, double fromAxis, double z, double a, double e2)
{
    return fromAxis * latitude.cos + z * latitude.sin -
           a * std::sqrt(1 - e2 * latitude.sin * latitude.sin);
}

JQ_INLINE SinCos Direction(double rise, double run)
{
    const double inverseLength = 1 / std::sqrt(rise * rise + run * run);
    return {rise * inverseLength, run * inverseLength};
}

JQ_COLUMN_LOOP void ToCartesian(double* __restrict x, double* __restrict y, double* __restrict z,
                                std::size_t size, double a, double e2)
{
    for (std::size_t i = 0; i < size; ++i) {
        const auto point =
            CartesianOf(CircularOfDegrees(x[i]), CircularOfDegrees(y[i]), z[i], a, e2);
        x[i] = point.x;
        y[i] = point.y;
        z[i] = point.z;
    }
}

/// Two rounds of Bowring's formula, which goes through the parametric latitude.
JQ_COLUMN_LOOP void ToGeodetic(double* __restrict x, double* __restrict y, double* __restrict z,
                               std::size_t size, double a, double e2)
{
    const double axisRatio = std::sqrt(1 - e2);
    const double polarReach = e2 * a / axisRatio;
    for (std::size_t i = 0; i < size; ++i) {
        const double fromAxis = std::sqrt(x[i] * x[i] + y[i] * y[i]);
        double rise = z[i];
        double run = fromAxis * (1 - e2);
#pragma GCC unroll 2
        for (int round = 0; round < 2; ++round) {
            const auto [sin, cos] = Direction(axisRatio * rise, run);
            rise = z[i] + polarReach * sin * sin * sin;
            run = fromAxis - e2 * a * cos * cos * cos;
        }
        z[i] = HeightOf(Direction(rise, run), fromAxis, z[i], a, e2);
        y[i] = Atan2(y[i], x[i]) * DegreesPerRadian;
        x[i] = Atan2(rise, run) * DegreesPerRadian;
    }
}

SinCos SinCosOf(double radians)
{
    return {std::sin(radians), std::cos(radians)};
}

} // namespace

UCoordinatePoint BlhToXyz(double latitude, double longitude, double height, double semiMajorAxis,
                          double inverseFlattening)
{
    return CartesianOf(SinCosOf(latitude * RadiansPerDegree),
                       SinCosOf(longitude * RadiansPerDegree), height, semiMajorAxis,
                       EccentricitySquared(inverseFlattening));
}

UCoordinatePoint XyzToBlh(const UCoordinatePoint& geocentric, double semiMajorAxis,
                          double inverseFlattening)
{
    if (geocentric == UCoordinatePoint{})
        return {};
    const auto [x, y, z] = geocentric;
    const double e2 = EccentricitySquared(inverseFlattening);
    const double fromAxis = std::sqrt(x * x + y * y);
    double latitude = std::atan2(z, fromAxis);
    for (int round = 0; round < 20; ++round) {
        const double before = latitude;
        const double sin = std::sin(before);
        const double normal = semiMajorAxis / std::sqrt(1 - e2 * sin * sin);
        latitude = std::atan2(z + normal * e2 * sin, fromAxis);
        if (std::abs(latitude - before) <= 1e-12)
            break;
    }
    return {latitude * DegreesPerRadian, std::atan2(y, x) * DegreesPerRadian,
            HeightOf(SinCosOf(latitude), fromAxis, z, semiMajorAxis, e2)};
}

UCoordinatePoint GeodeticToCartesian(const UCoordinatePoint& geodetic,
                                     const EllipsoidParameters& ellipsoid)
{
    return BlhToXyz(geodetic.x, geodetic.y, geodetic.z, ellipsoid.semiMajorAxis,
                    ellipsoid.inverseFlattening);
}

UCoordinatePoint CartesianToGeodetic(const UCoordinatePoint& geocentric,
                                     const EllipsoidParameters& ellipsoid)
{
    return XyzToBlh(geocentric, ellipsoid.semiMajorAxis, ellipsoid.inverseFlattening);
}

UCoordinatePoint GeodeticToGeocentric(double latitude, double longitude, double height)
{
    return GeodeticToCartesian({latitude, longitude, height});
}

void GeodeticColumnsToCartesian(PointColumns points, const EllipsoidParameters& ellipsoid)
{
    ToCartesian(points.x.data(), points.y.data(), points.z.data(), points.Size(),
                ellipsoid.semiMajorAxis, EccentricitySquared(ellipsoid.inverseFlattening));
}

void CartesianColumnsToGeodetic(PointColumns points, const EllipsoidParameters& ellipsoid)
{
    ToGeodetic(points.x.data(), points.y.data(), points.z.data(), points.Size(),
               ellipsoid.semiMajorAxis, EccentricitySquared(ellipsoid.inverseFlattening));
}

} // namespace JqAlgorithm

#pragma once

#include "coordinates/PointColumns.h"

// Between geodetic (B, L in degrees, ellipsoidal height) and geocentric coordinates. Nothing is
// checked: values that are not finite give such values. Any thread may call.
namespace JqAlgorithm {

JqDomain::UCoordinatePoint BlhToXyz(double latitude, double longitude, double height,
                                    double semiMajorAxis, double inverseFlattening);

/// The geocentre itself gives (0, 0, 0).
JqDomain::UCoordinatePoint XyzToBlh(const JqDomain::UCoordinatePoint& geocentric,
                                    double semiMajorAxis, double inverseFlattening);

JqDomain::UCoordinatePoint GeodeticToCartesian(const JqDomain::UCoordinatePoint& geodetic,
                                               const JqDomain::EllipsoidParameters& ellipsoid = {});

JqDomain::UCoordinatePoint CartesianToGeodetic(const JqDomain::UCoordinatePoint& geocentric,
                                               const JqDomain::EllipsoidParameters& ellipsoid = {});

/// On CGCS2000.
JqDomain::UCoordinatePoint GeodeticToGeocentric(double latitude, double longitude, double height);

void GeodeticColumnsToCartesian(PointColumns points,
                                const JqDomain::EllipsoidParameters& ellipsoid);

/// Agrees with the single-point call within a micrometre, from the sea floor up to low orbits.
void CartesianColumnsToGeodetic(PointColumns points,
                                const JqDomain::EllipsoidParameters& ellipsoid);

/// e², the square of the first eccentricity.
inline double EccentricitySquared(double inverseFlattening)
{
    const double flattening = 1 / inverseFlattening;
    return flattening * (2 - flattening);
}

} // namespace JqAlgorithm

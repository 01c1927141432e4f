#pragma once

#include "coordinates/CoordinateRecords.h"
#include "gnss/Matrix3.h"

namespace JqAlgorithm::Gnss {

inline JqDomain::UCoordinatePoint ToPoint(const Triple& values)
{
    return {values[0], values[1], values[2]};
}

inline Triple ToTriple(const JqDomain::UCoordinatePoint& point)
{
    return {point.x, point.y, point.z};
}

Triple ToGeodetic(const Triple& xyz, const JqDomain::EllipsoidParameters& ellipsoid);
Triple ToGeocentric(const Triple& geodetic, const JqDomain::EllipsoidParameters& ellipsoid);

/// Finite and between 1,000 and 100,000 km from the geocentre: tells geocentric metres from plane
/// coordinates and from values that were never filled in.
bool IsPlausibleGeocentric(const Triple& xyz);

/// Finite, with latitude and longitude in their ranges.
bool IsPlausibleGeodetic(const Triple& geodetic);

/// The columns are the east, north and up unit vectors at the position, so the transposed matrix
/// turns a geocentric difference into local components. The identity when not `positioned`.
Matrix3 LocalFrameAxes(const Triple& xyz, bool positioned,
                       const JqDomain::EllipsoidParameters& ellipsoid);

/// `xyz` minus `origin`, as east, north and up at the origin.
Triple LocalDifference(const Triple& xyz, const Triple& origin,
                       const JqDomain::EllipsoidParameters& ellipsoid);

} // namespace JqAlgorithm::Gnss

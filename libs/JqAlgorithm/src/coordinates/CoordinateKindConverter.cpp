#include "coordinates/CoordinateKindConverter.h"

#include "coordinates/GeodeticConversions.h"

#include <algorithm>
#include <limits>

namespace JqAlgorithm {

using namespace JqDomain;
using enum CoordinateKind;

namespace {

/// Plane coordinates under the wrong kind would otherwise come out as a point somewhere.
double LatitudeOrNan(double latitude)
{
    return std::abs(latitude) <= 90 ? latitude : std::numeric_limits<double>::quiet_NaN();
}

} // namespace

CoordinateKindConverter::CoordinateKindConverter(
    CoordinateKind from, CoordinateKind to, const EllipsoidParameters& ellipsoid,
    const std::function<GaussProjectionSettings()>& plane)
    : m_from(from), m_to(to), m_ellipsoid(ellipsoid)
{
    if ((from == Plane) != (to == Plane))
        m_projector.emplace(plane());
}

UCoordinatePoint CoordinateKindConverter::Apply(UCoordinatePoint point) const
{
    if (m_from == m_to)
        return point;
    if (m_from == Plane)
        point = m_projector->Inverse(point);
    if (m_from == Geocentric)
        point = CartesianToGeodetic(point, m_ellipsoid);
    if (m_to == Plane)
        point = m_projector->Forward(point);
    if (m_to == Geocentric)
        point = GeodeticToCartesian({LatitudeOrNan(point.x), point.y, point.z}, m_ellipsoid);
    return point;
}

void CoordinateKindConverter::Apply(PointColumns points) const
{
    if (m_from == m_to)
        return;
    if (m_from == Plane)
        m_projector->InverseColumns(points);
    if (m_from == Geocentric)
        CartesianColumnsToGeodetic(points, m_ellipsoid);
    if (m_to == Plane)
        m_projector->ForwardColumns(points);
    if (m_to == Geocentric) {
        std::ranges::transform(points.x, points.x.begin(), LatitudeOrNan);
        GeodeticColumnsToCartesian(points, m_ellipsoid);
    }
}

} // namespace JqAlgorithm

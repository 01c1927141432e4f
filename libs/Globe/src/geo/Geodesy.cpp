#include "geo/Geodesy.h"

#include <algorithm>
#include <cmath>

namespace Globe {

bool GeoPoint::isValid() const
{
    return std::abs(longitude) <= 180 && std::abs(latitude) <= 90 && std::isfinite(height);
}

std::optional<osg::Vec3d> ToGeocentric(const GeoPoint& point)
{
    if (!point.isValid())
        return std::nullopt;
    return AlongNormal(UpAt(point.longitude, point.latitude), point.height);
}

std::optional<GeoPoint> ToGeographic(const osg::Vec3d& world)
{
    if (!std::isfinite(world.length2()) || world.length2() < 1)
        return std::nullopt;
    const double fromAxis = std::hypot(world.x(), world.y());
    double latitudeRad = std::atan2(world.z(), fromAxis * (1 - EccentricitySquared));
    const auto flattening = [&] {
        return std::sqrt(1 - EccentricitySquared * std::pow(std::sin(latitudeRad), 2));
    };
    // Each round gains more than two digits.
    for (int round = 0; round < 6; ++round) {
        const double shift = EccentricitySquared * EquatorRadius / flattening();
        latitudeRad = std::atan2(world.z() + shift * std::sin(latitudeRad), fromAxis);
    }
    return GeoPoint{osg::RadiansToDegrees(std::atan2(world.y(), world.x())),
                    osg::RadiansToDegrees(latitudeRad),
                    fromAxis * std::cos(latitudeRad) + world.z() * std::sin(latitudeRad) -
                        EquatorRadius * flattening()};
}

osg::Vec3d UpAt(double longitude, double latitude)
{
    const double longitudeRad = osg::DegreesToRadians(longitude);
    const double latitudeRad = osg::DegreesToRadians(latitude);
    return {std::cos(latitudeRad) * std::cos(longitudeRad),
            std::cos(latitudeRad) * std::sin(longitudeRad), std::sin(latitudeRad)};
}

osg::Vec3d AlongNormal(const osg::Vec3d& up, double height)
{
    const double radius = EquatorRadius / std::sqrt(1 - EccentricitySquared * up.z() * up.z());
    return {(radius + height) * up.x(), (radius + height) * up.y(),
            (radius * (1 - EccentricitySquared) + height) * up.z()};
}

osg::Matrixd EastNorthUp(const GeoPoint& point)
{
    const osg::Vec3d up = UpAt(point.longitude, point.latitude);
    const osg::Vec3d east = UpAt(point.longitude + 90, 0);
    const osg::Vec3d north = up ^ east;
    const osg::Vec3d origin = AlongNormal(up, point.height);
    // clang-format off
    return {east.x(),   east.y(),   east.z(),   0,
            north.x(),  north.y(),  north.z(),  0,
            up.x(),     up.y(),     up.z(),     0,
            origin.x(), origin.y(), origin.z(), 1};
    // clang-format on
}

double HorizonDistance(double height)
{
    constexpr double LargestCurvatureRadius = 6.4e6;
    const double above = std::max(height - LowestGround, 0.0);
    return std::sqrt(above * (2 * LargestCurvatureRadius + above));
}

} // namespace Globe

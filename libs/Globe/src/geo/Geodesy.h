#pragma once

#include <osg/Matrixd>
#include <osg/Vec3d>

#include <optional>

// The globe has one coordinate system: WGS 84. Its scene is geocentric, in metres.
namespace Globe {

inline constexpr double EquatorRadius = 6378137;
inline constexpr double EccentricitySquared = 6.69437999014132e-3;
/// No ground lies outside these heights.
inline constexpr float LowestGround = -500;
inline constexpr float HighestGround = 9000;

/// Degrees, and metres above the ellipsoid.
struct GeoPoint {
    double longitude = 0;
    double latitude = 0;
    double height = 0;

    /// Finite, and within ±180° and ±90°.
    bool isValid() const;
    bool operator==(const GeoPoint&) const = default;
};

/// Nothing for a point that isn't valid.
std::optional<osg::Vec3d> ToGeocentric(const GeoPoint& point);
/// Nothing for a position that isn't finite or lies at the earth's centre.
std::optional<GeoPoint> ToGeographic(const osg::Vec3d& world);

/// The ellipsoid's unit normal.
osg::Vec3d UpAt(double longitude, double latitude);
/// The geocentric position at a height above the place with this normal.
osg::Vec3d AlongNormal(const osg::Vec3d& up, double height);
/// From east, north and up at the point to geocentric.
osg::Matrixd EastNorthUp(const GeoPoint& point);

/// How far one sees from this height over the lowest ground. Two places can see each other only
/// when they are closer than the sum of their distances.
double HorizonDistance(double height);

} // namespace Globe

#include "simulator/SimulatedSpace.h"

namespace GnssSimulator {
namespace {

constexpr double Equatorial = 6378137;
constexpr double Polar = Equatorial * (1 - 1 / 298.257223563);
constexpr std::int64_t GpsOriginStamp = 315964800; // 1980-01-06

/// The point of the ellipsoid whose normal is `up`.
Vector FootPoint(const Vector& up)
{
    const Vector scaled{Equatorial * up.x, Equatorial * up.y, Polar * up.z};
    return Vector{Equatorial * scaled.x, Equatorial * scaled.y, Polar * scaled.z} *
           (1 / scaled.Length());
}

} // namespace

TimeStamp StampOf(double time, double offset)
{
    const double rest = time - std::floor(time) + offset;
    const double whole = OriginWeek * Week + std::floor(time) + std::floor(rest);
    return {GpsOriginStamp + static_cast<std::int64_t>(whole), rest - std::floor(rest)};
}

Site Site::At(double latitudeDegrees, double longitudeDegrees, double height)
{
    const double latitude = latitudeDegrees * Degree, longitude = longitudeDegrees * Degree;
    const Vector up = Vector{std::cos(latitude), 0, std::sin(latitude)}.AboutZ(longitude);
    const Vector east = Vector{0, 1, 0}.AboutZ(longitude);
    return {FootPoint(up) + up * height, latitude, longitude, height, up.Cross(east), east, up};
}

Site Site::At(const Vector& position)
{
    // Bowring's formula, good to a micrometre near the ground.
    const double p = std::hypot(position.x, position.y);
    const double reduced = std::atan2(position.z * Equatorial, p * Polar);
    const double focus = Equatorial * Equatorial - Polar * Polar;
    const double latitude = std::atan2(position.z + focus / Polar * std::pow(std::sin(reduced), 3),
                                       p - focus / Equatorial * std::pow(std::cos(reduced), 3));
    Site site = At(latitude / Degree, std::atan2(position.y, position.x) / Degree, 0);
    site.height = (position - site.position).Dot(site.up);
    site.position = position;
    return site;
}

Site Site::Offset(const NorthEastUp& offset) const
{
    return At(position + north * offset.north + east * offset.east + up * offset.up);
}

Site Site::Neighbour(const NorthEastUp& offset) const
{
    const Site level = Offset({offset.north, offset.east, 0});
    return At(level.latitudeRad / Degree, level.longitudeRad / Degree, height + offset.up);
}

NorthEastUp Site::ErrorOf(const double (&xyz)[3]) const
{
    const Vector error = Vector{xyz[0], xyz[1], xyz[2]} - position;
    return {error.Dot(north), error.Dot(east), error.Dot(up)};
}

} // namespace GnssSimulator

#include "geo/TileKey.h"

#include <osg/Math>

namespace Globe {

namespace {

double LatitudeOfRow(Profile profile, double fraction)
{
    if (profile == Profile::GlobalGeodetic)
        return 90 - 180 * fraction;
    return osg::RadiansToDegrees(std::atan(std::sinh(osg::PI * (1 - 2 * fraction))));
}

} // namespace

std::optional<Profile> ProfileNamed(const QString& name)
{
    if (name == "global-geodetic")
        return Profile::GlobalGeodetic;
    if (name == "spherical-mercator")
        return Profile::SphericalMercator;
    return std::nullopt;
}

GeoExtent TileKey::extent(Profile profile) const
{
    const double width = std::ldexp(profile == Profile::GlobalGeodetic ? 180.0 : 360.0, -level);
    return {-180 + x * width, LatitudeOfRow(profile, std::ldexp(y + 1.0, -level)),
            -180 + (x + 1.0) * width, LatitudeOfRow(profile, std::ldexp(double(y), -level))};
}

TileKey TileAt(double longitude, double latitude, int level)
{
    const double rows = std::ldexp(1.0, level);
    return {level, int(std::clamp((longitude + 180) / 180 * rows, 0.0, 2 * rows - 1)),
            int(std::clamp((90 - latitude) / 180 * rows, 0.0, rows - 1))};
}

double RowFraction(Profile profile, double latitude)
{
    if (profile == Profile::GlobalGeodetic)
        return (90 - latitude) / 180;
    const double latitudeRad = osg::DegreesToRadians(std::clamp(latitude, -89.0, 89.0));
    return 0.5 - std::asinh(std::tan(latitudeRad)) / (2 * osg::PI);
}

std::vector<TileKey> CoveringTiles(Profile profile, const TileKey& geodetic)
{
    const int level = MatchingLevel(profile, geodetic.level);
    const auto row = [&](double latitude) {
        return std::ldexp(std::clamp(RowFraction(profile, latitude), 0.0, 1.0), level);
    };
    const GeoExtent extent = geodetic.extent();
    const int end = int(std::ceil(row(extent.south)));
    std::vector<TileKey> keys;
    for (int y = int(row(extent.north)); y < end; ++y)
        keys.push_back({level, geodetic.x, y});
    return keys;
}

} // namespace Globe

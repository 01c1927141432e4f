#pragma once

#include "geo/GeoExtent.h"

#include <QString>

#include <cstdint>
#include <optional>
#include <vector>

namespace Globe {

/// How the world is cut into tiles. Level 0 has two tiles in degrees and one in web mercator.
enum class Profile { GlobalGeodetic, SphericalMercator };

/// "global-geodetic" or "spherical-mercator"; nothing for any other name.
std::optional<Profile> ProfileNamed(const QString& name);

/// Deeper levels would overflow the tile numbers.
inline constexpr int DeepestLevel = 30;

/// The vertices along a tile's edge.
inline constexpr int GridSize = 33;
/// The pixels along the edge of a tile's picture.
inline constexpr int PictureSize = 256;

/// A tile: x counts from 180° west, y from the north.
struct TileKey {
    int level = 0;
    int x = 0;
    int y = 0;

    GeoExtent extent(Profile profile = Profile::GlobalGeodetic) const;
    TileKey ancestor(int atLevel) const
    {
        return {atLevel, x >> (level - atLevel), y >> (level - atLevel)};
    }
    TileKey parent() const { return ancestor(level - 1); }
    /// 0 and 1 are the northern quarters, 0 and 2 the western.
    TileKey child(int quarter) const
    {
        return {level + 1, 2 * x + quarter % 2, 2 * y + quarter / 2};
    }
    int quarter() const { return x % 2 + 2 * (y % 2); }

    /// Different for all tiles of a profile.
    std::uint64_t id() const { return ((std::uint64_t(2) << level | x) << level) | y; }
    bool operator==(const TileKey&) const = default;
};

/// The geodetic tile at a place.
TileKey TileAt(double longitude, double latitude, int level);

/// Where a latitude lies between the profile's northern (0) and southern (1) edge. Web mercator
/// ends at 85.05°; beyond that the result is outside 0 to 1.
double RowFraction(Profile profile, double latitude);

/// The level of a profile whose columns are those of this geodetic level.
inline int MatchingLevel(Profile profile, int geodeticLevel)
{
    return profile == Profile::SphericalMercator ? geodeticLevel + 1 : geodeticLevel;
}

/// The tiles of the matching level that cover a geodetic tile, from north to south.
std::vector<TileKey> CoveringTiles(Profile profile, const TileKey& geodetic);

} // namespace Globe

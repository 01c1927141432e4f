#pragma once

#include "raster/RasterGeometry.h"
#include "terrain/TerrainPackageRecords.h"

#include <functional>
#include <optional>

// The grid of terrain tiles, in degrees: which tiles a raster needs, and how levels follow from
// each other. `sampleCount` is the number of heights along a tile's edge.
namespace JqAlgorithm {

bool IsValidLonLat(double longitude, double latitude);

JqDomain::GeoBounds TileGeographicBounds(const JqDomain::TileKey& key);

/// The level, with its fraction, whose samples lie as far apart as the pixels.
double LevelOfPixelSize(double pixelDegrees, int sampleCount);
/// The finest level whose samples lie no closer than the pixels; -1 for unusable input.
int RecommendMaxLod(double pixelDegrees, int sampleCount);
int RecommendMaxLodForExtent(const JqDomain::GeoBounds& extent, int width, int height,
                             int sampleCount);

/// Both ends belong to it.
struct TileRange {
    int x0 = 0, x1 = 0, y0 = 0, y1 = 0;

    bool operator==(const TileRange&) const = default;
};

/// An east or south edge on a tile border doesn't reach the next tile.
std::optional<TileRange> FinestTileRange(const JqDomain::GeoBounds& extent, int level);

/// The ring is not closed. True also when bounds or ring are too poor to tell.
bool TileIntersectsFootprint(const JqDomain::GeoBounds& tile,
                             std::span<const JqDomain::RasterPoint> ring);

/// Each once, ordered by column, then row.
std::vector<JqDomain::TileKey> ParentKeys(std::span<const JqDomain::TileKey> children);

/// Every second sample of the children, which `child` gives or doesn't have.
JqDomain::SampledTile ComposeParentTile(
    const JqDomain::TileKey& key, int sampleCount,
    const std::function<std::optional<JqDomain::SampledTile>(const JqDomain::TileKey&)>& child);

} // namespace JqAlgorithm

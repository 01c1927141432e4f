#include "terrain/TerrainTileGrid.h"

#include <algorithm>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

constexpr double Tolerance = 1e-9;

double TileDegrees(int level)
{
    return std::ldexp(180.0, -level);
}

/// -1, 0 or 1: on which side of the line from a to b the point lies.
int Side(RasterPoint a, RasterPoint b, RasterPoint point)
{
    const double cross = (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);
    return (cross > Tolerance) - (cross < -Tolerance);
}

bool PointOnSegment(RasterPoint point, RasterPoint a, RasterPoint b)
{
    const auto between = [](double value, double one, double other) {
        return value >= std::min(one, other) - Tolerance &&
               value <= std::max(one, other) + Tolerance;
    };
    return between(point.x, a.x, b.x) && between(point.y, a.y, b.y) && Side(a, b, point) == 0;
}

bool SegmentsMeet(RasterPoint a, RasterPoint b, RasterPoint c, RasterPoint d)
{
    return (Side(a, b, c) * Side(a, b, d) < 0 && Side(c, d, a) * Side(c, d, b) < 0) ||
           PointOnSegment(a, c, d) || PointOnSegment(b, c, d) || PointOnSegment(c, a, b) ||
           PointOnSegment(d, a, b);
}

bool IsInside(RasterPoint point, std::span<const RasterPoint> ring)
{
    bool inside = false;
    RasterPoint a = ring.back();
    for (const RasterPoint b : ring) {
        if ((a.y > point.y) != (b.y > point.y) &&
            point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
            inside = !inside;
        a = b;
    }
    return inside;
}

} // namespace

bool IsValidLonLat(double longitude, double latitude)
{
    return std::abs(longitude) <= 180 && std::abs(latitude) <= 90;
}

GeoBounds TileGeographicBounds(const TileKey& key)
{
    const double size = TileDegrees(key.level);
    const double west = -180 + key.x * size, north = 90 - key.y * size;
    return {west, west + size, north - size, north};
}

double LevelOfPixelSize(double pixelDegrees, int sampleCount)
{
    return pixelDegrees > 0 ? std::log2(360 / ((sampleCount - 1) * pixelDegrees)) - 1 : NAN;
}

int RecommendMaxLod(double pixelDegrees, int sampleCount)
{
    const double level = LevelOfPixelSize(pixelDegrees, sampleCount);
    return sampleCount < 2 || !std::isfinite(level) ? -1 : std::max(0, int(level));
}

int RecommendMaxLodForExtent(const GeoBounds& extent, int width, int height, int sampleCount)
{
    if (!extent.isValid() || width < 2 || height < 2)
        return -1;
    return RecommendMaxLod(
        std::max((extent.maxY - extent.minY) / height, (extent.maxX - extent.minX) / width),
        sampleCount);
}

std::optional<TileRange> FinestTileRange(const GeoBounds& extent, int level)
{
    if (level < 0 || level > MaxTerrainLevel || !extent.isValid())
        return {};
    const double size = TileDegrees(level);
    const auto index = [&](double degrees, double whole) {
        return int(std::clamp(std::floor(degrees / size), 0.0, whole / size - 1));
    };
    const TileRange range{index(extent.minX + 180, 360), index(extent.maxX - 1e-12 + 180, 360),
                          index(90 - extent.maxY, 180), index(90 - extent.minY - 1e-12, 180)};
    if (range.x1 < range.x0 || range.y1 < range.y0)
        return {};
    return range;
}

bool TileIntersectsFootprint(const GeoBounds& tile, std::span<const RasterPoint> ring)
{
    if (!tile.isValid() || ring.size() < 3)
        return true;
    const RasterPoint corners[] = {{tile.minX, tile.maxY},
                                   {tile.maxX, tile.maxY},
                                   {tile.maxX, tile.minY},
                                   {tile.minX, tile.minY}};
    if (std::ranges::any_of(corners, [&](RasterPoint corner) { return IsInside(corner, ring); }))
        return true;
    RasterPoint a = ring.back();
    for (const RasterPoint b : ring) {
        if (b.x >= tile.minX && b.x <= tile.maxX && b.y >= tile.minY && b.y <= tile.maxY)
            return true;
        for (int i = 0; i < 4; ++i)
            if (SegmentsMeet(a, b, corners[i], corners[(i + 1) % 4]))
                return true;
        a = b;
    }
    return false;
}

std::vector<TileKey> ParentKeys(std::span<const TileKey> children)
{
    std::vector<TileKey> parents;
    for (const TileKey& child : children)
        parents.push_back({child.level - 1, child.x / 2, child.y / 2});
    std::ranges::sort(parents);
    parents.erase(std::unique(parents.begin(), parents.end()), parents.end());
    return parents;
}

SampledTile
ComposeParentTile(const TileKey& key, int sampleCount,
                  const std::function<std::optional<SampledTile>(const TileKey&)>& child)
{
    const int n = sampleCount, half = n / 2;
    SampledTile parent{
        .key = key, .samples = std::vector(n * n, NoDataHeight), .fromChildren = true};
    for (const int south : {0, 1}) {
        for (const int east : {0, 1}) {
            const auto quarter = child({key.level + 1, 2 * key.x + east, 2 * key.y + south});
            if (!quarter)
                continue;
            // The middle row and column come from the southern and eastern children.
            for (int row = 0; row < (south ? n - half : half); ++row)
                for (int column = 0; column < (east ? n - half : half); ++column)
                    parent.samples[(south * half + row) * n + east * half + column] =
                        quarter->samples[2 * row * n + 2 * column];
        }
    }
    parent.Measure();
    return parent;
}

} // namespace JqAlgorithm

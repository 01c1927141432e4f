#include "raster/RasterFootprint.h"

#include <cmath>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

template <class Move>
MapExtent AroundMovedCorners(const MapExtent& box, Move move)
{
    const RasterPoint a = move(box.minX, box.minY), b = move(box.maxX, box.minY),
                      c = move(box.minX, box.maxY), d = move(box.maxX, box.maxY);
    const auto [minX, maxX] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [minY, maxY] = std::minmax({a.y, b.y, c.y, d.y});
    return {minX, maxX, minY, maxY};
}

double SignedPixelArea(const GeoTransform& g)
{
    return g[1] * g[5] - g[2] * g[4];
}

} // namespace

RasterPoint PixelSides(const GeoTransform& g)
{
    return {std::hypot(g[1], g[4]), std::hypot(g[2], g[5])};
}

bool CoversGround(const GeoTransform& place)
{
    return std::isnormal(SignedPixelArea(place)) && std::isfinite(place[0] + place[3]);
}

std::optional<bool> LiesInDegrees(const GeoTransform& place, int width, int height)
{
    // Some longitudes count to 360, and the outer pixels of a grid reach beyond the poles.
    constexpr MapExtent globe{-181, 361, -91, 91};
    // An arc second, and as metres a third of a millimetre: no survey has such pixels.
    constexpr double largestPixelInDegrees = 3e-4;
    if (!globe.Contains(GroundAround(place, {0, 0, width, height})))
        return false;
    const auto [x, y] = PixelSides(place);
    return std::max(x, y) <= largestPixelInDegrees ? std::optional(true) : std::nullopt;
}

RasterPoint PixelAt(const GeoTransform& g, double east, double north)
{
    const double dx = east - g[0], dy = north - g[3], area = SignedPixelArea(g);
    return {(dx * g[5] - dy * g[2]) / area, (dy * g[1] - dx * g[4]) / area};
}

MapExtent GroundAround(const GeoTransform& place, const PixelWindow& window)
{
    const double x = window.x, y = window.y;
    return AroundMovedCorners(
        {x, x + window.width, y, y + window.height},
        [&](double column, double row) { return ApplyGeoTransform(place, column, row); });
}

MapExtent PixelsAround(const GeoTransform& place, const MapExtent& ground)
{
    return AroundMovedCorners(
        ground, [&](double east, double north) { return PixelAt(place, east, north); });
}

GeoTransform PlaceOfSamples(const GeoTransform& g, const PixelWindow& window, int width, int height)
{
    const RasterPoint corner = ApplyGeoTransform(g, window.x, window.y);
    return {corner.x, g[1] * window.width / width, g[2] * window.height / height,
            corner.y, g[4] * window.width / width, g[5] * window.height / height};
}

} // namespace JqAlgorithm

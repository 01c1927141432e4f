#include "raster/RasterFootprint.h"

#include "AngleUnits.h"
#include "Errors.h"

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

} // namespace

bool IsNearlyUpright(const GeoTransform& g)
{
    const double slope = std::tan(3 * RadiansPerDegree);
    return std::abs(g[4]) <= slope * std::abs(g[1]) && std::abs(g[2]) <= slope * std::abs(g[5]);
}

void RequireNearlyUpright(const GeoTransform& place)
{
    Require(IsNearlyUpright(place), "影像带有旋转，请先重采样为北向上");
}

RasterPoint PixelAt(const GeoTransform& g, double east, double north)
{
    const double dx = east - g[0], dy = north - g[3], lean = g[2] / g[5];
    const double column = (dx - dy * lean) / (g[1] - g[4] * lean);
    return {column, (dy - column * g[4]) / g[5]};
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

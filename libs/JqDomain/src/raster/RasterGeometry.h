#pragma once

#include "MapExtent.h"

#include <array>
#include <cmath>
#include <span>

namespace JqDomain {

/// Map X = [0] + column * [1] + row * [2], map Y = [3] + column * [4] + row * [5], where (0, 0)
/// is the outer corner of the top-left pixel. X is east.
using GeoTransform = std::array<double, 6>;
inline constexpr GeoTransform DefaultGeoTransform{0, 1, 0, 0, 0, -1};

struct PixelWindow {
    int x = 0, y = 0, width = 0, height = 0;

    bool operator==(const PixelWindow&) const = default;
};

struct RasterPoint {
    double x = 0, y = 0;
};

/// From column and row to the map; with an inverted transform, back.
inline RasterPoint ApplyGeoTransform(const GeoTransform& g, double x, double y)
{
    return {g[0] + x * g[1] + y * g[2], g[3] + x * g[4] + y * g[5]};
}

/// The same in place, on columns of equal length.
inline void ApplyGeoTransform(const GeoTransform& g, std::span<double> x, std::span<double> y)
{
    for (std::size_t i = 0; i < x.size(); ++i) {
        const RasterPoint moved = ApplyGeoTransform(g, x[i], y[i]);
        x[i] = moved.x;
        y[i] = moved.y;
    }
}

inline bool IsNorthUp(const GeoTransform& g)
{
    return std::abs(g[2]) <= 1e-12 && std::abs(g[4]) <= 1e-12 && g[1] > 0 && g[5] < 0;
}

} // namespace JqDomain

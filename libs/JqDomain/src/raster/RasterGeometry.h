#pragma once

#include <array>
#include <cmath>

namespace JqDomain {

/// Map X = [0] + column * [1] + row * [2], map Y = [3] + column * [4] + row * [5], where (0, 0)
/// is the outer corner of the top-left pixel. X is east.
using GeoTransform = std::array<double, 6>;
inline constexpr GeoTransform DefaultGeoTransform{0, 1, 0, 0, 0, -1};

struct RasterExtent {
    double minX = 0, maxX = 0, minY = 0, maxY = 0;

    bool operator==(const RasterExtent&) const = default;
};

struct PixelWindow {
    int x = 0, y = 0, width = 0, height = 0;
};

inline bool IsNorthUp(const GeoTransform& g)
{
    return std::abs(g[2]) <= 1e-12 && std::abs(g[4]) <= 1e-12 && g[1] > 0 && g[5] < 0;
}

} // namespace JqDomain

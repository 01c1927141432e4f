#pragma once

#include <algorithm>
#include <cmath>

namespace JqDomain {

/// A rectangle along the axes of a map; x is east. Its edges belong to it.
struct MapExtent {
    double minX = 0;
    double maxX = 0;
    double minY = 0;
    double maxY = 0;

    double Width() const { return maxX - minX; }
    double Height() const { return maxY - minY; }
    bool HasArea() const { return minX < maxX && minY < maxY; }

    bool IsFinite() const
    {
        return std::isfinite(minX) && std::isfinite(maxX) && std::isfinite(minY) &&
               std::isfinite(maxY);
    }

    bool Contains(double x, double y) const
    {
        return x >= minX && x <= maxX && y >= minY && y <= maxY;
    }

    bool Contains(const MapExtent& other) const
    {
        return Contains(other.minX, other.minY) && Contains(other.maxX, other.maxY);
    }

    bool Misses(const MapExtent& other) const
    {
        return minX > other.maxX || other.minX > maxX || minY > other.maxY || other.minY > maxY;
    }

    /// No edge lies farther than `tolerance` from the other's.
    bool IsNear(const MapExtent& other, double tolerance) const
    {
        return std::max({std::abs(minX - other.minX), std::abs(maxX - other.maxX),
                         std::abs(minY - other.minY), std::abs(maxY - other.maxY)}) <= tolerance;
    }

    /// Inside out when the two miss each other.
    MapExtent Intersected(const MapExtent& other) const
    {
        return {std::max(minX, other.minX), std::min(maxX, other.maxX), std::max(minY, other.minY),
                std::min(maxY, other.maxY)};
    }

    MapExtent United(const MapExtent& other) const
    {
        return {std::min(minX, other.minX), std::max(maxX, other.maxX), std::min(minY, other.minY),
                std::max(maxY, other.maxY)};
    }

    /// By so much on each side.
    MapExtent Widened(double x, double y) const { return {minX - x, maxX + x, minY - y, maxY + y}; }

    bool operator==(const MapExtent&) const = default;
};

} // namespace JqDomain

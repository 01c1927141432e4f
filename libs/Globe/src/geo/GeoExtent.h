#pragma once

#include <algorithm>
#include <cmath>

namespace Globe {

/// A rectangle in degrees that doesn't cross the date line. It may be a single point. The default
/// one is invalid.
struct GeoExtent {
    double west = 0;
    double south = 0;
    double east = -1;
    double north = -1;

    static constexpr GeoExtent world() { return {-180, -90, 180, 90}; }

    double width() const { return east - west; }
    double height() const { return north - south; }
    bool isValid() const
    {
        return width() >= 0 && height() >= 0 && std::isfinite(width() + height());
    }

    /// Invalid when the two have no point in common.
    GeoExtent intersection(const GeoExtent& other) const
    {
        return {std::max(west, other.west), std::max(south, other.south),
                std::min(east, other.east), std::min(north, other.north)};
    }

    bool contains(double longitude, double latitude) const
    {
        return longitude >= west && longitude <= east && latitude >= south && latitude <= north;
    }

    /// A common edge isn't enough.
    bool overlaps(const GeoExtent& other) const
    {
        return west < other.east && other.west < east && south < other.north && other.south < north;
    }

    bool operator==(const GeoExtent&) const = default;
};

/// Metres, both ends included.
struct HeightRange {
    float low = 0;
    float high = 0;

    HeightRange united(const HeightRange& other) const
    {
        return {std::min(low, other.low), std::max(high, other.high)};
    }

    bool operator==(const HeightRange&) const = default;
};

} // namespace Globe

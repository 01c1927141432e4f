#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

namespace Terrolan {

/// The one no-data test of the views, for a stored value that was read as a float. It also knows
/// NaN, and the no-data values of wider types that don't survive that reading.
inline bool IsNoDataSample(float value, bool hasNoData, double noData)
{
    if (!std::isfinite(value))
        return true;
    if (!hasNoData)
        return false;
    constexpr double largest = std::numeric_limits<float>::max();
    return value == float(std::clamp(noData, -largest, largest)) ||
           (std::isfinite(noData) &&
            std::abs(value - noData) <= std::max(std::abs(noData) * 1e-9, 1e-6));
}

/// Surface models often fill their holes with 0, so the planar view takes that for one too.
inline bool IsZeroHeight(double height)
{
    return std::abs(height) <= 1e-6;
}

/// How a band's stored values become heights.
struct ElevationCoding {
    bool hasNoData = false;
    double noData = 0;
    double scale = 1;
    double offset = 0;

    bool isNoData(float stored) const
    {
        return IsNoDataSample(stored, hasNoData, noData) || isUntaggedHole(stored);
    }
    /// Without a no-data value, a file's holes are as deep as -9999 or -32767.
    bool isUntaggedHole(float stored) const { return !hasNoData && height(stored) < -1000; }
    double height(double stored) const { return stored * scale + offset; }
};

/// Neither no-data nor at height 0.
inline bool IsValidElevationSample(float stored, const ElevationCoding& coding)
{
    return !coding.isNoData(stored) && !IsZeroHeight(coding.height(stored));
}

} // namespace Terrolan

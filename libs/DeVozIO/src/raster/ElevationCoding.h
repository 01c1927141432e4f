#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

class GDALRasterBand;

namespace DeVozIO {

/// How a band's stored values, read as floats, become heights, and which of them are holes. Whoever
/// reads a surface model asks here.
struct ElevationCoding {
    bool hasNoData = false;
    double noData = 0;
    double scale = 1;
    double offset = 0;

    /// Also true of NaN, and of the no-data values of wider types that don't survive the reading.
    bool isNoData(float stored) const
    {
        if (!std::isfinite(stored) || !hasNoData)
            return !std::isfinite(stored) || isUntaggedHole(stored);
        constexpr double largest = std::numeric_limits<float>::max();
        return stored == float(std::clamp(noData, -largest, largest)) ||
               (std::isfinite(noData) &&
                std::abs(stored - noData) <= std::max(std::abs(noData) * 1e-9, 1e-6));
    }
    /// For a resampled value: where a hole was near, the no-data value may come a few bits off.
    bool isHeight(float resampled) const
    {
        const bool nearNoData = hasNoData && std::isfinite(noData) &&
                                std::abs(resampled - noData) <= 1e-6 * std::abs(noData);
        return !isNoData(resampled) && !nearNoData;
    }
    /// Without a no-data value, a file's holes are as deep as -9999 or -32767.
    bool isUntaggedHole(float stored) const { return !hasNoData && height(stored) < -1000; }
    double height(double stored) const { return stored * scale + offset; }
    double stored(double height) const { return (height - offset) / scale; }
};

/// What the user is told once, wherever untagged holes are left out.
inline constexpr char UntaggedHolesNote[] = "文件没有标明无数据值，低于 -1000 m 的高程按无数据处理";

ElevationCoding ReadElevationCoding(GDALRasterBand& band);

} // namespace DeVozIO

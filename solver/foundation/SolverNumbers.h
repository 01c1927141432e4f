#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

namespace mostrane {

inline constexpr double Pi = std::numbers::pi;
inline constexpr double RadiansPerDegree = Pi / 180;
inline constexpr double DegreesPerRadian = 180 / Pi;
inline constexpr double SpeedOfLight = 299792458.0;
inline constexpr double EarthRotationRate = 7.2921151467e-5; // rad/s, WGS-84

constexpr double Square(double value)
{
    return value * value;
}

/// Of at least one value; of an even number of them the upper middle one.
inline double Median(std::vector<double> values)
{
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::ranges::nth_element(values, middle);
    return *middle;
}

/// Truncates toward zero; safe for any input: large values saturate, NaN gives 0.
inline std::int32_t SaturatedInt(double value)
{
    if (std::isnan(value))
        return 0;
    return static_cast<std::int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

} // namespace mostrane

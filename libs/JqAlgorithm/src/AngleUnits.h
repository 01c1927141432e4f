#pragma once

#include <numbers>

namespace JqAlgorithm {

inline constexpr double RadiansPerDegree = std::numbers::pi / 180;
inline constexpr double DegreesPerRadian = 180 / std::numbers::pi;

} // namespace JqAlgorithm

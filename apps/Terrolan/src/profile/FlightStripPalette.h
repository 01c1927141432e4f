#pragma once

#include "pointcloud/PointDisplayColors.h"

#include <iterator>

// A flight strip has one colour everywhere.
namespace Terrolan {

inline constexpr JqAlgorithm::PointColor FlightStripPalette[] = {
    {0.00f, 0.90f, 1.00f}, {1.00f, 0.48f, 0.00f}, {1.00f, 0.18f, 0.72f}, {0.42f, 1.00f, 0.00f},
    {1.00f, 0.84f, 0.00f}, {0.62f, 0.38f, 1.00f}, {1.00f, 0.20f, 0.20f}, {0.18f, 0.46f, 1.00f},
    {0.00f, 1.00f, 0.58f}, {1.00f, 0.42f, 0.58f},
};

/// Of the other strips, while one is highlighted.
inline constexpr JqAlgorithm::PointColor DimmedStripColor{0.18f, 0.21f, 0.25f};

/// Grey for a negative index: points of no strip.
inline JqAlgorithm::PointColor StripColor(int stripIndex)
{
    if (stripIndex < 0)
        return {0.62f, 0.65f, 0.70f};
    return FlightStripPalette[std::size_t(stripIndex) % std::size(FlightStripPalette)];
}

} // namespace Terrolan

#pragma once

#include "raster/TestRaster.h"

#include <cmath>

namespace JqTest {

/// Whether (x, y) lies in a rectangle around (centreX, centreY) that is turned counter-clockwise
/// from east. Y counts southwards.
inline bool InTurnedBox(double x, double y, double centreX, double centreY, double length,
                        double width, double degrees)
{
    const double angle = degrees * M_PI / 180, east = x - centreX, north = centreY - y;
    return std::abs(east * std::cos(angle) + north * std::sin(angle)) < length / 2 &&
           std::abs(north * std::cos(angle) - east * std::sin(angle)) < width / 2;
}

/// Height above the ground at x metres east and y metres south in a site of 100 × 80 m: three
/// buildings, two walls, and two things that are neither.
inline double VillageHeight(double x, double y)
{
    const auto in = [&](double west, double east, double north, double south) {
        return x > west && x < east && y > north && y < south;
    };
    if (in(10, 30, 10, 20))
        return 6;
    if (in(50, 70, 10, 20) || in(50, 60, 20, 30))
        return 9;
    if (in(80, 83, 10, 13))
        return 3;
    if (in(80, 90, 25, 35))
        return 1.5;
    if (in(10, 30, 70, 70.5) || InTurnedBox(x, y, 65, 60, 20, 0.75, 35))
        return 1.8;
    return InTurnedBox(x, y, 25, 45, 20, 10, 30) ? 20 : 0;
}

/// The site's surface model, on ground at 100 m, its corner at E 500000, N 4400000.
inline TestRaster VillageDsm()
{
    return {.width = 400,
            .height = 320,
            .bands = 1,
            .type = GDT_Float32,
            .geoTransform = {500000, 0.25, 0, 4400000, 0, -0.25},
            .value = [](int x, int y, int) {
                return 100 + VillageHeight((x + 0.5) / 4, (y + 0.5) / 4);
            }};
}

} // namespace JqTest

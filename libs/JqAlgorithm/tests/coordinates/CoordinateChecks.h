#pragma once

#include "ErrorOf.h"
#include "coordinates/PointColumns.h"
#include "coordinates/ProjReference.h"

#include <gtest/gtest.h>

#include <vector>

namespace JqTest {

inline testing::AssertionResult Near(const UCoordinatePoint& a, const UCoordinatePoint& b,
                                     double tolerance)
{
    if (std::hypot(a.x - b.x, a.y - b.y, a.z - b.z) <= tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "(" << b.x << ", " << b.y << ", " << b.z << ") missed by "
                                       << a.x - b.x << ", " << a.y - b.y << ", " << a.z - b.z;
}

/// Latitude and longitude as lengths on a sphere, so that one tolerance serves all three values.
inline UCoordinatePoint InMetres(const UCoordinatePoint& geodetic)
{
    return {geodetic.x * 111320, geodetic.y * 111320, geodetic.z};
}

struct Columns {
    explicit Columns(const std::vector<UCoordinatePoint>& points)
    {
        for (const auto& point : points) {
            x.push_back(point.x);
            y.push_back(point.y);
            z.push_back(point.z);
        }
    }

    operator JqAlgorithm::PointColumns() { return {x, y, z}; }
    UCoordinatePoint operator[](std::size_t i) const { return {x[i], y[i], z[i]}; }

    std::vector<double> x, y, z;
};

} // namespace JqTest

#pragma once

#include "pointcloud/TestCloud.h"

namespace JqTest {

/// The site that Terrolan's self-test looks at: a slope of 6 km by 6 km with a few points, and two
/// dense patches on it, around (525325, 3164690, 4758) and (523360, 3162440, 4720). As in real
/// files, a few points are there twice.
struct RegressionCloud {
    double patchSide = 300;
    double patchDensity = 2; // points a square metre
    std::uint64_t basePoints = 20'000;

    /// Smaller than the first, so that the cloud's middle point lies in a patch and not between.
    double SecondSide() const { return 0.8 * patchSide; }
    std::uint64_t PatchPoints(double side) const { return side * side * patchDensity; }
    std::uint64_t DensePoints() const { return PatchPoints(patchSide) + PatchPoints(SecondSide()); }
    std::uint64_t Count() const { return DensePoints() + basePoints; }

    JqDomain::PointCloudPackagePoint Point(std::uint64_t i) const
    {
        const auto square = [](double east, double north, double side) {
            return TestCloud{.east = east - side / 2,
                             .north = north - side / 2,
                             .width = side,
                             .height = side,
                             .shuffled = true};
        };
        const TestCloud part = i < PatchPoints(patchSide) ? square(525'325, 3'164'690, patchSide)
                               : i < DensePoints()        ? square(523'360, 3'162'440, SecondSide())
                                                          : square(524'500, 3'163'500, 6000);
        auto point = part.Point(i % 500 == 499 ? i - 1 : i);
        const double slope = 4758 + (point.y - 3'164'690) * 38 / 2250;
        point.z = slope + (point.z - 50) / 5; // rolling by less than 3 m
        return point;
    }
};

/// A path that ends in .laz is compressed.
inline void WriteRegressionCloud(const std::string& path, const RegressionCloud& cloud = {})
{
    WriteCloudPoints(path, cloud.Count(), [&](std::uint64_t i) { return cloud.Point(i); });
}

} // namespace JqTest

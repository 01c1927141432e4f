#pragma once

#include "pointcloud/TestCloud.h"

namespace JqTest {

/// The site that Terrolan's self-test looks at: a wide slope with a few points, and two
/// dense patches on it, around (525325, 3164690, 4758) and (523360, 3162440, 4720). As in real
/// files, a few points are there twice.
struct RegressionCloud {
    double patchSide = 300;
    double patchDensity = 2; // points a square metre
    std::uint64_t basePoints = 20'000;
    double baseEast = 524'500; // of its centre
    double baseWidth = 6000;
    double baseHeight = 6000;

    /// Smaller than the first, so that the cloud's middle point lies in a patch and not between.
    double SecondSide() const { return 0.8 * patchSide; }
    std::uint64_t PatchPoints(double side) const { return side * side * patchDensity; }
    std::uint64_t DensePoints() const { return PatchPoints(patchSide) + PatchPoints(SecondSide()); }
    std::uint64_t Count() const { return DensePoints() + basePoints; }

    JqDomain::PointCloudPackagePoint Point(std::uint64_t i) const
    {
        const auto around = [](double east, double north, double width, double height) {
            return TestCloud{.east = east - width / 2,
                             .north = north - height / 2,
                             .width = width,
                             .height = height,
                             .shuffled = true};
        };
        const TestCloud part =
            i < PatchPoints(patchSide) ? around(525'325, 3'164'690, patchSide, patchSide)
            : i < DensePoints()        ? around(523'360, 3'162'440, SecondSide(), SecondSide())
                                       : around(baseEast, 3'163'500, baseWidth, baseHeight);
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

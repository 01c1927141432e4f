#include "coordinates/GeodeticConversions.h"
#include "drone/GimbalRotation.h"
#include "gnss/flights/CameraTrajectory.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

using namespace JqAlgorithm;
using Gnss::CameraTrajectory;
using namespace JqDomain;

TEST(DualLens, GivesEachLensItsOwnAngles)
{
    const struct {
        const char* key;
        double yaw, pitch;
        std::array<double, 3> expected;
    } cases[] = {
        {"1_LV", 30, -30, {4.438554, -27.512348, 12.45891}},
        {"0001_rv", 10, -45, {40.361193, -40.789471, -20.94102}},
        {"1_LV", 10, -45, {159.638807, -139.210529, -159.05898}},
        {"1_LV", 10, 0, {167.5, -180, -180}},
        {"1_LV", 22.5, 0, {0, 0, 0}},
    };
    for (const auto& c : cases) {
        DjiGimbalAngles angles{"Zenmuse l3", c.yaw, c.pitch, 0, true};
        EXPECT_TRUE(ApplyDualLensYawOffset(c.key, angles));
        EXPECT_NEAR(angles.yaw, c.expected[0], 1e-6);
        EXPECT_NEAR(angles.pitch, c.expected[1], 1e-6);
        EXPECT_NEAR(angles.roll, c.expected[2], 1e-6);
    }
}

TEST(DualLens, LeavesOtherPhotosAlone)
{
    std::pair<const char*, DjiGimbalAngles> cases[] = {{"1_LV", {"L2", 30, 0, 0, true}},
                                                       {"1", {"L3", 30, 0, 0, true}},
                                                       {"1_LV", {"L3", 30, 0, 0, false}}};
    for (auto& [key, angles] : cases) {
        EXPECT_FALSE(ApplyDualLensYawOffset(key, angles));
        EXPECT_EQ(angles.yaw, 30);
    }
}

constexpr int Week = 2312;              // began on 2024-04-28,
constexpr double Start = 8884 * 86400.; // so many days after 2000-01-01

TEST(CameraTrajectory, GivesTheAntennaPlusTheOffsets)
{
    const EllipsoidParameters wgs84{"WGS84", 6378137, 298.257223563};
    const auto xyz = [&](UCoordinatePoint point) {
        const auto p = GeodeticToCartesian(point, wgs84);
        return std::array{p.x, p.y, p.z};
    };
    for (const double latitude : {30.5, -62.0}) {
        const DjiPosEpoch epochs[] = {{Start + 10, latitude, 114.3, 3150, 1},
                                      {Start + 11, latitude + 1e-4, 114.29988, 3153, 1}};
        const auto camera = CameraTrajectory(epochs).Locate(
            {.week = Week, .secondsOfWeek = 10.3, .north = -0.4, .east = 0.7, .vertical = 0.25});
        ASSERT_FALSE(camera.fault);

        const double b = latitude * std::numbers::pi / 180, l = 114.3 * std::numbers::pi / 180;
        const double north[] = {-sin(b) * cos(l), -sin(b) * sin(l), cos(b)};
        const double east[] = {-sin(l), cos(l), 0};
        const double up[] = {cos(b) * cos(l), cos(b) * sin(l), sin(b)};
        const auto first = xyz({latitude, 114.3, 3150});
        const auto second = xyz({latitude + 1e-4, 114.29988, 3153});
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(camera.position[i],
                        0.7 * first[i] + 0.3 * second[i] - 0.4 * north[i] + 0.7 * east[i] -
                            0.25 * up[i],
                        5e-5);
    }
}

TEST(CameraTrajectory, ClassifiesByBothEpochsAndNeverBridgesAHole)
{
    std::vector<DjiPosEpoch> epochs; // the height equals the second
    for (const auto& [second, quality] :
         {std::pair{0., 1}, {1, 1}, {2, 2}, {3, 3}, {4, 1}, {6, 2}, {7, 1}})
        epochs.push_back({Start + second, 30, 114, second, quality});
    const CameraTrajectory trajectory(epochs);

    const std::pair<double, std::string> cases[] = {
        {-0.01, ""}, {0, "GD"},  {0.5, "GD"}, {1.5, "FD"}, {2.5, "FD"}, {3.5, "DD"},
        {4, "GD"},   {4.01, ""}, {5.99, ""},  {6, "FD"},   {7, "GD"},   {7.01, ""}};
    for (const auto& [second, rtk] : cases) {
        const auto camera = trajectory.Locate({.week = Week, .secondsOfWeek = second});
        EXPECT_EQ(camera.fault ? "" : camera.solution.rtk, rtk) << second;
        EXPECT_NEAR(camera.fault ? second : camera.geodetic[2], second, 1e-6);
    }
    EXPECT_TRUE(trajectory.Locate({.week = 2'000'000'000}).fault);
}

TEST(CameraTrajectory, TheGapFollowsTheMedianOfRealIntervals)
{
    EXPECT_NEAR(MaximumEpochGap(std::array{0., 0.2, 0.4, 0.9, 1.1}), 0.305, 1e-12);
    EXPECT_NEAR(MaximumEpochGap(std::array{0., 0., 1., 1., 2., 2.}), 1.505, 1e-12);
    EXPECT_EQ(MaximumEpochGap(std::array{5.}), 0);
}

} // namespace

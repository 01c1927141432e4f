#include "gnss/conversion/ProjectionPlanes.h"

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "text/NumberText.h"

#include <gmock/gmock.h>

#include <numbers>

namespace {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using namespace JqAlgorithm::Gnss;
using JqAlgorithm::TransformToTargetPlane;

double PlaneDistance(const Triple& a, const Triple& b)
{
    return std::hypot(b[0] - a[0], b[1] - a[1]);
}

double AzimuthRad(const Triple& a, const Triple& b)
{
    return std::atan2(b[1] - a[1], b[0] - a[0]);
}

/// Twelve points, eastwards, on two terraces 800 m apart.
class MountainRoad : public testing::Test {
protected:
    MountainRoad()
    {
        source.valid = source.positioned = true;
        for (int i = 12; i >= 1; --i) {
            AdjustedPoint& point = source.points.emplace_back();
            point.name = "P" + std::to_string(i);
            point.geodetic = {30.5 + 0.002 * i, 104 + 0.02 * i, i <= 6 ? 400.0 : 1200.0};
            point.xyz = ToGeocentric(point.geodetic, {});
        }
        project.projection = MakeGaussProjectionSettings(105, 0);
        settings.planes = {{"P1", "P6", "P2", "P1", 104.05, 400, 0},
                           {"P6", "P12", "P6", "P5", 104.2, 1200, 1}};
    }

    ProjectionPlaneResult Calculate(bool segment = false, bool tie = true) const
    {
        return CalculateProjectionPlanes(project, source, segment, tie);
    }

    void AddTarget(const char* name, double north, double east)
    {
        project.controls.push_back({.id = name, .target = {north, east, 0}, .hasTarget = true});
    }

    Project project;
    ProjectionPlaneSettings& settings = project.projectionPlanes;
    AdjustmentResult source;
};

TEST_F(MountainRoad, PlanesJoinAtTheirSharedPointWithoutAKinkOrAScale)
{
    const auto result = Calculate();
    ASSERT_TRUE(result.valid) << result.message;
    ASSERT_EQ(result.rows.size(), 13u);
    const auto& rows = result.rows;
    EXPECT_EQ(result.rotation[0], 0);
    EXPECT_EQ(rows[0].plane, rows[0].projected);
    EXPECT_EQ(rows[5].plane, rows[6].plane);
    EXPECT_TRUE(!rows[5].boundary && rows[6].boundary && rows[6].planeNumber == 2);
    EXPECT_NEAR(PlaneDistance(rows[6].plane, rows[12].plane),
                PlaneDistance(rows[6].projected, rows[12].projected), 1e-8);
    // The turn undoes the difference of the meridian convergences, ΔL · sin B.
    const double radian = std::numbers::pi / 180;
    EXPECT_NEAR(result.rotation[1], -0.15 * radian * std::sin(30.511 * radian), 1e-7);
    EXPECT_NEAR(AzimuthRad(rows[6].plane, rows[7].plane) -
                    AzimuthRad(rows[6].projected, rows[7].projected),
                result.rotation[1], 1e-10);

    const auto untied = Calculate(false, false);
    EXPECT_EQ(untied.message, "投影变形已更新");
    EXPECT_EQ(untied.rows[6].plane, untied.rows[6].projected);
}

TEST_F(MountainRoad, DeformationIsTheChangeOfAGroundDistance)
{
    project.projection.scaleFactor = 0.9999;
    settings.planes = {{"P1", "P12", "", "", 103.5, 100, 0}};
    const auto result = Calculate();
    ASSERT_TRUE(result.valid) << result.message;
    const auto& [a, b] = std::tie(result.rows[8], result.rows[9]);
    const Triple chord = ToGeocentric(a.geodetic, {}) - ToGeocentric(b.geodetic, {});
    const double ground = std::hypot(chord[0], chord[1], chord[2]);
    EXPECT_NEAR((a.deformation.total + b.deformation.total) / 2,
                (PlaneDistance(a.plane, b.plane) / ground - 1) * 1e5, 0.1);
    EXPECT_EQ(result.maxDeformation[0], -result.rows[6].deformation.total);
}

TEST_F(MountainRoad, AnExternalOriginGivesPlaceDirectionAndHeights)
{
    settings.externalOrigin = true;
    project.projection.hasHeightAnomaly = true;
    project.projection.heightAnomaly = -30;
    AddTarget("P2", 5000, 8000);
    EXPECT_EQ(Calculate().message, "外部起算或定向点缺少已知平面坐标：P1");
    AddTarget("P1", 4000, 9000);
    project.controls.back().hasComputedPlace = true;
    EXPECT_EQ(Calculate().message, "外部起算或定向点缺少已知平面坐标：P1");
    project.controls.back().hasComputedPlace = false;
    const auto result = Calculate();
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_THAT(result.rows[1].plane,
                testing::ElementsAre(5000, 8000, testing::DoubleNear(430, 1e-6)));
    EXPECT_NEAR(AzimuthRad(result.rows[1].plane, result.rows[0].plane), 0.75 * std::numbers::pi,
                1e-10);
    EXPECT_LE(std::abs(result.rotation[0]), std::numbers::pi);
    EXPECT_EQ(result.rows[5].plane, result.rows[6].plane);
    // The tie only turns towards the known direction point, so a wrong distance must be told.
    const double misfit =
        std::hypot(1000, 1000) - PlaneDistance(result.rows[0].projected, result.rows[1].projected);
    EXPECT_THAT(result.message,
                testing::EndsWith(" " + JqShared::FormatFixedNumber(misfit, 3) + " m"));
}

TEST_F(MountainRoad, SegmentationCutsAtTheClimbAndKeepsTheUsersOrigin)
{
    const auto result = Calculate(true);
    ASSERT_TRUE(result.valid) << result.message;
    const auto& planes = result.settings.planes;
    ASSERT_EQ(planes.size(), 2u);
    EXPECT_EQ(planes[0].basePoint, "P2");
    EXPECT_THAT(planes[0].lastPoint, testing::AnyOf("P6", "P7"));
    EXPECT_NEAR(planes[0].centralMeridian, 104.07, 0.02);
    EXPECT_GT(planes[1].projectionHeight, 1000);

    settings.multiple = false;
    const std::vector<ProjectionPlaneSegment> single{{"P1", "P12", "P2", "P1", 105, 0, 0}};
    EXPECT_TRUE(Calculate(true).settings.planes == single);
    settings.consecutivePoints = 0;
    EXPECT_EQ(Calculate(true).message, "自动分段参数无效");
}

TEST_F(MountainRoad, PointsFollowTheRouteAndThenTheirNumbers)
{
    settings.pointOrder = {"P7", "gone", "P3", "P7"};
    std::string names;
    for (const AdjustedPoint* point : OrderProjectionPoints(project, source))
        names += point->name;
    EXPECT_EQ(names, "P7P3P1P2P4P5P6P8P9P10P11P12");
}

TEST_F(MountainRoad, PlanesThatDontChainAreRefused)
{
    const char* gap = "分段须按当前点序连续覆盖全网，相邻两段仅共用边界起算点";
    const std::pair<ProjectionPlaneSegment, const char*> cases[] = {
        {{"P7", "P12", "P7", "P5", 104, 0, 1}, gap},
        {{"P6", "P11", "P6", "P5", 104, 0, 1}, gap},
        {{"P6", "P13", "P6", "P5", 104, 0, 1}, "源成果缺少点：P13"},
        {{"P6", "P12", "P7", "P5", 104, 0, 1}, "后续段必须以公共边界点起算并引用上一段"},
        {{"P6", "P12", "P6", "P6", 104, 0, 1}, "起算点和定向点不能相同"},
        {{"P6", "P12", "P6", "", 104, 0, 1}, "请先在投影面表中填写起算点和定向点"},
        {{"P6", "P12", "P6", "P8", 104, 0, 1}, "上一段最终成果缺少衔接参考点：P8"},
    };
    for (const auto& [second, message] : cases) {
        settings.planes[1] = second;
        const auto result = Calculate();
        EXPECT_EQ(result.message, message);
        EXPECT_TRUE(!result.valid && result.rows.empty() && result.rotation.empty());
    }
    source.mode = AdjustmentMode::TwoDimensional;
    EXPECT_EQ(Calculate().message, "请先成功计算具有绝对坐标的三维平差成果");
}

TEST_F(MountainRoad, ACancelLeavesNoRows)
{
    const auto result = CalculateProjectionPlanes(project, source, false, true,
                                                  [calls = 0]() mutable { return ++calls > 10; });
    EXPECT_TRUE(result.canceled && !result.valid && result.rows.empty());
    EXPECT_EQ(result.message, "投影计算已取消");
}

} // namespace

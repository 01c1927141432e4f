#include "gnss/conversion/ParameterConversion.h"

#include "gnss/SimulatedNetwork.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/screening/ConstrainedAdjustment.h"
#include "text/NumberText.h"

#include <gmock/gmock.h>

namespace {

using namespace JqDomain;
using namespace JqDomain::Gnss;
using namespace JqAlgorithm::Gnss;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

constexpr double PlantedRotation = 0.003;
constexpr double PlantedScale = 1.00002;
constexpr char NotDetermined[] = "共同点重合、共线或分布不足，无法唯一求出所选模型";

/// A site grid with a tilted height datum.
Triple OnSite(const Triple& plane)
{
    const double north = plane[0] - 3376000;
    const double east = plane[1] - 529000;
    const double cosine = PlantedScale * std::cos(PlantedRotation);
    const double sine = PlantedScale * std::sin(PlantedRotation);
    return {20000 + cosine * north - sine * east, 10000 + sine * north + cosine * east,
            plane[2] + 14 + 2e-5 * north - 3e-5 * east};
}

class SiteGrid : public testing::Test {
protected:
    SiteGrid()
    {
        project.projection = MakeGaussProjectionSettings(114, 0);
        project.projection.forward.Type = HeightFittingType::Plane;
        for (const char* name : {"P1", "P3", "P5", "P7", "P9"}) {
            ControlPoint& control = network.AddTarget(name);
            control.target = OnSite(control.target);
            control.targetVertical = true;
        }
    }

    FreeNetworkConversionResult Convert(const CancelCallback& cancel = {}) const
    {
        return ConvertFreeNetworkParameters(
            project, RunConstrainedAdjustment(project, AdjustmentMode::Free), cancel);
    }

    JqTest::SimulatedNetwork network{{.noiseFactor = 0}};
    Project& project = network.project;
};

TEST_F(SiteGrid, PlantedParametersAreFoundAgainAndCarryEveryPoint)
{
    for (const int type : {HeightFittingType::Plane, HeightFittingType::Tgo}) {
        project.projection.forward.Type = type;
        const auto result = Convert();
        ASSERT_TRUE(result.valid) << result.message;
        const GaussProjectionSettings& settings = result.check.settings;
        EXPECT_NEAR(settings.forward.Ra, PlantedRotation, 1e-10);
        EXPECT_NEAR(settings.forward.Km, PlantedScale, 1e-10);
        EXPECT_EQ(settings.forward.Type, type);
        EXPECT_NEAR(settings.inverse.Ra, -PlantedRotation, 1e-10);
        EXPECT_TRUE(settings.heightFittingConfigured);
        ASSERT_EQ(result.rows.size(), 9u);
        for (const ConvertedPointRow& row : result.rows) {
            EXPECT_THAT(row.target, testing::Pointwise(testing::DoubleNear(1e-5),
                                                       OnSite(network.TruePlane(row.id))));
        }
    }
}

TEST_F(SiteGrid, TheCheckPositionsTheNetworkByItsControlsAndShowsAWrongTarget)
{
    project.hasReference = false;
    project.controls[2].target[0] += 0.5;
    project.controls[0].targetVertical = false;
    const auto check = CheckControlPointsBeforeAdjustment(project);
    ASSERT_TRUE(check.valid) << check.message;
    EXPECT_EQ(check.message, "平差前控制点检查；平面：有效；高程：有效。残差为拟合值减已知值。");
    ASSERT_EQ(check.residuals.size(), 5u);
    for (const CommonPointResidual& row : check.residuals) {
        // A point in the middle keeps four fifths of its error.
        EXPECT_NEAR(row.dx, row.id == "P5" ? -0.4 : 0.1, 0.03) << row.id;
        EXPECT_NEAR(row.dh, 0, 1e-5);
        EXPECT_EQ(row.hasHeight, row.id != "P1");
    }
}

TEST_F(SiteGrid, WhatTheProgramComputedTellsNoParameters)
{
    ControlPoint& computed = project.controls[2];
    computed.target = {1, 2, 3};
    computed.hasComputedPlace = computed.hasComputedHeight = true;
    const auto result = Convert();
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_EQ(result.check.residuals.size(), 4u);
    EXPECT_NEAR(result.check.settings.forward.Ra, PlantedRotation, 1e-10);
    EXPECT_NEAR(result.check.settings.forward.a, 2e-5, 1e-10);

    project.controls = {computed};
    EXPECT_EQ(Convert().message, "四参数拟合不可用：目标坐标由程序算出，请填写已知坐标");
}

TEST_F(SiteGrid, WithoutAHeightFitTheHeightsStayEllipsoidal)
{
    project.projection.forward.Type = HeightFittingType::Quadratic;
    project.projection.forward.f = 99;
    const auto result = Convert();
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_THAT(result.message, HasSubstr("平面：有效；高程：共同点不足"));
    EXPECT_FALSE(result.rows[0].heightFitted);
    EXPECT_EQ(result.rows[0].target[2], result.rows[0].geodetic[2]);
}

TEST_F(SiteGrid, SaysWhyThereIsNoConversion)
{
    int asked = 0;
    ASSERT_TRUE(Convert([&] { return ++asked < 0; }).valid);
    for (const auto& [calls, message] : {std::pair{1, "已取消"}, {asked, "已取消参数转换"}}) {
        const auto result = Convert([left = calls]() mutable { return --left <= 0; });
        EXPECT_TRUE(result.canceled && !result.valid && result.rows.empty());
        EXPECT_EQ(result.message, message);
    }
    project.controls.resize(1);
    EXPECT_EQ(Convert().message, "四参数拟合不可用：有效共同点不足 2 个");
    project.projection.configured = false;
    EXPECT_EQ(Convert().message, "四参数拟合不可用：请先在工程设置中填写目标投影参数");
    project.hasReference = false;
    project.controls.clear();
    EXPECT_EQ(Convert().message, "请先计算具有绝对坐标的自由网成果");
}

TEST_F(SiteGrid, TheTableOfItsControlsGivesTheSameFit)
{
    for (ControlPoint& control : project.controls) {
        control.hasGeodeticInput = true;
        control.geodeticInput = ToGeodetic(control.coordinate, project.sourceEllipsoid);
    }
    project.controls[1].target[2] = NAN;
    network.AddTarget("P2");
    const CommonPointTable table = CommonPointsFromControlPoints(project);
    EXPECT_EQ(table.summary, "有效共同点 5 个；跳过源坐标无效 1 个、目标平面缺失或无效 0 个"
                             "；目标高程无效 1 个，已取消其高程参与");
    project.coordinateParameterRows = table.rows;

    const auto plane = ConvertParametersFromTable(project, CommonPointFitKind::Plane);
    ASSERT_EQ(plane.residuals.size(), 5u) << plane.message;
    EXPECT_NEAR(plane.parameters.forward.Ra, PlantedRotation, 1e-10);
    EXPECT_NEAR(plane.parameters.forward.a, 0, 1e-9);
    const auto height = ConvertParametersFromTable(project, CommonPointFitKind::Height);
    ASSERT_EQ(height.residuals.size(), 4u) << height.message;
    EXPECT_NEAR(height.parameters.forward.a, 2e-5, 1e-10);
    EXPECT_NEAR(height.parameters.forward.b, -3e-5, 1e-10);
}

TEST(CommonPoints, AComputedPositionTakesPartInNoFitByItself)
{
    ControlPoint known{.id = "P1",
                       .target = {55000, 28000, 0},
                       .hasTarget = true,
                       .hasTargetHeight = false,
                       .targetHorizontal = true,
                       .hasGeodeticInput = true,
                       .geodeticInput = {30.5, 114.3, 50.25}};
    ControlPoint computed = known;
    computed.hasComputedPlace = true;
    const auto table = CommonPointsFromControlPoints({.controls = {known, computed}});
    ASSERT_EQ(table.rows.size(), 2u);
    EXPECT_TRUE(table.rows[0].fitsPlane && !table.rows[1].fitsPlane);
    EXPECT_THAT(table.summary, testing::HasSubstr("由程序算出 1 个，不是已知坐标，未勾选平面"));
}

TEST_F(SiteGrid, TheTableFollowsItsControlPoints)
{
    for (ControlPoint& control : project.controls) {
        control.hasGeodeticInput = true;
        control.geodeticInput = ToGeodetic(control.coordinate, project.sourceEllipsoid);
    }
    auto& rows = project.coordinateParameterRows;
    EXPECT_TRUE(PresentCommonPoints(project).empty()) << "nobody has asked for them";
    ControlPoint last = project.controls.back();
    project.controls.pop_back();
    rows = CommonPointsFromControlPoints(project).rows;
    rows[0].fitsPlane = false; // out of the plane fit
    rows.push_back({{"own", "1", "2", "3", "4", "5", "6"}, true, true});
    project.controls[1].target[0] += 7;
    project.controls.push_back(last); // comes later, as do its X and Y
    project.controls.back().hasComputedPlace = true;
    rows = PresentCommonPoints(project);
    EXPECT_EQ(rows[1].Target(0), JqShared::FormatFullNumber(project.controls[1].target[0]));
    EXPECT_FALSE(rows[0].fitsPlane || rows[4].fitsPlane);
    EXPECT_EQ(rows[5].Name(), "own");
    project.controls.back().hasComputedPlace = false;
    project.controls.erase(project.controls.begin() + 1);
    rows = PresentCommonPoints(project);
    EXPECT_EQ(rows.size(), 5u);
    EXPECT_TRUE(!rows[0].fitsPlane && rows[3].fitsPlane);
    EXPECT_EQ(rows[4].Name(), "own");
}

TEST(CommonPoints, CollinearPointsNeverDetermineASlope)
{
    Project project;
    project.projection = MakeGaussProjectionSettings(114, 0);
    std::mt19937 random(3);
    std::uniform_real_distribution<double> step(100, 900);
    for (int draw = 0; draw < 100; ++draw) {
        const double north = step(random);
        const double east = step(random);
        std::vector<T47ControlPoint> points;
        for (const double along : {0.0, 1.0, 2.7}) {
            const double x = 3400000.123 + along * north;
            const double y = 512000.456 + along * east;
            points.push_back({.B = x, .L = y, .x = x, .y = y});
        }
        ASSERT_THAT(FitFourParametersAndHeight(project, points, HeightFittingType::Plane).message,
                    StartsWith(NotDetermined));
        ASSERT_TRUE(FitFourParametersAndHeight(project, points, 0).success);
    }
}

TEST(CommonPoints, SouthAndWestKeepTheirSigns)
{
    Project project;
    project.projection = MakeGaussProjectionSettings(-69, 0);
    const auto fit = [&](const char* latitude, const char* longitude) {
        project.coordinateParameterRows = {{{"A", latitude, longitude, "5", "1000", "1000"}, true},
                                           {{"B", "-33.49", "-70.25", "5", "2109", "1000"}, true}};
        return ConvertParametersFromTable(project, CommonPointFitKind::Plane);
    };
    const auto lettered = fit("33:30:00S", "70°15′00″W");
    ASSERT_TRUE(lettered.success) << lettered.message;
    EXPECT_TRUE(lettered.parameters.forward == fit("-33.5", "-70.25").parameters.forward);
    EXPECT_NEAR(lettered.parameters.forward.Km, 1, 1e-3);
}

TEST(CommonPoints, ABadRowIsNamed)
{
    Project project;
    project.projection = MakeGaussProjectionSettings(114, 0);
    const CommonPointRow first{{"A", "30.5", "114.3", "5", "10", "20", "3"}, true, true};
    const struct {
        CommonPointRow second;
        const char* ending;
    } cases[] = {
        {{{" A ", "30.6", "114.3", "5", "1", "2", "3"}, true, true}, "共同点 A：点号为空或重复"},
        {{{"B", "north", "114.3", "5", "1", "2", "3"}, true, true}, "共同点 B：无法识别源坐标"},
        {{{"B", "3400000", "500000", "5", "1", "2", "3"}, true, true}, "B：源坐标类型混合，请核对"},
        {{{"B", "30.6", "114.3", "5", "1", "2", ""}, true, true}, "B：坐标包含空值或无效数值"},
        {{{"B", "30.6", "114.3", "5", "1", "2", "3"}, true, false}, "二次曲面至少 6 点"},
        {{{"B", "30.5", "114.3", "5", "1", "2", "3"}, true, true}, NotDetermined},
    };
    for (const auto& [second, ending] : cases) {
        project.coordinateParameterRows = {first, second};
        const auto result = ConvertParametersFromTable(project, CommonPointFitKind::Height);
        EXPECT_FALSE(result.success);
        EXPECT_THAT(result.message, EndsWith(ending));
    }
}

} // namespace

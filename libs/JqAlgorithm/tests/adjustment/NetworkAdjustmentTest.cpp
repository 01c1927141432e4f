#include "NetworkFixtures.h"
#include "gnss/quality/AdjustmentInput.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/screening/ControlResiduals.h"

#include <functional>

TEST(NetworkAdjustment, ExampleTriangleComesOut)
{
    const auto free = RunConstrainedAdjustment(ExampleTriangle(), Mode::Free);
    ASSERT_TRUE(free.valid) << free.message;
    EXPECT_THAT(free.baselines[0].residual, Near({0.01, 0, 0}, 1e-9));
    EXPECT_THAT(free.baselines[1].residual, Near({0.01, 0, 0}, 1e-9));
    EXPECT_THAT(free.baselines[2].residual, Near({-0.01, 0, 0}, 1e-9));
    EXPECT_NEAR(free.sigma0, 1, 1e-7);
    EXPECT_EQ(free.unknownCount, 6);
    EXPECT_EQ(free.datumText, "全网三平移内约束（A 仅作成果定位）");
    // The corrections 0, +1 and -1 cm sum to zero. On the equator X is up and Y is east.
    EXPECT_THAT(free.points[1].local, Near({50, 20, 100.01}, 1e-8));
    // χ²(3) has its 2.3 % and 97.7 % points at 0.2036 and 9.531; the reference factor is 10.
    EXPECT_NEAR(free.chiSquare.statistic, 0.03, 1e-8);
    EXPECT_FALSE(free.chiSquare.passed);
    EXPECT_NEAR(free.chiSquare.suggestedReferenceFactor, std::sqrt(3 / 4.8675), 1e-3);
    EXPECT_NEAR(free.baselines[0].maxStandardizedResidual, std::sqrt(4.8675), 1e-3);

    const auto weighted = RunConstrainedAdjustment(ExampleTriangle(), Mode::Weighted);
    ASSERT_TRUE(weighted.valid) << weighted.message;
    const AdjustedPoint& a = weighted.points[0];
    EXPECT_THAT(a.xyz, Near({6378137, 0, 0}, 1e-8));
    EXPECT_THAT((Triple{a.sigmaEast, a.sigmaNorth, a.sigmaUp}), Near({0.03, 0.03, 0.04}, 1e-7));
    EXPECT_THAT(weighted.baselines[2].freeResidual, Near({-0.01, 0, 0}, 1e-9));
    EXPECT_EQ(weighted.controlWeights.at(0).precisionSource, "人工设置");
    EXPECT_FALSE(weighted.autoWeighted);
    ASSERT_TRUE(weighted.freeResult);
    EXPECT_EQ(weighted.freeResult->rawQuality, weighted.rawQuality);
}

TEST(NetworkAdjustment, FreeNetworkMovesItsReferencePointToo)
{
    Project project = ExampleTriangle();
    project.referencePoint = "B"; // A, C and D then need corrections of -1, +1 and +1 cm
    project.importedBaselines.push_back(MakeBaseline("C", "D", {10, 0, 0}));
    const auto result = RunNetworkAdjustment(project, Mode::Free);
    EXPECT_THAT(result.points.at(1).xyz, Near({6378137 - 0.01 / 4, 0, 0}, 1e-8));
}

// The last of two positions that contradict each other is believed.
TEST(NetworkAdjustment, AnUntickedHeightLiftsTheFreeNetworkNoMore)
{
    SimulatedNetwork network;
    network.AddControl("P1", Use::Weighted);
    ControlPoint& wrong = network.AddControl("P9", Use::Weighted, {0, 0, 2});
    const auto height = [&] {
        return Named(RunConstrainedAdjustment(network.project, Mode::Free).points, "P1")
            .geodetic[2];
    };
    const double truth = ToGeodetic(network.truth.at("P1"), {})[2];
    EXPECT_NEAR(height(), truth + 2, 0.03);
    wrong.vertical = false;
    EXPECT_NEAR(height(), truth, 0.03);
}

TEST(NetworkAdjustment, RefusesWithAMessageAndNoResult)
{
    const struct {
        Mode mode;
        std::function<void(Project&)> spoil;
        const char* message;
    } cases[] = {
        {Mode::Free,
         [](Project& p) {
             p.importedBaselines.push_back(MakeBaseline("X", "Y", {1, 1, 1}));
         },
         "基线网络不连通：X、Y 与其余点之间没有参与平差的基线，请分别处理子网或恢复连接基线"},
        {Mode::Rigid, [](Project& p) { p.importedBaselines[1].covariance[1] = 1.1e-4; },
         "基线协方差必须正定：BC"},
        {Mode::Free, [](Project& p) { p.importedBaselines[1].covariance[5] = 0; },
         "基线协方差必须正定：BC"},
        {Mode::Free, [](Project& p) { p.importedBaselines[1].id = "AB"; }, "基线编号重复：AB"},
        {Mode::Free, [](Project& p) { p.importedBaselines[0].delta[2] = NAN; },
         "基线向量包含非有限数值：AB"},
        {Mode::Free, [](Project& p) { p.importedBaselines.clear(); }, "没有参与计算的基线"},
        {Mode::Free, [](Project& p) { p.referencePoint = "Z"; }, "基准点不在当前参与计算的网络中"},
        {Mode::Free, [](Project& p) { p.qualityGrade = "四等"; },
         "质量等级与所选规范不匹配，请重新选择"},
        {Mode::Free,
         [](Project& p) {
             p.controls[0].coordinate = {34e4, 5e5, 20};
         },
         "控制点必须采用米制地心 XYZ：A"},
        {Mode::Free, [](Project& p) { p.controls[0].use = Use(-1); }, "控制点使用方式无效：A"},
        {Mode(4), [](Project&) {}, "未知平差模式"},
        {Mode::Rigid, [](Project& p) { p.controls[0].vertical = false; },
         "约束不足或网形病态，无法唯一确定全部点位分量"},
        {Mode::Weighted, [](Project& p) { p.controls[0].horizontal = false; },
         "约束不足或网形病态，无法唯一确定全部点位分量"},
        {Mode::TwoDimensional, [](Project&) {}, "请先在工程设置中填写目标投影参数"},
        {Mode::Rigid,
         [](Project& p) { p.importedBaselines.pop_back(), p.controls[0].vertical = false; },
         "观测不足，无法确定所有点位分量"},
        {Mode::Weighted, [](Project& p) { p.controls[0].horizontalSigma = 0; },
         "带权控制点精度尚未填写：A"},
        {Mode::Weighted, [](Project& p) { p.controls[0].use = Use::Check; },
         "没有参与约束的控制点，检查点不会参与定基准"},
        {Mode::Weighted, [](Project& p) { p.controls[0].use = Use::Check, p.hasReference = false; },
         "约束平差需要至少一个有效控制点作为地心坐标初值"},
        {Mode::Weighted,
         [](Project& p) { p.importedBaselines.pop_back(), p.controls[0].automaticWeight = true; },
         "自由网缺少可估计的验后尺度，不能自动定权；请补充冗余观测或手工定权（控制点属性里的“定权方式”）"},
        {Mode::Weighted,
         [](Project& p) {
             p.importedBaselines[2].delta[0] += 1, p.controls[0].automaticWeight = true;
         },
         "自由网基线或闭合检核超限，先核查观测再自动估权：AB"},
    };
    for (const auto& c : cases) {
        Project project = ExampleTriangle();
        c.spoil(project);
        const auto result = RunConstrainedAdjustment(project, c.mode);
        EXPECT_EQ(result.message, c.message);
        EXPECT_FALSE(result.valid || result.canceled) << c.message;
        EXPECT_TRUE(result.points.empty() && result.baselines.empty()) << c.message;
    }
}

TEST(NetworkAdjustment, FindsTheMissingHeightInALargeNetworkToo)
{
    SimulatedNetwork network({.rows = 30, .columns = 30});
    network.AddControl("P450", Use::Fixed).vertical = false;
    EXPECT_EQ(RunNetworkAdjustment(network.project, Mode::Rigid).message,
              "约束不足或网形病态，无法唯一确定全部点位分量");
}

TEST(NetworkAdjustment, WithoutAConstrainedHeightItsHeightsAreWithheld)
{
    SimulatedNetwork network;
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddControl(name, Use::Weighted, {0.01, -0.01, 0}).vertical = false;
    for (const Mode mode : {Mode::Weighted, Mode::Rigid}) {
        const auto result = RunConstrainedAdjustment(network.project, mode);
        ASSERT_TRUE(result.valid) << result.message;
        EXPECT_THAT(result.notes, Contains("未约束高程，成果的高程不可使用"));
        const CoordinateRow row = CoordinateRows(network.project, &result).at(4);
        EXPECT_FALSE(row.xyz || row.height);
        const Triple truth = ToGeodetic(network.truth["P5"], {});
        EXPECT_NEAR(row.position->at(0), truth[0], 3e-7); // 3 cm
    }
    for (ControlPoint& control : network.project.controls)
        std::swap(control.horizontal, control.vertical);
    EXPECT_EQ(RunConstrainedAdjustment(network.project, Mode::Rigid).message,
              "没有控制点约束平面位置，请至少勾选一个控制点的“平控”");
}

// A single control carries the whole network along, and nothing in the result shows it.
TEST(NetworkAdjustment, AControlFarFromItsStationIsRefused)
{
    SimulatedNetwork network;
    network.project.hasReference = false;
    for (const auto& [name, xyz] : network.truth)
        network.project.approximateStations.push_back({name, ToGeodetic(xyz, {}), "RINEX:1"});
    // The receiver on P5 still had the position of its last site.
    network.project.approximateStations[4].geodetic[1] += 2;
    ControlPoint& control = network.AddControl("P5", Use::Weighted);
    Triple typed = ToGeodetic(control.coordinate, {});
    for (const Mode mode : {Mode::Weighted, Mode::Rigid})
        EXPECT_TRUE(RunConstrainedAdjustment(network.project, mode).valid);
    typed[0] += 9.0 / 60; // 30°24′ for 30°33′
    control.coordinate = ToGeocentric(typed, {});
    for (const Mode mode : {Mode::Weighted, Mode::Rigid})
        EXPECT_EQ(RunConstrainedAdjustment(network.project, mode).message,
                  "控制点与观测的近似位置不符：P5 相差 16.6 km；"
                  "请核对控制点的点名和坐标，以及站点的近似坐标");
}

TEST(NetworkAdjustment, TakesTenThousandPointsAndNoMore)
{
    SimulatedNetwork line({.rows = 1, .columns = 10001, .spacing = 10});
    EXPECT_EQ(RunNetworkAdjustment(line.project, Mode::Free).message,
              "首版单工程上限为一万点、二十万条基线，请分网处理");
    line.project.importedBaselines.back().enabled = false;
    const auto result = RunNetworkAdjustment(line.project, Mode::Free);
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_EQ(result.points.size(), 10000u);
}

TEST(NetworkAdjustment, OneBaselineWithoutAPositionIsRelativeAndUntested)
{
    Project project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    project.importedBaselines = {MakeBaseline("B", "A", {100, 50, 20})};
    const auto result = RunConstrainedAdjustment(project, Mode::Free);
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_FALSE(result.positioned || result.points[1].hasPlane || result.points[1].precisionValid);
    EXPECT_THAT(result.points[1].xyz, Near({-100, -50, -20}, 1e-12));
    EXPECT_EQ(result.chiSquare.note, "网络没有冗余观测，不能计算 χ²");
    EXPECT_EQ(result.tau.note, "自由度须大于 1");
    EXPECT_THAT(result.notes,
                Contains("未提供地心近似基准，本次为相对 XYZ 网，不输出经纬度和绝对高程"));
    EXPECT_EQ(CoordinateRows(project, &result).at(0).source, "自由网（相对坐标）");

    project.approximateStations = {{"A", {30, 114, 50}, ""}};
    const auto positioned = RunConstrainedAdjustment(project, Mode::Free);
    EXPECT_THAT(positioned.points.at(0).geodetic, Near({30, 114, 50}, 1e-7));
    EXPECT_NEAR(positioned.points[0].plane[1], 500000, 1e-6);
}

TEST(NetworkAdjustment, WithEveryPointHeldTheResidualsAreTheMisclosures)
{
    SimulatedNetwork network({.rows = 2, .columns = 2, .noiseFactor = 0});
    for (const auto& [name, xyz] : network.truth)
        network.AddControl(name, Use::Fixed);
    network.project.importedBaselines[0].delta[1] += 0.2;
    const auto result = RunConstrainedAdjustment(network.project, Mode::Rigid);
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_EQ(result.unknownCount, 0);
    EXPECT_EQ(result.weakestPoint, "");
    EXPECT_THAT(result.baselines[0].residual, Near({0, -0.2, 0}, 1e-8));
    EXPECT_THAT(
        result.baselines[0].checkValues,
        Near(result.baselines[0].residual - result.freeResult->baselines[0].residual, 1e-12));
    EXPECT_TRUE(result.baselines[0].componentExceeded[1]);
}

TEST(NetworkAdjustment, SpurStaysUntestableUnderAVeryWeakDatum)
{
    SimulatedNetwork network({.sigmaHorizontal = 0.0002, .sigmaVertical = 0.0004});
    for (int i = 0; i < 9; ++i) {
        const std::string spur = "S" + network.Name(i);
        network.truth[spur] = network.truth[network.Name(i)] + Triple{50, 50, 50};
        network.AddBaseline(spur, network.Name(i));
    }
    auto& control = network.AddControl("P1", Use::Weighted);
    control.horizontalSigma = control.verticalSigma = 10;
    EXPECT_EQ(RunNetworkAdjustment(network.project, Mode::Weighted).tau.testableComponents, 3 * 16);
}

TEST(NetworkAdjustment, ComponentLimitGrowsWithTheLength)
{
    Project project;
    project.importedBaselines = {MakeBaseline("A", "B", {10000, 0, 0}, 1),
                                 MakeBaseline("A", "B", {10000, 0.1, 0.08}, 2)};
    const auto result = RunNetworkAdjustment(project, Mode::Free);
    EXPECT_NEAR(result.baselines.at(0).checkLimit, 0.042426, 1e-6);
    EXPECT_THAT(result.baselines[0].componentExceeded, ElementsAre(false, true, false));
    EXPECT_EQ(result.exceededBaselines, 2);
}

TEST(NetworkAdjustment, CancelAtAnyMomentLeavesNoResult)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P5", "P7", "P9"}) {
        auto& control = network.AddTarget(name);
        control.coordinate = control.coordinate + network.Draw(0.02, 0.02);
        control.automaticWeight = true;
    }
    for (const Mode mode : {Mode::Free, Mode::Weighted, Mode::Rigid, Mode::TwoDimensional}) {
        int asked = 0;
        std::vector<int> percents;
        const auto whole =
            RunConstrainedAdjustment(network.project, mode,
                                     {[&] { return ++asked < 0; },
                                      [&](int p, const std::string&) { percents.push_back(p); }});
        ASSERT_TRUE(whole.valid) << whole.message;
        EXPECT_TRUE(std::ranges::is_sorted(percents));
        EXPECT_EQ(percents.back(), 100);
        for (int moment = 0; moment < asked; ++moment) {
            int now = 0;
            const auto result =
                RunConstrainedAdjustment(network.project, mode, {[&] { return now++ >= moment; }});
            ASSERT_TRUE(result.canceled && !result.valid && result.points.empty()) << moment;
            ASSERT_EQ(result.message, "已取消平差");
        }
    }
}

TEST(TwoDimensionalAdjustment, WithoutAHeldHeightItsHeightsAreWithheld)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    project.projection.hasHeightAnomaly = true;
    project.projection.sevenForward = {.CX = 90, .CY = -60, .CZ = 40, .RZ = 1e-5};
    project.hasReference = false;
    network.AddTarget("P1").use = Use::Excluded;
    network.AddTarget("P9", {0.07, 0.07, 0}).use = Use::Excluded;
    const std::string note = "未约束高程，成果的高程不可使用";

    const auto flat = RunConstrainedAdjustment(project, Mode::TwoDimensional);
    ASSERT_TRUE(flat.valid) << flat.message;
    const AdjustedPoint& middle = Named(flat.points, "P5");
    EXPECT_GT(std::abs(middle.plane[2] - network.TruePlane("P5")[2]), 50);
    EXPECT_NEAR(middle.plane[0], network.TruePlane("P5")[0] + 0.035, 0.02);
    EXPECT_TRUE(middle.hasPlane && !middle.hasHeight);
    EXPECT_THAT(flat.notes, Contains(note));
    const CoordinateRow row = CoordinateRows(project, &flat).at(0);
    EXPECT_TRUE(row.position && row.plane);
    EXPECT_FALSE(row.xyz || row.height || row.targetHeight);
    EXPECT_EQ(flat.datumText, "目标投影坐标平面固定约束；正常高采用工程常量 h-H");

    project.controls[0].targetVertical = true;
    project.projection.forward.CX = 1e-5;
    const auto held = RunConstrainedAdjustment(project, Mode::TwoDimensional);
    ASSERT_TRUE(held.valid) << held.message;
    EXPECT_THAT(held.points[0].plane, Near(project.controls[0].target, 1e-6));
    EXPECT_TRUE(Named(held.points, "P5").hasHeight);
    EXPECT_NEAR(Named(held.points, "P5").plane[2], network.TruePlane("P5")[2], 0.03);
    EXPECT_THAT(held.notes, Not(Contains(note)));
    EXPECT_THAT(held.datumText, testing::HasSubstr("应用四参数"));
    EXPECT_EQ(held.targetResiduals.size(), 2u);

    project.projection.hasHeightAnomaly = false;
    const auto unconverted = RunConstrainedAdjustment(project, Mode::TwoDimensional);
    EXPECT_THAT(unconverted.notes, Contains(testing::HasSubstr("没有高程转换")));
    EXPECT_THAT(unconverted.notes, Contains(note));
    project.controls[1].targetVertical = true;
    for (const auto type : {JqDomain::HeightFittingType::Constant,
                            JqDomain::HeightFittingType::Plane}) { // two heights give no plane
        project.projection.forward.Type = type;
        const auto advice = Contains(testing::HasSubstr("改选“固定差”"));
        const auto notes = RunConstrainedAdjustment(project, Mode::TwoDimensional).notes;
        EXPECT_EQ(testing::Matches(advice)(notes), type == JqDomain::HeightFittingType::Plane);
    }

    project.projection.hasHeightAnomaly = true;
    for (const char* name : {"P3", "P7"})
        network.AddTarget(name).use = Use::Excluded;
    for (ControlPoint& control : project.controls) {
        control.targetHorizontal = false;
        control.targetVertical = true;
    }
    EXPECT_EQ(RunConstrainedAdjustment(project, Mode::TwoDimensional).message,
              "没有控制点约束平面位置，请至少勾选一个控制点的“平面”");
}

/// Stations were added to the control points while nothing but a receiver's own position was known.
class AddedStations : public testing::Test {
protected:
    AddedStations()
    {
        project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        project.hasReference = false;
        for (const char* name : {"P5", "P2", "P6"}) {
            ControlPoint& station = network.AddTarget(name);
            station.coordinate = station.coordinate + Triple{3, -2, 2};
            station.target = ToTriple(JqAlgorithm::TransformToTargetPlane(
                ToPoint(station.coordinate), project.projection));
            station.hasComputedPosition = station.hasComputedPlace = true;
            station.automaticWeight = true;
        }
    }

    AdjustmentResult Adjusted(Mode mode)
    {
        auto result = RunConstrainedAdjustment(project, mode);
        EXPECT_TRUE(result.valid) << result.message;
        return result;
    }

    double LargestPlaneError(const AdjustmentResult& result) const
    {
        double largest = 0;
        for (const AdjustedPoint& point : result.points) {
            const Triple error = point.plane - network.TruePlane(point.name);
            largest = std::max(largest, std::hypot(error[0], error[1]));
        }
        return largest;
    }

    SimulatedNetwork network;
    Project& project = network.project;
};

TEST_F(AddedStations, FollowTheNetworkAndHoldNothing)
{
    const auto alone = Adjusted(Mode::Rigid);
    const auto free = Adjusted(Mode::Free);
    for (std::size_t i = 0; i < free.points.size(); ++i)
        EXPECT_THAT(alone.points[i].xyz, Near(free.points[i].xyz, 1e-6));
    EXPECT_EQ(CoordinateRows(project, &alone).at(0).source, "三维约束（起算点取自自由网）");
    EXPECT_THAT(RunConstrainedAdjustment(project, Mode::TwoDimensional).message,
                testing::HasSubstr("控制点 P5、P2、P6 的目标平面坐标由程序算出，不参与约束"));
    for (int known = 1; const char* name : {"P1", "P9", "P3", "P7"}) {
        network.AddTarget(name).automaticWeight = true;
        for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional, Mode::Weighted}) {
            if (mode == Mode::Weighted && known < 4)
                continue;
            const auto result = Adjusted(mode);
            EXPECT_LT(LargestPlaneError(result), 0.02) << known << " known, mode " << int(mode);
            EXPECT_FALSE(Named(result.points, "P5").horizontalHeld);
            EXPECT_EQ(mode != Mode::Free,
                      std::ranges::any_of(result.notes, [](const std::string& note) {
                          return note.starts_with("控制点 P5、P2、P6 的") &&
                                 note.find("由程序算出，不参与约束") != note.npos;
                      }));
        }
        ++known;
    }
}

TEST_F(AddedStations, AreNoCommonPoints)
{
    for (const char* name : {"P1", "P9"})
        network.AddTarget(name).automaticWeight = true;
    const auto named = testing::HasSubstr("P5、P2、P6 的经纬度和大地高由程序算出");
    EXPECT_THAT(RunConstrainedAdjustment(project, Mode::Weighted).message, named);
    EXPECT_THAT(ComputeControlResiduals(project).message, named);
    const auto free = Adjusted(Mode::Free);
    EXPECT_THAT(ComputeFreeNetworkSevenParameters(project, free).message, named);

    network.AddTarget("P3").automaticWeight = true;
    EXPECT_THAT(ComputeFreeNetworkSevenParameters(project, free).commonPoints,
                ElementsAre("P1", "P9", "P3"));
}

TEST_F(AddedStations, HoldAsTheyStandWhenTheUserSaysSo)
{
    network.AddTarget("P1");
    ControlPoint& station = project.controls[0];
    station.automaticWeight = false;
    EXPECT_TRUE(Named(Adjusted(Mode::Rigid).points, "P5").horizontalHeld);
    station.hasComputedPlace = false; // X and Y are typed: they say better where it is
    EXPECT_FALSE(Named(Adjusted(Mode::Rigid).points, "P5").horizontalHeld);
    const auto planar = Adjusted(Mode::TwoDimensional);
    EXPECT_TRUE(Named(planar.points, "P5").horizontalHeld);
    EXPECT_FALSE(Named(planar.points, "P2").horizontalHeld);
}

TEST_F(AddedStations, WithKnownPlacesLeaveThePositionApproximate)
{
    const auto note = Contains(testing::HasSubstr("参数由自由网求得时只是近似值"));
    for (ControlPoint& station : project.controls)
        station.hasComputedPlace = false;
    EXPECT_THAT(Adjusted(Mode::TwoDimensional).notes, Not(note));
    project.projection.forward.CX = 1e-5;
    EXPECT_THAT(Adjusted(Mode::TwoDimensional).notes, note);
    project.controls[0].hasComputedPosition = false;
    EXPECT_THAT(Adjusted(Mode::TwoDimensional).notes, Not(note));
}

TEST_F(AddedStations, KeepTheNetworkWhereItWas)
{
    const Triple surveyed = network.truth.at("P1");
    network.AddTarget("P1").automaticWeight = true;
    EXPECT_THAT(Named(Adjusted(Mode::Free).points, "P1").xyz, Near(surveyed, 1e-6));
    project.controls.pop_back();
    const Triple last = Named(Adjusted(Mode::Free).points, "P5").xyz;
    EXPECT_LT(Length(last - project.controls[0].coordinate), 0.02);
    project.approximateStations = {{"P1", {31, 115, 0}, "RINEX:"}};
    EXPECT_THAT(Named(Adjusted(Mode::Free).points, "P5").xyz, Near(last, 1e-5));
}

TEST(TwoDimensionalAdjustment, OneKnownPointPlacesTheNetwork)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.AddTarget("P1", {2, -1, 0});
    const auto result = RunConstrainedAdjustment(network.project, Mode::TwoDimensional);
    ASSERT_TRUE(result.valid) << result.message;
    EXPECT_FALSE(result.heightConstrained || Named(result.points, "P1").verticalHeld);
    for (const AdjustedPoint& point : result.points) {
        const Triple shift = point.plane - network.TruePlane(point.name);
        EXPECT_NEAR(shift[0], 2, 0.02) << point.name;
        EXPECT_NEAR(shift[1], -1, 0.02) << point.name;
    }
}

TEST(TwoDimensionalAdjustment, TargetsOfAnotherPlaneAreRefused)
{
    const auto messageWith = [](double meridian, const Triple& siteGrid) {
        SimulatedNetwork network;
        network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        for (const double share : {1., 1.1}) {
            ControlPoint& control = network.AddTarget(share > 1 ? "P9" : "P1");
            control.target = control.target + share * siteGrid;
        }
        network.project.projection.centralMeridian = meridian;
        return RunConstrainedAdjustment(network.project, Mode::TwoDimensional).message;
    };
    const auto refusal = testing::MatchesRegex(
        "二维目标坐标与工程投影平面不符：P[19] 偏离其近似位置 "
        "[0-9.]+ km；请核对目标坐标、近似经纬度、中央子午线、加常数和四参数.+");
    EXPECT_EQ(messageWith(114, {200, -300, 0}), "平差计算完成");
    EXPECT_THAT(messageWith(114, {-3360000, -520000, 0}), refusal);
    EXPECT_THAT(messageWith(114, {1200, 0, 0}), testing::HasSubstr("：P9 偏离其近似位置 1.3 km"));
    for (const double minutes : {-5, -1, 1, 2})
        EXPECT_THAT(messageWith(114 + minutes / 60, {}), refusal) << minutes;
}

TEST(TwoDimensionalAdjustment, KnownHeightsThatNothingConvertsComeWithAdviceForTheirNumber)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.project.projection.forward.Type = JqDomain::HeightFittingType::Plane;
    for (const auto& [name, advice] : {std::pair("P1", "勾选“使用常量高程异常”"),
                                       {"P3", "改选“固定差”"},
                                       {"P9", "“参数计算”页计算并应用参数"}}) {
        network.AddTarget(name).targetVertical = true;
        EXPECT_THAT(RunConstrainedAdjustment(network.project, Mode::TwoDimensional).notes,
                    testing::Contains(testing::HasSubstr(advice)));
    }
}

// The iteration ends at a micrometre, so each step to the plane must be reversed that exactly.
TEST(TwoDimensionalAdjustment, ReachesItsTargetsOnEveryKindOfPlane)
{
    using Settings = JqDomain::GaussProjectionSettings;
    const std::pair<const char*, std::function<void(Settings&)>> cases[] = {
        {"edge of a numbered zone",
         [](Settings& s) { s.centralMeridian = 111, s.zoneWidth = 6, s.includeZone = true; }},
        {"raised plane", [](Settings& s) { s.projectionHeight = 1500, s.averageLatitude = 30.5; }},
        {"south and west positive", [](Settings& s) { s.northPositive = s.eastPositive = false; }},
        {"another datum",
         [](Settings& s) {
             s.ellipsoid = {"Krasovsky", 6378245, 298.3};
             s.sevenForward = {-15, 150, 80, 2e-5, -1e-5, 3e-5, 8e-6};
         }},
        {"turned site grid, sloping heights",
         [](Settings& s) {
             s.forward = {.CX = -3e6, .CY = -1.4e6, .Ra = 0.3, .Km = 1.0001, .Type = 1};
             s.forward.a = 2e-5, s.forward.b = -3e-5, s.forward.c = -40;
         }},
        {"shifted grid, curved heights",
         [](Settings& s) {
             s.forward = {.CX = -3.3e6, .CY = -5e5, .Type = 2, .a = 1e-11, .c = -2e-11, .f = -70};
         }},
    };
    for (const auto& [name, choose] : cases) {
        SCOPED_TRACE(name);
        SimulatedNetwork network({.spacing = 15000});
        Settings& settings = network.project.projection;
        settings = JqDomain::MakeGaussProjectionSettings(114, 0);
        settings.heightFittingConfigured = true;
        choose(settings);
        for (const char* point : {"P1", "P3", "P8"})
            network.AddTarget(point).targetVertical = point != std::string_view("P3");

        const auto result = RunConstrainedAdjustment(network.project, Mode::TwoDimensional);
        EXPECT_TRUE(result.valid) << result.message;
        for (const AdjustedPoint& point : result.points)
            EXPECT_THAT(point.plane, Near(network.TruePlane(point.name), 0.015)) << point.name;
    }
}

TEST(PlaneCoordinates, FitsOfAnotherPlaneAreNotAppliedToTheStandardZone)
{
    SimulatedNetwork network({.noiseFactor = 0});
    auto& own = network.project.projection;
    const Triple standard =
        (own = JqDomain::MakeGaussProjectionSettings(114, 0), network.TruePlane("P5"));
    own.forward = {.CX = 100, .CY = 200, .Ra = 0.001, .Type = 1, .b = 2e-5, .c = 3};
    const auto middle = [&] {
        return Named(RunConstrainedAdjustment(network.project, Mode::Free).points, "P5");
    };
    EXPECT_THAT(middle().plane, Near(network.TruePlane("P5"), 1e-6));

    own.centralMeridian = 114.5;
    EXPECT_THAT(middle().plane, Near({standard[0], standard[1], network.TruePlane("P5")[2]}, 1e-6));
    EXPECT_TRUE(middle().hasHeight);

    own.centralMeridian = 90; // too far away for the project's own plane
    EXPECT_THAT(middle().plane, Near(standard, 1e-6));
    EXPECT_FALSE(middle().hasHeight);
}

TEST(PlaneCoordinates, AnotherZoneNumberMakesAnotherPlaneOnTheSameMeridian)
{
    SimulatedNetwork network({.southWest = {30.5, 117.3, 50}, .noiseFactor = 0});
    auto& own = network.project.projection;
    own = JqDomain::MakeGaussProjectionSettings(117, 0);
    own.includeZone = true;
    const Triple inZone39 = network.TruePlane("P5");
    own.zoneWidth = 6; // zone 20, so the fit knows eastings that are 19,000 km smaller
    own.forward = {.CX = 205, .CY = -34, .Ra = 1e-5, .Type = 1, .b = 2e-6, .c = -30};

    const auto point = Named(RunConstrainedAdjustment(network.project, Mode::Free).points, "P5");
    EXPECT_THAT(point.plane, Near({inZone39[0], inZone39[1], network.TruePlane("P5")[2]}, 1e-6));
}

TEST(AdjustmentInput, ObservationTimesHaveOneSortableForm)
{
    for (const char* text : {"2024-02-29T10:00:00", "2000-02-29T23:59:59.123456789"})
        EXPECT_TRUE(IsValidObservationTime(text)) << text;
    for (const char* text :
         {"2023-02-29T10:00:00", "2024-02-29T10:00:00Z", "2024-02-29T10:00:00.",
          "2024-02-29T10:00:00.50", "2024-02-29 10:00:00", "1979-12-31T10:00:00",
          "2024-04-31T10:00:00", "2024-01-01T24:00:00", "2024-01-01T10:00:00.1234567891"})
        EXPECT_FALSE(IsValidObservationTime(text)) << text;
}

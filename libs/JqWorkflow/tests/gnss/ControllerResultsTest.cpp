#include "ControllerFixtures.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/conversion/ResultWarnings.h"
#include "gnss/quality/ResultComparisons.h"

using JqWorkflow::CoordinateExportKind;
using testing::ElementsAre;
using testing::HasSubstr;
using enum AdjustmentMode;

namespace {

Controller NetworkController()
{
    SimulatedNetwork network;
    network.project.projection.configured = true;
    network.project.projection.centralMeridian = 114;
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddTarget(name);
    return ControllerOf(network.project);
}

ProjectionPlaneResult ComputedPlanes(const Controller& c)
{
    auto planes = Controller::ComputePlanes(c.Project(), *c.LatestResult(), c.Revision(),
                                            c.LatestResultStamp(), true, true);
    EXPECT_TRUE(planes.valid) << planes.message;
    return planes;
}

Controller FullyComputed()
{
    Controller c = NetworkController();
    for (const auto mode : {Free, Weighted, Rigid, TwoDimensional})
        Adjust(c, mode);
    EXPECT_TRUE(c.AcceptSevenParameterResult(
        Controller::ComputeSevenParameters(c.Project(), c.Result(Free), c.Revision())));
    EXPECT_TRUE(c.AcceptScreeningResult(
        Controller::ComputeScreening(c.Project(), c.ObservationRevision())));
    EXPECT_TRUE(c.AcceptPlanarScreeningResult(
        Controller::ComputePlanarScreening(c.Project(), c.Revision())));
    EXPECT_TRUE(c.AcceptPlaneResult(ComputedPlanes(c)));
    return c;
}

/// The four modes, seven parameters, screening, planar screening and planes.
std::string CurrentResults(const Controller& c)
{
    const bool current[] = {c.HasCurrentResult(Free),        c.HasCurrentResult(Weighted),
                            c.HasCurrentResult(Rigid),       c.HasCurrentResult(TwoDimensional),
                            c.HasCurrentSevenParameters(),   c.HasCurrentScreening(),
                            c.PlanarScreeningResult().valid, c.CurrentPlaneResult() != nullptr};
    std::string marks = "FWR27SPL";
    for (std::size_t i = 0; i < marks.size(); ++i)
        marks[i] = current[i] ? marks[i] : '-';
    return marks;
}

using EditCase = std::function<std::string(Controller&)>;

EditCase Settings(const std::function<void(Project&)>& change)
{
    return [change](Controller& c) {
        Project edited = c.Project();
        change(edited);
        return c.UpdateSettings(edited);
    };
}

EditCase FirstControl(const std::function<void(ControlPoint&)>& change)
{
    return [change](Controller& c) {
        ControlPoint edited = c.Project().controls[0];
        change(edited);
        return c.SetControlPoint(0, edited);
    };
}

} // namespace

TEST(ControllerResults, EachEditOutdatesExactlyWhatDependsOnIt)
{
    const struct {
        const char* logged;
        const char* current;
        EditCase edit;
    } cases[] = {
        {"保存全部基线处理设置", "FWR27SPL",
         [](auto& c) {
             ProcessingSettings settings;
             settings.options["static-frequency"] = "auto"; // as without it
             return c.SaveProcessingSettings({}, settings, true);
         }},
        {"更新投影面分段设置", "FWR27SP-", [](auto& c) { return c.UpdatePlaneSettings({}); }},
        {"修改工程名称", "FWR27S--", Settings([](auto& p) { p.name = "二期"; })},
        {"切换规范/等级，更新质量检核", "FWR27S--",
         Settings([](auto& p) { p.qualityGrade = "三等"; })},
        {"修改工程基准或计算设置", "FWR-7S--",
         Settings([](auto& p) { p.projection.centralMeridian = 114.3; })},
        {"修改控制点约束：P1", "FWR-7S--", FirstControl([](auto& p) { p.target[0] += 0.01; })},
        {"批量修改控制点约束", "FWR-7S--",
         [](auto& c) { return c.SetControlConstraints({.targetVertical = true}); }},
        {"修改工程基准或计算设置", "-----S--",
         Settings([](auto& p) { p.baselineCheckFixedError = 0.02; })},
        {"修改工程基准或计算设置", "--------", Settings([](auto& p) { p.residualLimit = 4; })},
        {"修改控制点约束：P1", "--------", FirstControl([](auto& p) { p.verticalSigma *= 2; })},
        {"批量修改控制点约束", "--------",
         [](auto& c) { return c.SetControlConstraints({.vertical = false}); }},
        {"从站点添加控制点：P5", "--------", [](auto& c) { return c.AddControlFromStation("P5"); }},
        {"从控制点删除：P1、P9", "--------",
         [](auto& c) {
             return c.RemoveControlPoints({"P1", "P9"});
         }},
        {"停用基线：P1-P2", "--------", [](auto& c) { return c.SetBaselineUse("P1-P2", false); }},
        {"删除基线：P1-P2、P4-P1", "--------",
         [](auto& c) {
             return c.DeleteBaselines({"P4-P1", "x", "P1-P2"}) == 2 ? "" : "count";
         }},
    };
    const Controller before = FullyComputed();
    ASSERT_EQ(CurrentResults(before), "FWR27SPL");
    for (const auto& [logged, current, edit] : cases) {
        SCOPED_TRACE(logged);
        Controller c = before;
        ASSERT_EQ(edit(c), "");
        EXPECT_EQ(CurrentResults(c), current);
        EXPECT_EQ(c.Revision(), before.Revision() + 1);
        EXPECT_EQ(c.ObservationRevision() == before.ObservationRevision(), c.HasCurrentScreening());
        EXPECT_EQ(LastChange(c), logged);
        if (c.HasCurrentResult(Rigid)) {
            EXPECT_EQ(c.Result(Rigid).freeResult->revision, c.Revision());
        }
    }
    EXPECT_THAT(before.Project().history.back(),
                testing::ContainsRegex(R"(^\[[0-9-]{10} [0-9:]{8}\] )"));
}

TEST(ControllerResults, RefusedAndIdleEditsChangeNothing)
{
    const std::pair<const char*, EditCase> cases[] = {
        {"", Settings([](auto&) {})},
        {"", FirstControl([](auto&) {})},
        {"", [](auto& c) { return c.UpdatePlaneSettings(c.Project().projectionPlanes); }},
        {"", [](auto& c) { return c.SaveProcessingSettings({}, {}, true); }},
        {"", [](auto& c) { return c.SetControlConstraints({.horizontal = true}); }},
        {"", [](auto& c) { return c.AddControlFromStation("P1"); }},
        {"", [](auto& c) { return c.RemoveControlPoints({"P2"}); }},
        {"", [](auto& c) { return c.SetBaselineUse("P1-P2", true); }},
        {"站点不存在", [](auto& c) { return c.AddControlFromStation("Q"); }},
        {"设置网参考因子必须为正数",
         Settings([](auto& p) { p.configuredNetworkReferenceFactor = NAN; })},
        {"基线检核固定误差和比例误差必须为有限非负数",
         Settings([](auto& p) { p.baselineCheckProportionalErrorPpm = -1; })},
        {"质量规范无效，请重新选择", Settings([](auto& p) { p.qualityStandard = "x"; })},
        {"质量等级与所选规范不匹配，请重新选择", Settings([](auto& p) { p.qualityGrade = "D"; })},
        {"椭球扁率倒数必须在 250～350 范围内",
         Settings([](auto& p) { p.sourceEllipsoid.inverseFlattening = 1; })},
    };
    Controller c = FullyComputed();
    const Controller before = c;
    for (const auto& [error, edit] : cases) {
        EXPECT_EQ(edit(c), error);
        EXPECT_EQ(c.LastError(), error);
        EXPECT_TRUE(c.Project() == before.Project()) << error;
        EXPECT_EQ(c.Revision(), before.Revision());
        EXPECT_EQ(CurrentResults(c), "FWR27SPL");
    }
    EXPECT_THROW((void)c.SetControlPoint(4, {}), std::out_of_range);
    EXPECT_THROW(c.QualityChecks(AdjustmentMode(4)), std::out_of_range);
}

TEST(ControllerResults, KeptResultsFollowTheNewGradeAndProjection)
{
    Controller c = FullyComputed();
    const double east = c.StationCoordinateRows()[0].plane->at(1);
    EXPECT_EQ(c.QualityChecks(Rigid).gradeCode, "四等");
    Project edited = c.Project();
    edited.qualityGrade = "三等";
    edited.projection.centralMeridian = 117;
    ASSERT_EQ(c.UpdateSettings(edited), "");

    const AdjustmentResult fresh = Computed(c, Rigid);
    const AdjustmentResult& kept = c.Result(Rigid);
    EXPECT_EQ(kept.points[0].plane, fresh.points[0].plane);
    EXPECT_EQ(kept.qualityChecks.summary, fresh.qualityChecks.summary);
    EXPECT_EQ(kept.freeResult->qualityChecks.gradeCode, "三等");
    EXPECT_EQ(c.QualityChecks(Rigid).gradeCode, "三等");
    EXPECT_LT(c.StationCoordinateRows()[0].plane->at(1), east - 280000); // three degrees at 30° N
}

TEST(ControllerResults, DropsWhatJobsComputedFromAnOlderProject)
{
    Controller c = FullyComputed();
    const Controller old = c;
    ASSERT_EQ(c.RemoveControlPoints({"P9"}), "");
    EXPECT_FALSE(c.AcceptResult(old.Result(Free)));
    EXPECT_FALSE(c.AcceptScreeningResult(old.ScreeningResult()));
    EXPECT_FALSE(c.AcceptPlanarScreeningResult(old.PlanarScreeningResult()));
    EXPECT_FALSE(c.AcceptBatchResults({}, old.Revision()));
    EXPECT_FALSE(c.ApplyObservationImport(old.Project(), old.Revision(), true));
    EXPECT_FALSE(c.SaveDronePhotos(old.Project(), old.Revision()));
    EXPECT_FALSE(c.AcceptOpenedProject({.success = true}, old.Revision()));
    EXPECT_EQ(Controller::ComputeSevenParameters(c.Project(), c.Result(Free), c.Revision()).message,
              "自由网成果已过期，请重新计算");
    EXPECT_EQ(CurrentResults(c), "--------");

    Adjust(c, Free);
    EXPECT_FALSE(c.AcceptSevenParameterResult(old.SevenParameterResult()));
    const auto planes = ComputedPlanes(c);
    Adjust(c, Rigid); // the same revision, but a newer source
    EXPECT_FALSE(c.AcceptPlaneResult(planes));
    EXPECT_EQ(c.Revision(), old.Revision() + 1);
}

TEST(ControllerResults, AFreeNetworkThatIsComputedAgainGoesWithTheOthersToo)
{
    Controller c = FullyComputed();
    AdjustmentResult again = c.Result(Free);
    again.message = "again";
    ASSERT_TRUE(c.AcceptResult(again));
    for (const AdjustmentMode mode : {Weighted, Rigid, TwoDimensional})
        EXPECT_EQ(c.Result(mode).freeResult->message, "again");
}

TEST(ControllerResults, TheOrderOfAcceptanceDecidesWhatIsShown)
{
    Controller c = NetworkController();
    EXPECT_EQ(c.LatestResultStamp(), 0u);
    AdjustmentResult orphan = Computed(c, Rigid);
    orphan.freeResult.reset();
    EXPECT_FALSE(c.AcceptResult(orphan));

    Adjust(c, Rigid);
    EXPECT_EQ(CurrentResults(c), "F-R-----");
    EXPECT_EQ(c.LatestResult(), &c.Result(Rigid));
    Adjust(c, Weighted);
    Adjust(c, TwoDimensional);
    EXPECT_EQ(c.LatestResult(), &c.Result(Weighted));
    EXPECT_THAT(c.ReportedResults(),
                ElementsAre(&c.Result(Free), &c.Result(Weighted), &c.Result(TwoDimensional)));
    EXPECT_EQ(c.StationCoordinateRows()[0].source, "平面：二维约束；高程：三维约束");
    Adjust(c, Rigid);
    EXPECT_EQ(c.CurrentConstrainedResult(), &c.Result(Rigid));
    EXPECT_EQ(c.StationCoordinateRows()[0].source, "三维约束");

    c = FullyComputed();
    Adjust(c, Free);
    EXPECT_EQ(CurrentResults(c), "FWR2-SP-");
}

// Without a held height the plane adjustment lifts or sinks the whole network.
TEST(ControllerResults, HeightsAreThoseOfTheSpatialResultBeforeAPlaneOne)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddTarget(name, {0.2, 0, 0});
    Controller c = ControllerOf(network.project);
    const auto row = [&] {
        return *std::ranges::find(c.StationCoordinateRows(), "P5", &CoordinateRow::name);
    };
    Adjust(c, Rigid);
    const CoordinateRow spatial = row();
    Adjust(c, TwoDimensional);
    const CoordinateRow both = row();
    EXPECT_EQ(both.height, spatial.height);
    EXPECT_EQ(both.targetHeight, spatial.targetHeight);
    EXPECT_EQ(both.xyz, spatial.xyz);
    EXPECT_NEAR(both.plane->at(0), spatial.plane->at(0) + 0.2, 0.02);

    ASSERT_EQ(c.AddControlFromStation("P5"), "");
    const ControlPoint added = c.Project().controls.back();
    EXPECT_EQ(added.coordinate, *spatial.xyz);
    EXPECT_NEAR(added.geodeticInput[2], *spatial.height, 1e-6);
    EXPECT_EQ(added.target, (Triple{spatial.plane->at(0), spatial.plane->at(1), 0}));
    EXPECT_FALSE(added.hasTargetHeight) << "nothing converts heights";
}

TEST(ControllerResults, HeightsThatNoControlHoldsAreNotPassedOn)
{
    Controller c = NetworkController();
    ASSERT_EQ(c.SetControlConstraints({.vertical = false}), "");
    Adjust(c, Rigid);
    EXPECT_EQ(c.LatestResult(), &c.Result(Free)); // for the projection planes
    EXPECT_EQ(c.StationCoordinateRows()[4].source, "三维约束");
    EXPECT_FALSE(c.StationCoordinateRows()[4].height);
    EXPECT_THAT(c.AddControlFromStation("P5"), HasSubstr("未约束高程"));
    Adjust(c, TwoDimensional);
    EXPECT_EQ(c.StationCoordinateRows()[4].source, "平面：二维约束；高程：自由网");
}

TEST(ControllerResults, OnlyComputedTargetsFollowTheProjection)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddTarget(name, {0.2, 0, 0});
    Controller c = ControllerOf(network.project);
    Adjust(c, Rigid);
    ASSERT_EQ(c.AddControlFromStation("P5"), "");
    const std::vector<ControlPoint> before = c.Project().controls;

    Project edited = c.Project();
    edited.projection.centralMeridian = 117;
    ASSERT_EQ(c.UpdateSettings(edited), "");
    const std::vector<ControlPoint>& after = c.Project().controls;
    EXPECT_EQ(after[0].target, before[0].target);
    EXPECT_LT(after.back().target[1], before.back().target[1] - 280000); // 3 degrees at 30° N
}

TEST(ControllerResults, WhatNobodyGaveFollowsTheNetwork)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    Controller c = ControllerOf(network.project);
    Adjust(c, Free);
    for (const char* name : {"P1", "P9", "P5", "P6"})
        ASSERT_EQ(c.AddControlFromStation(name), "");
    const std::vector<ControlPoint> before = c.Project().controls;
    ControlPoint typed = before[0], weighted = before[1], unticked = before[3];
    typed.target = {51234.5678, 30987.6543, 25};
    typed.hasTargetHeight = true;
    weighted.automaticWeight = false; // which gives its position, as it stands
    weighted.horizontalSigma = weighted.verticalSigma = 0.01;
    ASSERT_EQ(c.SetControlPoint(0, typed), "");
    ASSERT_EQ(c.SetControlPoint(1, weighted), "");
    unticked.automaticWeight = false;
    unticked.use = ControlPointUse::Excluded;
    ASSERT_EQ(c.SetControlPoint(3, unticked), "");

    Project moved = c.Project(); // the antennas at P5 and P6 were 0.1 m off
    for (Baseline& baseline : moved.importedBaselines) {
        for (const char* station : {"P5", "P6"})
            baseline.delta[2] += 0.1 * ((baseline.to == station) - (baseline.from == station));
    }
    ASSERT_TRUE(c.AcceptOpenedProject({.success = true, .project = moved}, c.Revision()));
    Adjust(c, Rigid);
    const auto& after = c.Project().controls;
    EXPECT_EQ(after[0].target, typed.target);
    EXPECT_EQ(after[1].coordinate, before[1].coordinate);
    for (const std::size_t following : {2, 3})
        EXPECT_NEAR(after[following].coordinate[2] - before[following].coordinate[2], 0.1, 1e-3);
    EXPECT_NEAR(after[2].target[0] - before[2].target[0], 0.1 * std::cos(30.5 / 57.3), 1e-2);
}

TEST(ControllerResults, AComputedTargetHasAHeightWhileHeightsAreConverted)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    Controller c = ControllerOf(network.project);
    const auto setAnomaly = [&](double anomaly) {
        Project edited = c.Project();
        edited.projection.hasHeightAnomaly = anomaly != 0;
        edited.projection.heightAnomaly = anomaly;
        EXPECT_EQ(c.UpdateSettings(edited), "");
    };
    setAnomaly(-12);
    Adjust(c, Free);
    for (const char* name : {"P4", "P5"})
        ASSERT_EQ(c.AddControlFromStation(name), "");
    const std::size_t computed = c.Project().controls.size() - 2, typed = computed + 1;
    const ControlPoint before = c.Project().controls[computed];
    EXPECT_NEAR(before.target[2], before.geodeticInput[2] + 12, 1e-6);

    ControlPoint edited = c.Project().controls[typed];
    edited.target[2] = 64.5;
    ASSERT_EQ(c.SetControlPoint(typed, edited), "");
    setAnomaly(-13);
    EXPECT_NEAR(c.Project().controls[computed].target[2], before.target[2] + 1, 1e-6);
    setAnomaly(0);
    EXPECT_FALSE(c.Project().controls[computed].hasTargetHeight);
    EXPECT_EQ(c.Project().controls[typed].target[2], 64.5);

    Project moved = c.Project();
    moved.projection.centralMeridian = 117;
    ASSERT_EQ(c.UpdateSettings(moved), "");
    EXPECT_EQ(c.Project().controls[typed].target[2], 64.5);
    EXPECT_LT(c.Project().controls[typed].target[1], edited.target[1] - 280000);
}

TEST(ControllerResults, TheLastOneIsJudgedWithTheObservationsAsTheyAreNow)
{
    SimulatedNetwork network;
    network.AddBaseline("P1", "P2").delta[2] += 1;
    Controller c = ControllerOf(network.project);
    const auto warnings = [&c] {
        return JqAlgorithm::Gnss::FindResultDoubts(c.Project(), c.LastAcceptedOrEmpty()).warnings;
    };
    EXPECT_THAT(warnings(), ElementsAre(HasSubstr("闭合环")));
    Adjust(c, Free);
    EXPECT_THAT(warnings(), ElementsAre(HasSubstr("闭合环")));
    ASSERT_EQ(c.SetBaselineUse("P1-P2#2", false), "");
    EXPECT_THAT(warnings(), testing::IsEmpty());
}

TEST(ControllerResults, ParametersFittedToAFreeNetworkAreNamedUntilItsPositionsAreReplaced)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.project.projection.forward.CX = 100;
    Controller c = ControllerOf(network.project);
    Adjust(c, Free);
    const auto typeTarget = [&c](std::size_t index) {
        ControlPoint edited = c.Project().controls.at(index);
        edited.target[0] += 0.01;
        EXPECT_EQ(c.SetControlPoint(index, edited), "");
    };
    ASSERT_EQ(c.AddControlFromStation("P5"), "");
    EXPECT_EQ(JqAlgorithm::Gnss::FindApproximateFit(c.Project()), "") << "it takes no part";
    typeTarget(0);
    EXPECT_THAT(JqAlgorithm::Gnss::FindApproximateFit(c.Project()), HasSubstr("控制点 P5 "));
    ControlPoint known = c.Project().controls[0];
    known.coordinate[0] += 1;
    ASSERT_EQ(c.SetControlPoint(0, known), "");
    EXPECT_EQ(JqAlgorithm::Gnss::FindApproximateFit(c.Project()), "");
}

// Baselines alone don't say where they lie: one point's position, be it a telephone's, places them.
TEST(ControllerResults, PositionsOfAFreeNetworkAreCommonPointsBesideTheOneThatPlacedIt)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.project.hasReference = false;
    ControlPoint& given = network.AddTarget("P5");
    given.coordinate[0] += 3;
    given.source = "点.csv";
    given.hasGeodeticInput = true;
    given.geodeticInput = JqAlgorithm::Gnss::ToGeodetic(given.coordinate, {});
    Controller c = ControllerOf(network.project);
    Adjust(c, Free);
    for (const char* name : {"P1", "P3", "P9"}) {
        ASSERT_EQ(c.AddControlFromStation(name), "");
        ControlPoint known = c.Project().controls.back();
        known.target = network.TruePlane(name);
        ASSERT_EQ(c.SetControlPoint(c.Project().controls.size() - 1, known), "");
    }
    const auto ticks = [&c] {
        std::string marks;
        for (const auto& row : c.ProjectControlPoints().rows)
            marks += row.fitsPlane ? '1' : '0';
        return marks;
    };
    EXPECT_EQ(ticks(), "1111");
    ControlPoint wrong = c.Project().controls[1];
    wrong.targetHorizontal = false;
    ASSERT_EQ(c.SetControlPoint(1, wrong), "");
    EXPECT_EQ(ticks(), "1011");
    wrong.target[0] += 0.01; // corrected
    ASSERT_EQ(c.SetControlPoint(1, wrong), "");
    EXPECT_EQ(ticks(), "1111");
    ControlPoint surveyed = c.Project().controls[0];
    surveyed.coordinate[0] -= 3;
    ASSERT_EQ(c.SetControlPoint(0, surveyed), "");
    Adjust(c, Rigid);
    EXPECT_EQ(ticks(), "1111");
    for (const auto& row : c.ProjectControlPoints().rows) // they have moved with it
        EXPECT_NEAR(std::stod(row.Source(0)),
                    JqAlgorithm::Gnss::ToGeodetic(network.truth.at(row.Name()), {})[0], 1e-6);
}

// It leaves directions and lengths to the settings' plane.
TEST(ControllerResults, WhatOneKnownPointGaveHoldsNoOtherPlaneBesideIt)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.AddTarget("P1");
    Controller c = ControllerOf(network.project);
    Adjust(c, TwoDimensional);
    ASSERT_EQ(c.AddControlFromStation("P9"), "");
    network.project.projection.projectionHeight = 1500;
    ASSERT_EQ(Settings([&](Project& p) { p.projection = network.project.projection; })(c), "");
    Adjust(c, TwoDimensional);
    const auto distance = [](const Triple& from, const Triple& to) {
        return std::hypot(to[0] - from[0], to[1] - from[1]);
    };
    const auto& points = c.Result(TwoDimensional).points;
    EXPECT_NEAR(distance(points.front().plane, points.back().plane),
                distance(network.TruePlane("P1"), network.TruePlane("P9")), 0.02);
}

// The known point's own latitude is some metres off, and its X and H are not.
TEST(ControllerResults, WhatAPlaneAdjustmentPlacedBendsNoFreeNetworkLater)
{
    SimulatedNetwork network;
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.project.projection.hasHeightAnomaly = true;
    network.project.projection.heightAnomaly = 20;
    network.project.referenceCoordinate[0] += 3;
    network.AddTarget("P1").targetVertical = true;
    Controller c = ControllerOf(network.project);
    Adjust(c, TwoDimensional);
    ASSERT_EQ(c.AddControlFromStation("P5"), "");
    ASSERT_EQ(c.RemoveControlPoints({"P1"}), "");
    Adjust(c, Rigid);
    EXPECT_EQ(c.StationCoordinateRows()[7].source, "三维约束（起算点取自自由网）");
    ASSERT_EQ(c.AddControlFromStation("P8"), "");
    Adjust(c, Free);
    ASSERT_EQ(c.AddControlFromStation("P3"), "");
    Adjust(c, Rigid);
    EXPECT_EQ(c.Result(Rigid).exceededBaselines, 0);
}

TEST(ControllerResults, AStationWithoutASpatialCoordinateBecomesNoControlPoint)
{
    Controller c = NetworkController();
    AdjustmentResult planar = Computed(c, TwoDimensional);
    AdjustmentResult relative = *planar.freeResult;
    relative.positioned = false;
    planar.freeResult = std::make_shared<const AdjustmentResult>(relative);
    ASSERT_TRUE(c.AcceptResult(planar));
    EXPECT_THAT(c.AddControlFromStation("P5"), HasSubstr("没有三维平差成果"));
    EXPECT_EQ(c.Project().controls.size(), 4u);

    // Baselines alone don't say where they lie, and adjusting them doesn't help.
    SimulatedNetwork unplaced;
    unplaced.project.approximateStations.clear();
    unplaced.project.hasReference = false;
    c = ControllerOf(unplaced.project);
    Adjust(c, Free);
    EXPECT_THAT(c.AddControlFromStation("P5"), HasSubstr("概略经纬度"));
}

TEST(ControllerResults, NothingStaleIsComparedOrExported)
{
    const TempFolder folder;
    Controller c = FullyComputed();
    for (std::size_t i = 0; i < JqAlgorithm::Gnss::ComparisonDefinitionTable().size(); ++i)
        EXPECT_FALSE(c.ComparisonRows(i).rows.empty()) << i;
    const auto conversion =
        Controller::ComputeParameterConversion(c.Project(), c.Result(Free), c.Revision());
    EXPECT_EQ(c.ExportParameterConversion(folder.utf8Path("a.csv"), conversion), "");
    EXPECT_EQ(c.ExportOnePointOneDirection(folder.utf8Path("planes")), "");
    EXPECT_TRUE(c.HasExportableCoordinates(CoordinateExportKind::Stations));

    ASSERT_EQ(c.SetStationGeodetic("P2", 30.5, 114.31, 60), "");
    EXPECT_EQ(c.StationCoordinateRows()[0].source,
              "平面：二维约束（待重算）；高程：三维约束（待重算）");
    EXPECT_EQ(c.StationCoordinateRows()[1].source, "用户定义");
    EXPECT_EQ(*c.StationCoordinateRows()[1].xyz, c.ConvertGeodetic({30.5, 114.31, 60}, false));
    EXPECT_EQ(c.AddControlFromStation("P2"),
              "该站点没有可用的绝对坐标，无法添加为控制点。请先执行自由网平差");
    EXPECT_EQ(c.ComparisonRows(2).message, "缺少当前有效成果：自由网、七参");
    EXPECT_EQ(c.ComparisonRows(9).message, "缺少当前有效成果：二维约束");
    EXPECT_FALSE(c.HasExportableCoordinates(CoordinateExportKind::Stations));
    const std::string path = folder.utf8Path("b.csv");
    EXPECT_EQ(c.ExportCoordinates(path, CoordinateExportKind::Stations),
              "没有当前有效的坐标成果可导出");
    EXPECT_NE(c.ExportComparison(path, 0), "");
    EXPECT_THAT(c.ExportOnePointOneDirection(path), HasSubstr("已过期"));
    Adjust(c, Free);
    EXPECT_THAT(c.ExportParameterConversion(path, conversion), HasSubstr("已过期"));
    EXPECT_THAT(c.MissingComparisonSources(2), ElementsAre(ComparisonSource::SevenParameter));
    EXPECT_FALSE(QFile::exists(folder.path("b.csv")));
}

TEST(ControllerResults, BatchSwitchesTurnEveryUseIntoWeightedOrExcluded)
{
    using Use = ControlPointUse;
    SimulatedNetwork network;
    network.AddControl("P1", Use::Fixed);
    network.AddControl("P2", Use::Check);
    Controller c = ControllerOf(network.project);
    ASSERT_EQ(c.SetControlConstraints({.vertical = false}), "");
    const auto state = [&](int i) {
        const ControlPoint& point = c.Project().controls[i];
        return std::tuple(point.use, point.horizontal, point.vertical);
    };
    EXPECT_EQ(state(0), std::tuple(Use::Weighted, true, false));
    EXPECT_EQ(state(1), std::tuple(Use::Excluded, false, false));
}

#include "gnss/quality/QualityChecks.h"
#include "NetworkFixtures.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/ResultWarnings.h"
#include "gnss/quality/CoordinateListings.h"
#include "gnss/quality/LoopSearch.h"
#include "gnss/quality/ObservationDoubt.h"
#include "gnss/quality/QualityStandards.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/quality/ResultGrading.h"

#include <bit>
#include <set>

using Kind = QualityCheckKind;
using Status = QualityStatus;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

const std::string CapNote = "质量检核达到搜索或结果数量上限，报告只保留部分逐项结果。";

std::vector<QualityCheckItem> ItemsOf(const QualityCheckSet& set, Kind kind)
{
    std::vector<QualityCheckItem> items;
    std::ranges::copy_if(set.items, std::back_inserter(items),
                         [&](const QualityCheckItem& item) { return item.kind == kind; });
    return items;
}

/// Sides of 3, 4 and 5 km that close to `gap` in Z, observed together.
Project Triangle(double gap)
{
    Project project;
    project.importedBaselines = {MakeBaseline("A", "B", {3000, 0, 0}, 0),
                                 MakeBaseline("B", "C", {0, 4000, 0}, 0),
                                 MakeBaseline("A", "C", {3000, 4000, -gap}, 0)};
    return project;
}

/// A point set is a chordless cycle when it hangs together and each has two neighbours in it.
std::set<unsigned> CyclesByTrial(const std::vector<unsigned>& neighbours)
{
    std::set<unsigned> cycles;
    for (unsigned set = 1; set < 1u << neighbours.size(); ++set) {
        unsigned reached = set & -set;
        bool twoEach = true;
        for (std::size_t step = 0; step < neighbours.size() * neighbours.size(); ++step) {
            const std::size_t point = step % neighbours.size();
            if (reached >> point & 1) {
                reached |= neighbours[point] & set;
                twoEach = twoEach && std::popcount(neighbours[point] & set) == 2;
            }
        }
        if (twoEach && reached == set)
            cycles.insert(set);
    }
    return cycles;
}

} // namespace

TEST(QualityStandards, RailwayIsHonouredButNotOffered)
{
    EXPECT_TRUE(FindQualityStandard("TB10101_2018"));
    EXPECT_FALSE(FindQualityStandard("gbt18314_2024"));
    const auto& catalogue = QualityStandardCatalogue();
    ASSERT_EQ(catalogue.size(), 3u);
    std::string rows;
    for (const auto& row : catalogue[2].grades[2].limits)
        rows += row.label + "=" + row.value + "\n";
    EXPECT_EQ(rows,
              "平均边长 (km)=2.000\n固定误差 a (mm)=10.000\n比例误差 b (mm/km)=5.000\n"
              "最弱边边长相对中误差=1/45000\n复测基线限差=2√2σ\n"
              "同步环分量/全长相对闭合差=6.000 / 10.000 ppm\n"
              "异步环分量/全长限差=2√nσ / 2√(3n)σ\n异步环最大边数=10\n无约束平差基线改正数=3σ\n");
    EXPECT_EQ(catalogue[0].grades[0].limits.back().value, "不适用");
}

TEST(RawChecks, TellsSessionsRepeatsAndKindsOfLoopApart)
{
    Project project = Triangle(0.004);
    project.importedBaselines.push_back(MakeBaseline("B", "A", {-3000.02, 0.005, 0}, 1));
    project.importedBaselines.push_back(MakeBaseline("X", "Y", {1, 1, 1}, 1)); // another crew
    const auto set = CheckRawObservations(project)->checks;
    EXPECT_EQ(set.sessionCount, 3);
    ASSERT_EQ(set.items.size(), 3u);
    const auto& repeat = set.items[0];
    EXPECT_EQ(repeat.name, "A—B");
    EXPECT_EQ(repeat.message, "不同时段 S1,S2，共 2 次观测");
    EXPECT_THAT((Triple{repeat.component1Mm, repeat.component2Mm, repeat.totalMm}),
                Near({20, 5, 20}, 1e-4));
    EXPECT_NEAR(repeat.evaluations.at(0).totalLimitMm, 89.44, 0.01);
    EXPECT_EQ(set.items[1].kind, Kind::SynchronousLoop);
    EXPECT_EQ(set.items[1].name, "A—B—C");
    EXPECT_NEAR(set.items[1].component3Mm, 4, 1e-9);
    EXPECT_EQ(set.items[2].kind, Kind::AsynchronousLoop);
    EXPECT_THAT(set.items[2].baselineIds, ElementsAre("BA1", "BC", "AC"));
    EXPECT_NEAR(set.items[2].component1Mm, 20, 1e-6);
    EXPECT_EQ(set.summary, "D级网：已检核项目未见超限。");

    project.importedBaselines[3] = MakeBaseline("B", "A", {-3000.2, 0, 0});
    const auto untimed = CheckRawObservations(project)->checks;
    EXPECT_EQ(StatusOf(untimed.items.at(0)), Status::ExceededProvisional);
    EXPECT_EQ(untimed.items.at(2).kind, Kind::UndeterminedLoop);
    EXPECT_EQ(untimed.summary, "D级网：已完成限差比较的项目存在超限；未检核 1 项。");

    project.importedBaselines[3] = MakeBaseline("B", "A", {-3000.2, 0, 0}, 0);
    EXPECT_TRUE(ItemsOf(CheckRawObservations(project)->checks, Kind::RepeatedBaseline).empty());
}

TEST(ResultWarnings, AnAntennaHeightThatIsOffIsNamedThoughAllLengthsAgree)
{
    // Z is up. On the second day C's antenna was entered 0.1 m too low.
    Project project = Triangle(0);
    const auto warnings = [&project] {
        AdjustmentResult result;
        result.rawQuality = CheckRawObservations(project);
        return FindResultDoubts(project, result).warnings;
    };
    project.importedBaselines.push_back(MakeBaseline("B", "A", {-3000.01, 0, 0.03}, 1));
    EXPECT_THAT(warnings(), testing::IsEmpty());
    project.importedBaselines.push_back(MakeBaseline("B", "C", {0, 4000, 0.1}, 1));
    EXPECT_EQ(CheckRawObservations(project)->checks.summary, "D级网：已检核项目未见超限。");
    EXPECT_THAT(warnings(), ElementsAre(StartsWith("重复基线或闭合环 B—C 相差达 0.100 m")));
    project.importedBaselines.push_back(MakeBaseline("C", "A", {-3000, -4000, -0.1}, 1));
    EXPECT_THAT(warnings(), ElementsAre(StartsWith("C 的重复基线或闭合环等相差达 0.100 m")));
    project.importedBaselines[0].delta[2] = 0.09;
    EXPECT_THAT(warnings(), ElementsAre(StartsWith("重复基线或闭合环 A—B 等相差达 0.1")));
}

TEST(ResultWarnings, ParametersThatTheCommonPointsNoLongerGiveAreNamed)
{
    SimulatedNetwork network({.rows = 4});
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P4", "P6", "P7", "P9", "P10", "P12"}) {
        ControlPoint& control = network.AddTarget(name);
        control.hasGeodeticInput = true;
        control.geodeticInput = ToGeodetic(control.coordinate, {});
    }
    ControlPoint& wrong = project.controls[3];
    wrong.target[0] += 0.09;
    project.coordinateParameterRows = CommonPointsFromControlPoints(project).rows;
    project.commonPointFit = project.projection.forward =
        ConvertParametersFromTable(project, CommonPointFitKind::Plane).parameters.forward;
    project.projection.inverse = InvertFourParameters(project.projection.forward);
    const auto warnings = [&project](Mode mode) {
        return FindResultDoubts(project, RunConstrainedAdjustment(project, mode)).warnings;
    };
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), testing::IsEmpty());
    wrong.target[0] -= 0.09;
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), ElementsAre(HasSubstr("已知点 P6 有改动，")));
    project.projection.forward = {.CX = 1e-4}; // of which the table says nothing
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), testing::IsEmpty());
}

TEST(ResultWarnings, APlaneOfHeightsIsNotJudgedByTheTwoPointsThatAreLeft)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    project.projection.forward = {.Type = JqDomain::HeightFittingType::Plane, .c = -14.25};
    project.commonPointFit = project.projection.forward;
    for (const char* name : {"P1", "P6", "P8"}) {
        ControlPoint& control = network.AddTarget(name);
        control.hasGeodeticInput = control.hasTargetHeight = control.targetVertical = true;
        control.geodeticInput = ToGeodetic(control.coordinate, {});
    }
    project.coordinateParameterRows = CommonPointsFromControlPoints(project).rows;
    const auto free = RunConstrainedAdjustment(project, Mode::Free);
    for (std::size_t deleted = 0; deleted < 3; ++deleted) {
        Project later = project;
        later.controls.erase(later.controls.begin() + deleted);
        EXPECT_EQ(FindKnownDoubts(later, free).reach, "") << deleted;
    }
}

TEST(ResultWarnings, AMarkThatWasResetUnderItsOldNameIsNamed)
{
    Project project = Triangle(0);
    project.importedBaselines.push_back(MakeBaseline("B", "A", {-3000.44, 0, 0}, 1));
    project.importedBaselines.push_back(MakeBaseline("B", "C", {-0.44, 4000, 0}, 1));
    EXPECT_THAT(
        FindObservationDoubt(CheckRawObservations(project)->checks),
        testing::AllOf(StartsWith("B 的重复基线或闭合环等相差达 0.440 m，"), HasSubstr(" 项超限")));
}

TEST(ResultWarnings, ALoopOfOneSessionBlamesABaselineAndNoAntenna)
{
    EXPECT_EQ(FindObservationDoubt(CheckRawObservations(Triangle(0.1))->checks),
              "重复基线或闭合环 A—B—C 相差达 0.100 m，1 项超限："
              "天线高和对中不影响同步环，多半是其中有基线没有解算好，请查看它们的残差");
}

TEST(ResultWarnings, AHeightThatWasUntickedAmongOthersIsNotCompared)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    project.projection.hasHeightAnomaly = true;
    for (const char* name : {"P1", "P3", "P9"})
        network.AddTarget(name);
    project.controls[2].target[2] += 1;
    const auto free = RunConstrainedAdjustment(project, Mode::Free);
    const auto isNamed = [&] { return !FindResultDoubts(project, free).warnings.empty(); };
    EXPECT_TRUE(isNamed()) << "an imported list waits for its ticks";
    project.controls[0].targetVertical = project.controls[1].targetVertical = true;
    EXPECT_FALSE(isNamed());
    project.controls[2].targetVertical = true;
    EXPECT_TRUE(isNamed());
}

TEST(ResultWarnings, HeightsAboveSeaThatPassedForEllipsoidalOnesAreNamed)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P7"}) {
        ControlPoint& control = network.AddControl(name, ControlPointUse::Fixed);
        Triple geodetic = ToGeodetic(control.coordinate, {});
        const Triple receiver = ToGeocentric({geodetic[0], geodetic[1], geodetic[2] + 6}, {});
        project.files.push_back({.station = name, .hasPosition = true, .position = receiver});
        geodetic[2] += 27;
        control.coordinate = ToGeocentric(geodetic, {});
    }
    const auto warnings = [&project] {
        return FindResultDoubts(project, RunConstrainedAdjustment(project, Mode::Rigid)).warnings;
    };
    EXPECT_THAT(warnings(), ElementsAre(HasSubstr("单点定位的高度相差约 21 m")));
    project.files.pop_back();
    EXPECT_THAT(warnings(), testing::IsEmpty()) << "two receivers may be wrong";
}

TEST(ResultWarnings, AControlPointAtAStationOfAnotherNameIsNamed)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.AddControl("P1", ControlPointUse::Fixed);
    const auto warnings = [&project] {
        return FindResultDoubts(project, RunConstrainedAdjustment(project, Mode::Rigid)).warnings;
    };
    ControlPoint& other = network.AddControl("P3", ControlPointUse::Fixed);
    other.id = "p3";
    EXPECT_THAT(warnings(), ElementsAre(StartsWith("控制点 p3（测站 P3）没有参与平差")));
    other.coordinate = other.coordinate + Triple{100, 0, 0};
    EXPECT_THAT(warnings(), testing::IsEmpty()) << "the county's list has more points";
}

TEST(ResultWarnings, AMarkWithTwoNamesIsNamedUnlessItsSessionsOverlap)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.truth["p3"] = network.truth.at("P3") + Triple{0.01, 0, 0};
    network.AddBaseline("P5", "p3");
    project.files = {{.station = "P3", .startGps = 0, .endGps = 3600},
                     {.station = "p3", .startGps = 7200, .endGps = 9000}};
    const auto warnings = [&project] {
        return FindResultDoubts(project, RunConstrainedAdjustment(project, Mode::Free)).warnings;
    };
    EXPECT_THAT(warnings(), ElementsAre(StartsWith("测站 P3 和 p3 在同一位置")));
    project.files[1].startGps = 3000;
    EXPECT_THAT(warnings(), testing::IsEmpty()) << "two receivers can't stand on one mark";
}

TEST(ResultWarnings, WhatDiffersFromKnownCoordinatesIsNamedHeldOrNot)
{
    SimulatedNetwork network;
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddTarget(name, {0.03, -0.03, 0});
    const auto warnings = [&project](Mode mode) {
        return FindResultDoubts(project, RunConstrainedAdjustment(project, mode)).warnings;
    };
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), testing::IsEmpty());
    ControlPoint& wrong = project.controls[2];
    wrong.target[1] += 0.3;
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), ElementsAre(HasSubstr("P7 的 X、Y 相差达 0.")));
    wrong.targetHorizontal = false;
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), testing::IsEmpty()) << "it was unticked on purpose";
    wrong.coordinate = wrong.coordinate + Triple{0, 0, 3};
    for (const Mode mode : {Mode::Free, Mode::Rigid, Mode::TwoDimensional})
        EXPECT_THAT(warnings(mode), ElementsAre(HasSubstr("P7 的经纬度相差达 2.")));
    wrong.use = ControlPointUse::Excluded;

    project.projection.projectionHeight = 100; // 53 m in northing
    for (const Mode mode : {Mode::Free, Mode::Rigid})
        EXPECT_THAT(warnings(mode), testing::IsEmpty()) << "nobody has fitted parameters yet";
    const auto free = RunConstrainedAdjustment(project, Mode::Free);
    EXPECT_THAT(FindKnownDoubts(project, free).offset, HasSubstr("相差达 5"));
    EXPECT_THAT(warnings(Mode::TwoDimensional), ElementsAre(HasSubstr("经纬度会因此偏差")));
}

TEST(RawChecks, LoopLimitsFollowTheStandard)
{
    // The mean side is 4 km, so σ is 41.23 mm at 10 mm + 10 ppm.
    const struct {
        const char* standard;
        const char* grade;
        bool synchronous;
        double componentMm, totalMm;
        Status status;
    } cases[] = {
        {"GBT18314_2024", "D", true, 14.28, 24.74, Status::Exceeded},
        {"GBT18314_2024", "D", false, 214.24, 371.08, Status::Passed},
        {"GB50026_2020", "四等", false, 142.83, 247.39, Status::Passed},
        {"CJJT73_2019", "四等", true, 72, 120, Status::Passed},
        {"TB10101_2018", "四等", true, -1, -1, Status::NotApplicable},
    };
    for (const auto& c : cases) {
        Project project = Triangle(0.02);
        project.qualityStandard = c.standard;
        project.qualityGrade = c.grade;
        if (!c.synchronous)
            project.importedBaselines[0] = MakeBaseline("A", "B", {3000, 0, 0}, 1);
        const auto verdict = CheckRawObservations(project)->checks.items.at(0).evaluations.at(0);
        EXPECT_NEAR(verdict.componentLimitMm, c.componentMm, 0.01) << c.standard;
        EXPECT_NEAR(verdict.totalLimitMm, c.totalMm, 0.01) << c.standard;
        EXPECT_EQ(verdict.status, c.status) << c.standard;
    }
}

TEST(RawChecks, ReusesWhatItCanAndCountsTheSidesOfALoop)
{
    SimulatedNetwork ring({.rows = 1, .columns = 7, .noiseFactor = 0});
    ring.AddBaseline("P7", "P1");
    Project& project = ring.project;
    const auto first = CheckRawObservations(project);
    EXPECT_EQ(StatusOf(first->checks.items.at(0)), Status::Passed);
    project.importedBaselines[0].covariance[0] *= 2;
    EXPECT_EQ(CheckRawObservations(project, first), first);
    project.qualityStandard = "GBT18314_2024";
    project.qualityGrade = "B"; // at most six sides
    EXPECT_EQ(StatusOf(CheckRawObservations(project, first)->checks.items.at(0)), Status::Exceeded);
    project.importedBaselines[0].enabled = false;
    EXPECT_TRUE(CheckRawObservations(project, first)->checks.items.empty());
}

TEST(LoopSearch, FindsExactlyTheChordlessCycles)
{
    std::mt19937 random(5);
    for (int graph = 0; graph < 60; ++graph) {
        std::vector<std::vector<int>> neighbours(11);
        std::vector<unsigned> masks(11);
        for (int a = 0; a < 11; ++a) {
            for (int b = a + 1; b < 11; ++b) {
                if (int(random() % 100) >= 20 + graph / 2)
                    continue;
                neighbours[a].push_back(b), masks[a] |= 1u << b;
                neighbours[b].push_back(a), masks[b] |= 1u << a;
            }
        }
        const std::set<unsigned> expected = CyclesByTrial(masks);
        // One loop too few forces the search by rising length, which ends on the last cycle.
        for (std::size_t missing = 0; missing < 2 && missing <= expected.size(); ++missing) {
            const auto found = FindChordlessCycles(neighbours, [](const Cycle&) { return 1; },
                                                   expected.size() - missing, {});
            std::set<unsigned> sets;
            for (const Cycle& cycle : found.cycles) {
                unsigned set = 0;
                for (const int point : cycle)
                    set |= 1u << point;
                sets.insert(set);
            }
            EXPECT_EQ(sets, expected);
            EXPECT_EQ(found.cycles.size(), expected.size());
            EXPECT_EQ(found.complete, missing == 0);
        }
    }
}

TEST(RawChecks, AGoodNetworkPassesAtAnySize)
{
    for (const int side : {3, 4, 6, 8, 20}) {
        SimulatedNetwork network({.rows = side, .columns = side});
        network.project.qualityStandard = "GBT18314_2024";
        network.project.qualityGrade = "D"; // at most eight sides
        const auto set = RunNetworkAdjustment(network.project, Mode::Free).qualityChecks;
        const auto loops = ItemsOf(set, Kind::AsynchronousLoop);
        EXPECT_EQ(std::ranges::count(loops, 3, &QualityCheckItem::count),
                  2 * (side - 1) * (side - 1));
        EXPECT_LE(loops.size(), 20000u);
        EXPECT_TRUE(set.complete);
        EXPECT_EQ(set.summaryRows.at(0).exceeded, 0);
        EXPECT_TRUE(set.summary.starts_with("D级网：已检核项目未见超限")) << set.summary;
        for (const QualityCheckItem& loop : loops)
            EXPECT_EQ(StatusOf(loop), loop.count > 8 ? Status::NotChecked : Status::Passed);
    }
}

TEST(RawChecks, APlantedErrorIsFoundAndNamedInTheLargestNetworkToo)
{
    for (const int side : {4, 20}) {
        SimulatedNetwork network({.rows = side, .columns = side});
        for (const int point : {0, side - 1, side * side - side, side * side - 1})
            network.AddControl(network.Name(point), Use::Weighted, network.Draw(0.01, 0.02))
                .automaticWeight = true;
        network.project.qualityStandard = "GBT18314_2024";
        network.project.qualityGrade = "D";
        auto result = RunConstrainedAdjustment(network.project, Mode::Weighted);
        EXPECT_TRUE(result.valid && result.autoWeighted) << result.message;

        const std::string wrong = network.project.importedBaselines[7].id;
        network.project.importedBaselines[7].delta[0] += 0.5;
        const auto checks = CheckRawObservations(network.project)->checks;
        for (const QualityCheckItem& loop : checks.items)
            EXPECT_EQ(StatusOf(loop) == Status::Exceeded,
                      std::ranges::count(loop.baselineIds, wrong) > 0)
                << loop.name;
        result = RunConstrainedAdjustment(network.project, Mode::Weighted);
        EXPECT_TRUE(result.message.starts_with("自由网基线或闭合检核超限，先核查观测再自动估权："))
            << result.message;
    }
}

TEST(RawChecks, ARingWithOtherBaselinesHasAnotherName)
{
    SimulatedNetwork network({.rows = 2, .columns = 2});
    network.AddBaseline("P1", "P2");
    network.AddBaseline("P1", "P4");
    std::set<std::string> names;
    const auto loops =
        ItemsOf(CheckRawObservations(network.project)->checks, Kind::AsynchronousLoop);
    for (const QualityCheckItem& loop : loops)
        names.insert(loop.name);
    EXPECT_EQ(names.size(), loops.size());
    EXPECT_TRUE(names.contains("P1—P2—P4（P1-P2#2）"));
}

TEST(QualitySummary, CountsABaselineByItsWorstCheck)
{
    const QualityGrade& grade = QualityStandardTable()[0].grades[2];
    QualityCheckSet set;
    const std::pair<const char*, Status> checks[] = {
        {"a", Status::Passed},       {"a", Status::NotApplicable},       {"b", Status::Passed},
        {"b", Status::NotChecked},   {"c", Status::ExceededProvisional}, {"c", Status::NotChecked},
        {"d", Status::NotApplicable}};
    QualityCheckItem item;
    item.kind = Kind::FreeCorrection;
    item.evaluations = {NewEvaluation(grade)};
    for (const auto& [name, status] : checks) {
        item.name = name;
        item.evaluations[0].status = status;
        AppendCheckItem(set, item);
    }
    SummarizeChecks(set, grade);
    const auto& count = set.categoryCounts.at(0);
    EXPECT_THAT((std::array{count.total, count.passed, count.failed, count.notChecked}),
                ElementsAre(4, 1, 1, 2));
    while (AppendCheckItem(set, item)) {
    }
    EXPECT_EQ(set.items.size(), 50000u);
    EXPECT_FALSE(set.complete);
}

TEST(ResultGrading, JudgesNoHeightsThatCannotBeUsed)
{
    SimulatedNetwork network;
    network.project.qualityStandard = "GBT18314_2024";
    network.project.qualityGrade = "D";
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.project.projection.hasHeightAnomaly = true;
    for (const char* name : {"P1", "P3", "P7", "P9"})
        network.AddTarget(name);
    for (const bool heightsHeld : {false, true}) {
        network.project.controls[0].targetVertical = heightsHeld;
        const auto result = RunConstrainedAdjustment(network.project, Mode::TwoDimensional);
        ASSERT_TRUE(result.valid) << result.message;
        const auto points = ItemsOf(result.qualityChecks, Kind::PointPrecision);
        EXPECT_EQ(Named(points, "P5").evaluations[0].verticalLimitMm, heightsHeld ? 30 : -1);
        EXPECT_EQ(Named(points, "P5").evaluations[0].status, Status::PassedProvisional);
        EXPECT_EQ(Named(points, "P3").evaluations[0].status,
                  heightsHeld ? Status::PassedProvisional : Status::NotApplicable);
    }
}

TEST(ResultGrading, FollowsTheStandardWithoutANewAdjustment)
{
    SimulatedNetwork network({.rows = 2, .columns = 2});
    Project& project = network.project;
    network.AddControl("P1", Use::Fixed);
    network.AddControl("P2", Use::Fixed, {0.1, 0, 0}).vertical = false;
    const auto result = RunConstrainedAdjustment(project, Mode::Rigid);
    ASSERT_TRUE(result.valid) << result.message;
    const auto verdict = [&](Kind kind, const char* name) {
        return Named(ItemsOf(RecheckAdjustmentResult(project, result), kind), name)
            .evaluations.at(0);
    };
    const double length = result.baselines[0].adjustedLength;
    EXPECT_EQ(ItemsOf(result.qualityChecks, Kind::ConstraintDifference).size(), 5u);
    EXPECT_EQ(verdict(Kind::PointPrecision, "P3").status, Status::NotApplicable);
    EXPECT_NEAR(verdict(Kind::BaselinePrecision, "P1-P2").lengthErrorLimitMm, length / 40, 1e-9);
    EXPECT_EQ(verdict(Kind::FreeCorrection, "P1-P2").status, Status::Passed);
    EXPECT_EQ(verdict(Kind::ConstraintDifference, "P1-P2").status, Status::Exceeded);
    EXPECT_NEAR(verdict(Kind::ConstraintDifference, "P1-P2").componentLimitMm,
                2 * std::hypot(10, length / 100), 0.01);

    project.qualityStandard = "GBT18314_2024";
    project.qualityGrade = "B";
    EXPECT_EQ(verdict(Kind::PointPrecision, "P1").status, Status::NotApplicable);
    EXPECT_EQ(verdict(Kind::PointPrecision, "P2").horizontalLimitMm, -1);
    EXPECT_EQ(verdict(Kind::PointPrecision, "P3").status, Status::ExceededProvisional);
    EXPECT_EQ(verdict(Kind::FreeCorrection, "P1-P2").status, Status::NotApplicable);
    EXPECT_EQ(verdict(Kind::ConstraintDifference, "P1-P2").status, Status::NotChecked);

    std::swap(project.importedBaselines[0], project.importedBaselines[1]);
    EXPECT_EQ(ErrorOf([&] { RecheckAdjustmentResult(project, result); }),
              "基线成果与当前观测顺序不匹配");
    project.importedBaselines[0].enabled = false;
    EXPECT_EQ(ErrorOf([&] { RecheckAdjustmentResult(project, result); }),
              "观测数据与平差成果不匹配，需要重新平差");
    EXPECT_EQ(ErrorOf([&] { QualityChecksFor(project, *result.rawQuality, &result); }),
              "检核展示与平差基线不匹配");
}

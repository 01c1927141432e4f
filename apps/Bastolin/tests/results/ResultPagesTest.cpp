#include "ResultsFixture.h"

#include <QHeaderView>
#include <QLabel>
#include <QTextBrowser>

namespace {

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using JqWorkflow::GnssProjectController;
using testing::HasSubstr;
using ResultPages = JqTest::ResultsFixture;

TEST_F(ResultPages, AFailedCheckIsMarkedAndLeadsToItsBaselines)
{
    JqTest::SimulatedNetwork network;
    network.project.importedBaselines[0].delta[0] += 0.5; // P1-P2
    network.AddBaseline("P1", "P2");
    open(network.project);

    show(GnssPageId::RepeatedBaselines);
    auto& repeated = find("gnssRepeatedTable");
    ASSERT_EQ(repeated.rowCount(), 1);
    EXPECT_NEAR(std::abs(repeated.cellText(0, 2).toDouble()), 500, 20);
    EXPECT_EQ(repeated.cellText(0, 9), "超限");
    EXPECT_TRUE(isAlert(repeated, 0, 5) && isAlert(repeated, 0, 8) && !isAlert(repeated, 0, 2));

    show(GnssPageId::AsynchronousLoops);
    auto& loops = find("gnssAsynchronousTable");
    loops.sortByColumn(5, Qt::DescendingOrder);
    EXPECT_TRUE(isAlert(loops, 0, 2) && isAlert(loops, 0, 5) && !isAlert(loops, 0, 3));
    EXPECT_NEAR(loops.cellText(0, 9).toDouble(),
                loops.cellText(0, 5).toDouble() / loops.cellText(0, 6).toDouble() * 1000, 0.002);
    EXPECT_EQ(loops.cellText(loops.rowCount() - 1, 10), "通过");

    click(loops, 0, 1);
    show(GnssPageId::Baselines);
    EXPECT_THAT(find("gnssBaselineTable").selectedTexts(0),
                testing::AllOf(testing::Contains("P1-P2"), testing::SizeIs(testing::Ge(3))));
}

TEST_F(ResultPages, ALoopThatClosesButIsTooLongShowsWhy)
{
    JqTest::SimulatedNetwork network; // of which only the ring around P5 is left
    std::erase_if(network.project.importedBaselines, [](const Baseline& line) {
        return line.from == "P5" || line.to == "P5" || line.id == "P2-P6" || line.id == "P4-P8";
    });
    network.project.qualityStandard = "GBT18314_2024";
    network.project.qualityGrade = "C";
    open(network.project);
    show(GnssPageId::AsynchronousLoops);
    auto& loops = find("gnssAsynchronousTable");
    ASSERT_EQ(loops.rowCount(), 1);
    EXPECT_EQ(loops.cellText(0, 1), "8");
    EXPECT_EQ(loops.cellText(0, 10), "超限");
    EXPECT_TRUE(isAlert(loops, 0, 1) && !isAlert(loops, 0, 5));
}

TEST_F(ResultPages, TheLoopsFollowAnotherGrade)
{
    open();
    show(GnssPageId::AsynchronousLoops);
    auto& loops = find("gnssAsynchronousTable");
    const double limit = loops.cellText(0, 8).toDouble();
    Project edited = state.project();
    edited.qualityGrade = "二等";
    ASSERT_TRUE(state.finishEdit(controller.UpdateSettings(edited)));
    EXPECT_LT(loops.cellText(0, 8).toDouble(), limit);
}

TEST_F(ResultPages, PrecisionAndSummaryShowOnlyACurrentResult)
{
    open(controlledNetwork().project);
    adjust(AdjustmentMode::Free);
    const AdjustmentResult result = controller.Result(AdjustmentMode::Free);
    show(GnssPageId::Precision);
    auto& weakest = find("gnssWeakestTable");
    const auto point = std::ranges::find(result.points, result.weakestPoint, &AdjustedPoint::name);
    EXPECT_EQ(cell(weakest, "最弱点", 1), result.weakestPoint);
    EXPECT_NEAR(std::stod(cell(weakest, "最弱点", 2)), point->sigmaNorth * 1000, 0.0006);
    EXPECT_THAT(cell(weakest, "最弱边", 1), HasSubstr("（" + result.weakestBaseline + "）"));
    EXPECT_THAT(cell(weakest, "最弱边", 7), testing::MatchesRegex("1:[0-9]+"));
    click(weakest, 0, 0);
    EXPECT_THAT(find("gnssPrecisionTable").selectedTexts(1),
                testing::ElementsAre(ToQString(result.weakestPoint)));

    const auto summary = [&] {
        show(GnssPageId::QualitySummary);
        return find<QTextBrowser>("gnssQualitySummary").toPlainText().toStdString();
    };
    EXPECT_THAT(summary(), HasSubstr("自由度：24"));
    EXPECT_THAT(summary(), HasSubstr("选用等级：四等网"));
    state.finishEdit(controller.SetBaselineUse("P1-P2", false));
    EXPECT_THAT(summary(), HasSubstr("以上为启用的原始观测检核"));
    show(GnssPageId::Precision);
    EXPECT_EQ(weakest.rowCount() + find("gnssPrecisionTable").rowCount(), 0);
}

TEST_F(ResultPages, PointsAndStationsLieWhereTheyTrulyAre)
{
    auto network = controlledNetwork();
    network.project.controls[1].use = ControlPointUse::Check;
    network.project.controls[1].targetHorizontal = false;
    open(network.project);
    run("gnssSpatialRigidAdjustment");
    const auto truth = network.TruePlane("P5");

    show(GnssPageId::Points);
    auto& points = find("gnssPointTable");
    EXPECT_EQ(find<QLabel>("gnssPointResultTitle").text(),
              "刚性约束 · 9 个点；平面坐标：中央子午线 114°00′00.00000″，投影面高 0.000 m");
    EXPECT_EQ(header(points, 6), "高程 H（大地高）(m)");
    for (int axis = 0; axis < 3; ++axis)
        EXPECT_NEAR(std::stod(cell(points, "P5", 4 + axis)), truth[axis], 0.015);
    click(points, rowOf(points, "P5"), 1);
    EXPECT_EQ(selection.sourcePage(), GnssPageId::Points);
    JqTest::press(window, "无约束");
    EXPECT_EQ(header(points, 1), "近似纬度 B");

    show(GnssPageId::Stations);
    auto& stations = find("gnssStationTable");
    EXPECT_THAT(stations.selectedTexts(1), testing::ElementsAre("P5"));
    EXPECT_NEAR(stations.cellText(rowOf(stations, "P5", 1), 9).toDouble(), truth[1], 0.015);
    EXPECT_EQ(stations.cell(0, 0)->toolTip(), "网平差约束：平控＋高控＋平面；右键可删除");
    EXPECT_EQ(stations.cellText(rowOf(stations, "P3", 1), 0), "已关联");
    EXPECT_EQ(stations.cellText(rowOf(stations, "P5", 1), 0), "--");

    adjust(AdjustmentMode::TwoDimensional); // which holds no height
    JqTest::press(show(GnssPageId::Points), "二维约束");
    EXPECT_EQ(cell(points, "P5", 3) + cell(points, "P5", 6), "——");
    EXPECT_TRUE(find<QLabel>("gnssPointResultTitle").text().endsWith("高程不可使用"));
}

TEST_F(ResultPages, ThePointPageFollowsTheLastAdjustmentAndNamesItsPlane)
{
    auto network = controlledNetwork();
    network.project.projection.projectionHeight = 500;
    open(network.project);
    show(GnssPageId::Points);
    for (const auto& [command, title] :
         {std::pair("gnssFreeAdjustment", "自由网 · 9 个点；平面坐标：中央子午线"),
          {"gnssWeightedAdjustment", "带权约束 · "},
          {"gnssPlanarRigidAdjustment", "二维约束 · "}}) {
        run(command);
        show(GnssPageId::Points);
        const QString shown = find<QLabel>("gnssPointResultTitle").text();
        EXPECT_TRUE(shown.startsWith(title)) << shown.toStdString();
        EXPECT_EQ(shown.contains("工程坐标系的坐标见“站点”"), !shown.startsWith("二维"));
    }
}

TEST_F(ResultPages, ThePointPageSaysThatFourParametersAreApplied)
{
    auto network = controlledNetwork();
    auto& system = network.project.projection;
    system.forward.CX = 100;
    system.inverse = JqDomain::InvertFourParameters(system.forward);
    open(network.project);
    run("gnssFreeAdjustment");
    const auto& points = find("gnssPointTable");
    show(GnssPageId::Points);
    EXPECT_NEAR(std::stod(cell(points, "P5", 4)), network.TruePlane("P5")[0], 10);
    EXPECT_TRUE(find<QLabel>("gnssPointResultTitle").text().endsWith(" m，已应用四参数"));
}

TEST_F(ResultPages, StationsStandInTheOrderInWhichPeopleCount)
{
    open(JqTest::SimulatedNetwork({.rows = 3, .columns = 4}).project);
    show(GnssPageId::Stations);
    auto& stations = find("gnssStationTable");
    EXPECT_EQ(stations.cellText(1, 1), "P2");
    EXPECT_EQ(stations.cellText(9, 1), "P10");
    stations.sortByColumn(1, Qt::DescendingOrder);
    EXPECT_EQ(stations.cellText(0, 1), "P12");
}

TEST_F(ResultPages, TheControlTableShowsItsSwitchesAndAsksForChanges)
{
    auto network = controlledNetwork();
    network.project.projection.northPositive = false;
    network.AddControl("P5", ControlPointUse::Check);
    open(network.project);
    show(GnssPageId::Controls);
    auto& table = find("gnssControlTable");
    const auto headerState = [&](int column) {
        return table.horizontalHeaderItem(column)->checkState();
    };
    EXPECT_EQ(header(table, 8), "南坐标 X (m)");
    EXPECT_EQ(headerState(1), Qt::PartiallyChecked);
    EXPECT_EQ(headerState(6), Qt::Checked); // P5 has no target
    EXPECT_EQ(headerState(7), Qt::Unchecked);
    EXPECT_FALSE(table.cell(4, 6)->flags().testFlag(Qt::ItemIsEnabled));

    QStringList asked;
    const QObject listener;
    QObject::connect(&context.requests, &GnssRequests::setControlTargetUse, &listener,
                     [&](const QString& name, bool plane, bool on) {
                         asked << QString("%1 %2 %3").arg(name).arg(plane).arg(on);
                         state.refresh(); // inside the click
                     });
    click(table, 2, 7);
    EXPECT_THAT(asked, testing::ElementsAre("P7 0 1"));
    EXPECT_EQ(table.cell(2, 7)->checkState() == Qt::Checked,
              state.project().controls[2].targetVertical);

    state.pendingConstraints().horizontal = true;
    state.refresh();
    EXPECT_EQ(headerState(1), Qt::Checked);
    EXPECT_FALSE(table.cell(0, 1)->flags().testFlag(Qt::ItemIsEnabled));
    EXPECT_EQ(cell(find("gnssSpatialResidualTable"), "P1", 4), "正在更新选择…");
    EXPECT_EQ(cell(find("gnssPlanarResidualTable"), "P1", 4), "正在更新选择…");
    state.pendingConstraints() = {};
}

TEST_F(ResultPages, TheScreeningsFillTheResidualTablesUntilTheirInputsChange)
{
    auto network = controlledNetwork();
    network.AddTarget("P5", {0.2, 0, 0}).horizontal = false;
    open(network.project);
    show(GnssPageId::Controls);
    auto& spatial = find("gnssSpatialResidualTable");
    auto& planar = find("gnssPlanarResidualTable");
    ASSERT_TRUE(controller.AcceptScreeningResult(GnssProjectController::ComputeScreening(
        state.project(), controller.ObservationRevision())));
    ASSERT_TRUE(controller.AcceptPlanarScreeningResult(
        GnssProjectController::ComputePlanarScreening(state.project(), controller.Revision())));
    emit state.screeningChanged();

    EXPECT_EQ(cell(spatial, "P5", 1), "—");
    EXPECT_NEAR(std::stod(cell(spatial, "P5", 3)), 0, 0.02);
    EXPECT_EQ(cell(find("gnssSpatialResidualParameters"), "拟合状态", 1), "有效");
    EXPECT_NEAR(std::stod(cell(planar, "P5", 1)), -0.16, 0.02);
    EXPECT_EQ(cell(planar, "P5", 3), "—");
    EXPECT_EQ(cell(planar, "P5", 4), "有效");
    EXPECT_EQ(cell(find("gnssPlanarResidualParameters"), "平面有效点数", 1), "5");

    state.finishEdit(controller.SetBaselineUse("P1-P2", false));
    EXPECT_EQ(cell(spatial, "P1", 4), "正在计算残差…");
    EXPECT_EQ(cell(planar, "P5", 4), "正在计算…");
}

} // namespace

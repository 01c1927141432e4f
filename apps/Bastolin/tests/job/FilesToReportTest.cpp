#include "OpenedOnDesktop.h"
#include "baselines/GnssResidualPage.h"
#include "gnss/AntennaHeights.h"
#include "gnss/store/AntennaLibraryFile.h"
#include "job/SurveyFixture.h"
#include "tables/GnssTexts.h"

#include <QDateTimeEdit>
#include <QDir>

using namespace DuVazuVa;
using namespace JqTest;
using namespace testing;

namespace {

constexpr char ControlPoints[] = "点名,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H\n"
                                 "GP01,30.500,114.300,32.418,3375580.0002,528799.7425,46.668\n"
                                 "GP02,30.526,114.309,47.905,3378464.7406,529655.8460,62.155\n"
                                 "GP03,30.521,114.343,28.662,3377919.8598,532920.6522,42.912\n"
                                 "GP04,30.493,114.338,61.237,3374814.2761,532450.0527,75.487\n";

class FilesToReport : public SurveyFixture {
protected:
    QStringList loopColumn(int column)
    {
        show(GnssPageId::SynchronousLoops);
        return columnTexts(find("gnssSynchronousTable"), column);
    }

    /// A column of the new point's row in the point table.
    std::string newPoint(const QString& mode, int column)
    {
        press(show(GnssPageId::Points), mode);
        return cell(find("gnssPointTable"), "GP05", column);
    }

    double newPointError()
    {
        const auto& points = controller.LatestResult()->points;
        const auto& xyz =
            std::ranges::find(points, "GP05", &JqDomain::Gnss::AdjustedPoint::name)->xyz;
        const GnssSimulator::Vector found{xyz[0], xyz[1], xyz[2]};
        return (found - survey.stations.at("GP05").mark.position).Length();
    }

    GnssResidualPage& loadedResiduals()
    {
        auto& page = find<GnssResidualPage>("gnssResidualPage");
        if (!waitUntil([&] { return !page.model().isLoading(); }))
            throw std::runtime_error("the residuals never came");
        return page;
    }

    OpenedOnDesktop desktop;
};

TEST_F(FilesToReport, EveryCommandOfTheRibbonDoesSomething)
{
    EXPECT_EQ(context.ribbon.unboundCommands().join(' ').toStdString(), "");
}

TEST_F(FilesToReport, ASurveyIsAdjustedReportedSavedAndOpenedAgain)
{
    ASSERT_NO_FATAL_FAILURE(importAndSolve());
    EXPECT_THAT(loopColumn(10), AllOf(Not(IsEmpty()), Each("通过")));
    setMeridianAndControlPoints(ControlPoints);

    run("gnssFreeAdjustment");
    ASSERT_TRUE(controller.HasCurrentResult(AdjustmentMode::Free)) << log();
    for (const auto& [command, mode] :
         {std::pair(+"gnssWeightedAdjustment", AdjustmentMode::Weighted),
          std::pair(+"gnssSpatialRigidAdjustment", AdjustmentMode::Rigid)}) {
        run(command);
        ASSERT_TRUE(controller.HasCurrentResult(mode)) << log();
        EXPECT_LT(newPointError(), 0.005) << command;
    }
    run("gnssPlanarRigidAdjustment");
    ASSERT_TRUE(controller.HasCurrentResult(AdjustmentMode::TwoDimensional)) << log();
    const std::string north = newPoint("二维约束", 4);
    const std::string east = newPoint("二维约束", 5);
    EXPECT_NEAR(std::stod(north), 3376583.3018, 0.005);
    EXPECT_NEAR(std::stod(east), 530812.8969, 0.005);

    // No control holds a height here, so the network has sunk to take up the scale difference.
    EXPECT_EQ(newPoint("二维约束", 3), "—");
    EXPECT_EQ(newPoint("二维约束", 6), "—");
    EXPECT_TRUE(showsText(window, "成果的高程不可使用"));
    show(GnssPageId::Stations);
    auto& stations = find("gnssStationTable");
    const int newRow = rowOf(stations, "GP05", 1);
    EXPECT_NEAR(stations.cellText(newRow, 4).toDouble(), 39.750, 0.005);
    EXPECT_EQ(stations.cellText(newRow, 11), "平面：二维约束；高程：三维约束");
    click(stations, rowOf(stations, "GP05", 1), 1);
    EXPECT_NEAR(find<QLineEdit>("stationCoordinate2").text().toDouble(), 39.750, 0.005);

    run("gnssShowPlanes");
    for (const char* step : {"生成投影面", "一点一方向计算"}) {
        press(show(GnssPageId::Planes), step);
        waitForJob();
    }
    EXPECT_EQ(find<QLabel>("gnssPlaneSummary").text().toStdString(), "1 段 · 5 点 · 已计算");

    answers.choose(folder.path("报告.html"));
    run("gnssExportAdjustmentReport");
    const QByteArray report = folder.read("报告.html");
    for (const char* text : {"GP05", "3376583.30", "530812.89", "一点一方向与多投影面成果"})
        EXPECT_TRUE(report.contains(text)) << text;

    run("gnssSaveProject");
    const auto saved = state.project();
    const QStringList misclosures = loopColumn(5);
    newProject(folder.path("另一个/空.vezevo"));
    QDir(folder.path("观测")).removeRecursively();
    answers.choose(projectPath);
    run("gnssOpenProject");

    ASSERT_EQ(state.projectPath(), projectPath) << log();
    EXPECT_FALSE(window.isWindowModified());
    EXPECT_EQ(state.project().files.size(), 5u);
    EXPECT_EQ(state.project().controls, saved.controls);
    EXPECT_EQ(state.project().projection, saved.projection);
    EXPECT_EQ(state.project().projectionPlanes, saved.projectionPlanes);
    EXPECT_EQ(loopColumn(5), misclosures);
    run("gnssPlanarRigidAdjustment"); // the file holds the solved baselines, but no adjustment
    EXPECT_EQ(newPoint("二维约束", 4), north);
    EXPECT_EQ(newPoint("二维约束", 5), east);
    context.pages.showResiduals(ToQString(saved.tasks.at(0).id));
    EXPECT_TRUE(loadedResiduals().model().plot().hasResiduals);
    EXPECT_TRUE(answers.boxes().isEmpty()) << answers.lastBox().text.toStdString();
}

TEST_F(FilesToReport, AnExcludedPeriodReachesTheWorkerAndChangesTheLoop)
{
    std::erase_if(survey.stations, [](const auto& station) { return station.first > "GP03"; });
    ASSERT_NO_FATAL_FAILURE(importAndSolve());
    const QStringList before = loopColumn(5);
    click(find("gnssSynchronousTable"), 0, 0);
    const QString id = ToQString(state.project().tasks.at(0).id);
    ASSERT_TRUE(selection.highlightedBaselines().contains(id));

    context.pages.showResiduals(id);
    auto& page = loadedResiduals();
    press(page, "下一颗");
    auto& start = find<QDateTimeEdit>("gnssResidualRangeStart");
    start.setDateTime(start.dateTime().addSecs(600));
    press(page, "剔除选中时段");
    press(page, "解算");
    waitForJob();

    EXPECT_THAT(log(), HasSubstr("基线处理结束：成功 1，失败 0"));
    EXPECT_THAT(loopColumn(5), AllOf(SizeIs(1), Ne(before)));
}

TEST_F(FilesToReport, HeightsMayFollowAnAntennaThatWasCorrectedWhileTheProjectWasClosed)
{
    std::erase_if(survey.stations, [](const auto& station) { return station.first > "GP02"; });
    ASSERT_NO_FATAL_FAILURE(importAndSolve());
    const auto height = [this] { return state.project().files.at(0).antennaDelta[2]; };
    const auto saveAntenna = [](double bottomToPhaseCenter) {
        JqIO::Gnss::SaveAntennaFile(
            JqIO::Gnss::AntennaLibraryPath(),
            {{.name = "Dish", .manufacturer = "M", .bottomToPhaseCenter = bottomToPhaseCenter}});
        return JqService::Gnss::LoadAntennaLibrary().at(0);
    };
    const auto antenna = saveAntenna(0.05);
    ASSERT_EQ(controller.BatchUpdateObservations({state.project().files.at(0).id}, {}, antenna,
                                                 JqService::Gnss::AntennaHeightMethod::Bottom, 1.5),
              "");
    run("gnssSaveProject");
    answers.choose(projectPath);
    run("gnssOpenProject");
    EXPECT_NEAR(height(), 1.55, 1e-9);

    const auto reopen = [&](qsizetype questions) {
        answers.choose(projectPath);
        run("gnssOpenProject");
        EXPECT_TRUE(waitUntil([&] { return answers.boxes().size() >= questions; }));
        QApplication::processEvents();
        EXPECT_EQ(answers.boxes().size(), questions);
    };
    (void)saveAntenna(0.07);
    answers.answer("保持原天线高");
    reopen(1);
    reopen(1); // not asked again
    EXPECT_NEAR(height(), 1.55, 1e-9);

    (void)saveAntenna(0.06);
    answers.answer("重新换算");
    reopen(2);
    EXPECT_TRUE(waitUntil([&] { return std::abs(height() - 1.56) < 1e-9; })) << height();
}

} // namespace

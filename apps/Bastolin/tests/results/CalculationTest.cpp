#include "OpenedOnDesktop.h"
#include "ResultsFixture.h"
#include "app/LastDirectory.h"

#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QPushButton>

namespace {

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using testing::HasSubstr;
using testing::Not;
using Calculation = JqTest::ResultsFixture;

TEST_F(Calculation, EachCommandComputesItsModeAndTurnsAllViewsToIt)
{
    open(controlledNetwork().project);
    for (const auto& [command, mode] :
         {std::pair("gnssWeightedAdjustment", AdjustmentMode::Weighted),
          {"gnssSpatialRigidAdjustment", AdjustmentMode::Rigid},
          {"gnssPlanarRigidAdjustment", AdjustmentMode::TwoDimensional}}) {
        EXPECT_FALSE(controller.HasCurrentResult(mode));
        run(command);
        EXPECT_TRUE(controller.HasCurrentResult(mode)) << command;
        for (const char* selector : {"gnssBaselineMode", "gnssPrecisionMode", "gnssQualityMode"})
            EXPECT_EQ(find<QComboBox>(selector).currentIndex(), int(mode)) << selector;
        EXPECT_EQ(state.resultMode(ResultView::Network), mode);
    }
    EXPECT_THAT(log(), HasSubstr("二维约束计算完成"));
}

TEST_F(Calculation, WhatIsCancelledOrOutOfDateIsNotTakenOver)
{
    open(controlledNetwork().project);
    const struct {
        const char* command;
        const char* canceled;
        const char* baseline;
        const char* stale;
    } cases[] = {
        {"gnssFreeAdjustment", "计算已取消，未提交本次成果", "P1-P2",
         "工程版本已改变，本次结果未接收"},
        {"gnssParameterConversion", "参数转换已取消", "P4-P1",
         "工程版本已改变，本次参数转换未接收"},
    };
    for (const auto& each : cases) {
        JqTest::trigger(window, each.command);
        context.jobs.cancel();
        waitForJob();
        EXPECT_THAT(log(), HasSubstr(each.canceled));
        JqTest::trigger(window, each.command);
        ASSERT_EQ(controller.SetBaselineUse(each.baseline, false), "");
        waitForJob();
        EXPECT_THAT(log(), HasSubstr(each.stale));
        EXPECT_FALSE(controller.Result(AdjustmentMode::Free).valid);
    }
    EXPECT_TRUE(answers.boxes().isEmpty());
}

TEST_F(Calculation, AComparisonComputesWhatItLacksUntilAJobIsCancelled)
{
    open(controlledNetwork().project);
    QWidget& page = show(GnssPageId::Comparison);
    auto& table = find("gnssComparisonTable");
    JqTest::selectEntry(page, "对比类型", "刚性-七参");
    EXPECT_FALSE(JqTest::button(page, "导出对比")->isEnabled());
    JqTest::press(page, "计算所需成果");
    context.jobs.cancel();
    waitForJob();
    EXPECT_THAT(log(), Not(HasSubstr("开始自由网")));

    JqTest::press(page, "计算所需成果");
    waitForJob();
    EXPECT_THAT(log(), HasSubstr("当前对比所需成果已齐全"));
    EXPECT_EQ(context.pages.currentPageId(), GnssPageId::Comparison);
    EXPECT_EQ(table.rowCount(), 9);
    EXPECT_TRUE(table.isColumnHidden(7) && table.isColumnHidden(8) && !table.isColumnHidden(4));
    EXPECT_FALSE(JqTest::button(page, "计算所需成果")->isEnabled());

    JqTest::selectEntry(page, "对比类型", "二维成果-二维控制");
    JqTest::press(page, "显示双方坐标");
    JqTest::press(page, "计算所需成果");
    waitForJob();
    EXPECT_EQ(header(table, 3), "dH (m)");
    EXPECT_EQ(cell(table, "P1", 7), "水平参与 / 高程未参与");
    EXPECT_TRUE(!table.isColumnHidden(7) && !table.isColumnHidden(8) && table.isColumnHidden(4));
}

TEST_F(Calculation, SevenParametersStartWithTheFreeNetworkAndAFailureEndsTheChain)
{
    open(); // no control points to fit
    run("gnssSevenParameters");
    EXPECT_TRUE(controller.HasCurrentResult(AdjustmentMode::Free));
    EXPECT_FALSE(controller.HasCurrentSevenParameters());
    EXPECT_EQ(answers.boxes().size(), 1);
    EXPECT_EQ(find<QComboBox>("gnssComparisonMode").currentText(), "七参-自由");
}

TEST_F(Calculation, AParameterConversionBringsItsFreeNetwork)
{
    open(controlledNetwork().project);
    QObject::disconnect(&context.requests, &GnssRequests::showParameterConversion, nullptr,
                        nullptr);
    std::size_t shownRows = 0;
    const QObject listener;
    QObject::connect(&context.requests, &GnssRequests::showParameterConversion, &listener,
                     [&](const auto& result) { shownRows = result.rows.size(); });
    run("gnssParameterConversion");
    EXPECT_EQ(shownRows, 9u);
    EXPECT_TRUE(controller.HasCurrentResult(AdjustmentMode::Free));
}

class Exports : public JqTest::ResultsFixture {
protected:
    Exports() { QDir().mkpath(output); }

    JqTest::OpenedOnDesktop desktop;
    const QString output = folder.path("out");
};

TEST_F(Exports, PlanesNeedAResultAndGoIntoANewFolder)
{
    open(controlledNetwork().project);
    emit context.requests.calculatePlanes(true, false);
    EXPECT_EQ(answers.lastBox().text, "请先成功计算当前有效的三维平差成果");
    emit context.requests.exportOnePointOneDirection();
    EXPECT_EQ(answers.lastBox().text, "成果不存在或已过期，请重新计算后再导出");

    adjust(AdjustmentMode::Rigid);
    for (const bool segment : {true, false}) {
        emit context.requests.calculatePlanes(segment, !segment);
        waitForJob();
    }
    answers.choose(output);
    emit context.requests.exportOnePointOneDirection();
    ASSERT_EQ(desktop.paths.size(), 1) << log();
    EXPECT_TRUE(desktop.paths[0].startsWith(output + "/GNSS_"));
    EXPECT_TRUE(QFile::exists(desktop.paths[0]));
    EXPECT_EQ(JqShared::LastDirectory("GnssResults"), output);
}

TEST_F(Exports, FilesGetTheirSuffixAndTheNextChooserStartsInTheirFolder)
{
    open(controlledNetwork().project);
    adjust(AdjustmentMode::Weighted);
    answers.choose(output + "/points");
    run("gnssExportStationCoordinates");
    EXPECT_TRUE(QFile::exists(output + "/points.csv"));

    answers.choose(output + "/compared.csv");
    JqTest::press(show(GnssPageId::Comparison), "导出对比");
    EXPECT_EQ(answers.choosers().last().folder, output);
    EXPECT_EQ(answers.choosers().last().proposedName, "带权-自由.csv");
    EXPECT_TRUE(QFile::exists(output + "/compared.csv"));

    run("gnssSaveProject");
    answers.cancelChooser();
    run("gnssExportStationCoordinates");
    EXPECT_EQ(answers.choosers().last().folder, output);
    ASSERT_TRUE(window.OpenProjectFile(write(controlledNetwork().project, "second/net.vezevo")));
    waitForJob();
    adjust(AdjustmentMode::Weighted);
    answers.cancelChooser();
    run("gnssExportStationCoordinates");
    EXPECT_EQ(answers.choosers().last().folder, folder.path("second"));
}

// A plane adjustment meets X and Y, right or not.
TEST_F(Exports, CoordinatesThatHoldAWrongValueAreAskedAbout)
{
    auto wrongPoint = controlledNetwork(), otherPlane = wrongPoint;
    wrongPoint.project.controls[2].target[0] += 0.3;
    otherPlane.project.projection.projectionHeight = 20;
    for (const auto& [network, doubt] : {std::pair(wrongPoint, "P7 的 X、Y 相差达 0."),
                                         std::pair(otherPlane, "经纬度由 X、Y 按")}) {
        open(network.project);
        adjust(AdjustmentMode::TwoDimensional);
        answers.answer("取消");
        run("gnssExportStationCoordinates");
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr(doubt));
    }
}

TEST_F(Exports, WhatIsAppliedAtTheLastMomentRefusesAnExportBeforeAFileIsAskedFor)
{
    open(controlledNetwork().project);
    adjust(AdjustmentMode::Weighted);
    show(GnssPageId::Controls);
    selection.selectItem("P1", false);
    find<QLineEdit>("controlCoordinate2").insert("1");
    answers.answer("应用");
    run("gnssExportStationCoordinates");
    EXPECT_EQ(answers.lastBox().text, "成果不存在或已过期，请重新计算后再导出");
    EXPECT_TRUE(answers.choosers().isEmpty());
}

TEST_F(Exports, TheExampleNeedsNoProject)
{
    answers.choose(output);
    run("gnssExampleData");
    EXPECT_TRUE(QFile::exists(output + "/基线示例.csv"));
    EXPECT_THAT(desktop.paths, testing::ElementsAre(output));
}

} // namespace

#include "PelorinFixture.h"

#include "RibbonBar.h"
#include "app/LastDirectory.h"
#include "coordinates/ParameterRoads.h"
#include "coordinates/ProjectionDeformPage.h"
#include "tables/LocalTableFileRepository.h"
#include "theme/SuiteTheme.h"

#include <QHeaderView>
#include <QPushButton>

using namespace JqDomain;
using namespace JqTest;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class Parameters : public PelorinFixture {
protected:
    void calculateFromSample()
    {
        importSample("导入控制点对", "控制点对.csv");
        run("参数计算");
    }
    void giveRole(int row, const QString& role) const
    {
        static_cast<QComboBox*>(controlPoints().cellWidget(row, 0))->setCurrentText(role);
    }
};

TEST_F(Parameters, EveryModelLeadsFromControlPointsToATableAndBack)
{
    const struct {
        const char *model, *fit, *saved;
        double largestResidual;
    } cases[] = {
        {"四参", "固定差", "a.csv", 0.2},        {"四参", "平面拟合", "b.xlsx", 0.01},
        {"四参", "二次曲面拟合", "c.txt", 0.01}, {"四参", "TGO拟合", "d.csv", 0.01},
        {"七参", nullptr, "e.XLSX", 0.01},       {"标准2000", nullptr, "f.csv", 60},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.saved);
        restart();
        chooseModel(c.model);
        if (c.fit)
            selectEntry(*window, "高程拟合:", c.fit);
        calculateFromSample();
        EXPECT_THAT(takeLog(), Not(HasSubstr("请核对")));
        for (int row = 0; row < 8; ++row) {
            for (int column = 8; column < 11; ++column)
                EXPECT_LT(std::abs(number(controlPoints(), row, column)), c.largestResidual);
        }
        run("应用于本项目");
        const auto applied = panel().parameters().set;
        restart();
        EXPECT_EQ(panel().parameters().set, applied);

        importSample("导入计算点", "待转换点.csv");
        const auto original = points().rows(4);
        run("坐标计算");
        runWithFile("保存计算点", folder.path(c.saved));
        chooseKinds("投影坐标", "大地坐标");
        runWithFile("导入计算点", folder.path(c.saved));
        run("坐标反算");
        ASSERT_EQ(points().rowCount(), 20);
        for (int row = 0; row < 20; ++row) {
            const auto off = [&](int i) {
                return number(points(), row, 4 + i) - std::stod(original[row][1 + i]);
            };
            EXPECT_LT(std::hypot(off(0) * 111e3, off(1) * 95e3, off(2)), 1e-4);
        }
    }
    EXPECT_TRUE(answers.boxes().isEmpty());
}

TEST_F(Parameters, TheInverseIsNamedAboveItsResultsAndInTheirFile)
{
    const auto heading = [this] { return points().horizontalHeaderItem(4)->text(); };
    calculateFromSample();
    chooseKinds("投影坐标", "投影坐标");
    import("导入计算点", "K1,3521080,519800,20");
    run("坐标反算");
    EXPECT_EQ(heading(), "北坐标X（反算）");
    runWithFile("保存计算点", folder.path("inverse.csv"));
    EXPECT_TRUE(
        folder.read("inverse.csv").contains("点号,北坐标X（反算）,东坐标Y（反算）,高程Z\n"));
    run("坐标计算");
    EXPECT_EQ(heading(), "北坐标X");
    run("坐标反算");
    points().setRows({{"K1", "3521080", "519800", "20", "3431080", "500000", "20"}});
    EXPECT_EQ(heading(), "北坐标X") << "other results, as of a road's segments";
    run("坐标反算");
    meridian().setText("120:00:00.00000E"); // its results are gone
    EXPECT_EQ(heading(), "北坐标X");
}

TEST_F(Parameters, ResidualsStandBesideThePointsThatTookPart)
{
    chooseKinds("投影坐标", "投影坐标");
    selectEntry(*window, "高程拟合:", "固定差");
    import("导入控制点对", "Name,x,y,h,X,Y,H\nA,1000,1000,5,2000,3000,6.1\nB,1,1,1,9,9,9,FALSE\n"
                           "C,1100,1000,5,2100,3000,5.9\nD,1,1,high,9,9,9\n");
    EXPECT_THAT(takeLog(), HasSubstr("已跳过 1 行"));
    run("参数计算");
    EXPECT_THAT(controlPoints().texts(0, 7, 4), ElementsAre("6.1", "0.0000", "0.0000", "-0.1000"));
    EXPECT_THAT(controlPoints().texts(1, 8, 3), ElementsAre("", "", ""));
    EXPECT_THAT(controlPoints().texts(2, 8, 3), ElementsAre("0.0000", "0.0000", "0.1000"));

    emit controlPoints().horizontalHeader()->sectionClicked(0);
    run("参数计算");
    EXPECT_THAT(takeLog(), HasSubstr("points=3"));
    emit controlPoints().horizontalHeader()->sectionClicked(0);
    run("参数计算");
    EXPECT_EQ(answers.lastBox().text, "控制点表没有勾选可用行，请先勾选至少一行控制点。");
}

TEST_F(Parameters, AFileWithoutAValidRowChangesNothing)
{
    auto& deformed = *window->findChild<PointTable*>("deformationTable");
    const auto shown = [&] {
        auto rows = controlPoints().rows(11);
        for (const PointTable* table : {&points(), &deformed})
            std::ranges::copy(table->rows(4), std::back_inserter(rows));
        rows.push_back({panel().kindNames().toStdString()});
        return rows;
    };
    import("导入", "P10,3500000,550000,500");
    chooseModel("七参");
    importSample("导入控制点对", "控制点对.csv");
    run("参数计算");
    importSample("导入计算点", "待转换点.csv");
    const auto before = shown();
    for (const auto& [command, content] : {std::pair{"导入控制点对", "A,3500000,550000,500\n"},
                                           {"导入计算点", ",3500000,550000,500\n"},
                                           {"导入", "点名,备注\nA,水准\n"}}) {
        takeLog();
        import(command, content);
        EXPECT_THAT(takeLog(), HasSubstr("表格保持不变")) << command;
        EXPECT_EQ(shown(), before) << command;
    }
}

TEST_F(Parameters, BadControlPointsGetTheirMessageAndStayInTheTable)
{
    const struct {
        const char *pairs, *title, *text;
    } cases[] = {
        {"A,31,117,0,1,1,0\nB,31.1,117,0,2,2,0", "控制点不足",
         "至少需要 3 个控制点，当前只有 2 个"},
        {"A,31,117,0,1,1,0\nB,31,117,0,1,1,0\nC,31,117,0,1,1,0", "计算失败", "重合"},
        {"A,31,117,0,1,1,0\nB,31.1,117,0,2,2,0\nC,31.2,117,0,3,3,0", "计算失败", "共线"},
        {"A,31,117,0,1,1,0\nB,31.1,118,0,2,5,0\nC,31,124,0,3,3,0", "计算失败", "经差不超过 6 度"},
    };
    for (const auto& c : cases) {
        import("导入控制点对", c.pairs);
        const auto before = controlPoints().rows(11);
        run("参数计算");
        EXPECT_EQ(answers.lastBox().title, c.title);
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr(c.text));
        EXPECT_EQ(controlPoints().rows(11), before);
        EXPECT_FALSE(isEnabled("参数另存为"));
    }
    type(controlPoints(), 1, 6, "x");
    run("参数计算");
    EXPECT_EQ(answers.lastBox().text, "控制点表第 2 行目标坐标无效");
    runWithFile("导入控制点对", folder.write("broken.xlsx", "no workbook"));
    EXPECT_THAT(takeLog(), HasSubstr("控制点对导入失败：xlsx 文件无法打开"));
    EXPECT_EQ(controlPoints().rowCount(), 3);
}

TEST_F(Parameters, ARefusalLeavesNoEarlierSetBehind)
{
    importSample("导入计算点", "待转换点.csv");
    calculateFromSample();
    type(controlPoints(), 1, 6, "x");
    run("参数计算");
    EXPECT_TRUE(showsText(panel(), "控制点表第 2 行目标坐标无效"));
    EXPECT_FALSE(isEnabled("参数另存为"));
    page().tabs().setCurrentIndex(2);
    run("坐标计算");
    EXPECT_FALSE(points().hasText(0, 4, 3));

    chooseModel("标准2000"); // needs no control points
    run("参数计算");
    EXPECT_TRUE(isEnabled("参数另存为"));
    EXPECT_TRUE(showsText(panel(), "K=1.0"));
}

TEST_F(Parameters, NoOrderOfStepsConvertsOtherwiseThanTheWindowShows)
{
    JqTest::ParameterRoads roads([] { return std::make_unique<Pelorin::MainWindow>(); }, answers);
    roads.add("投影变形 118", [&](QWidget& other) {
        // A geodetic point takes the deformation page's plane along.
        roads.importWith(other, "导入",
                         folder.write("d.csv", "D1,31.841061170,117.248793776,88.6122"));
        auto& tab = *other.findChild<Pelorin::ProjectionDeformPage*>();
        editor<QLineEdit>(tab, "中央子午线:")->setText("118:00:00.00000E");
        editor<QLineEdit>(tab, "投影面高:")->setText("500");
        trigger(other, "转到坐标转换");
    });
    roads.walk();
}

TEST_F(Parameters, ImportedPointsOfAnotherZoneNeedTheirOwnSet)
{
    calculateFromSample();
    import("导入控制点对", "A,31,119.6,0,3431000,461800,0");
    EXPECT_EQ(meridian().text(), "120:00:00.00000E");
    EXPECT_FALSE(isEnabled("应用于本项目"));
    EXPECT_TRUE(showsText(panel(), "现有参数的中央子午线是 117:00:00.00000E"));
}

TEST_F(Parameters, AJobAtTheEdgeOfAZoneGetsTheMeridianOfItsKnownCoordinates)
{
    const struct {
        QByteArray target;
        const char* meridian;
    } cases[] = {
        {"3535419.9217,647512.6539", "117:00:00.00000E"},
        {"3535419.9217,39647512.6539", "117:00:00.00000E"},
        {"3535419.9217,20647512.6539", "117:00:00.00000E"}, // a wide zone
        {"3535263.0859,363811.0163", "120:00:00.00000E"},
        {"5000,8000", "120:00:00.00000E"},
        {"20817.7570,655000", "120:00:00.00000E"}, // a site's own frame
    };
    for (const auto& [target, expected] : cases) {
        import("导入控制点对", "C1,31.9324105150,118.5598649545,20," + target + ",15");
        EXPECT_EQ(meridian().text(), expected) << target.toStdString();
    }
    EXPECT_THAT(takeLog(), Not(HasSubstr("请核对")));

    // A city's own meridian, typed before the import, isn't replaced, nor when the file is read
    // again.
    meridian().setText("118:50:00.00000E");
    import("导入控制点对", "C1,31.9324105150,118.5598649545,20,3534390.3334,474140.1318,15");
    EXPECT_EQ(meridian().text(), "118:50:00.00000E");
    const QByteArray ownFrame = "C1,31.9324105150,118.5598649545,20,5000,8000,15";
    import("导入控制点对", ownFrame);
    EXPECT_EQ(meridian().text(), "118:50:00.00000E");
    meridian().setText("118:20:00.00000E");
    import("导入控制点对", ownFrame);
    EXPECT_EQ(meridian().text(), "118:20:00.00000E") << "typed for these points";
}

TEST_F(Parameters, Standard2000ReplacesTheEarlierFitBeforeSavingOrConverting)
{
    calculateFromSample();
    chooseModel("标准2000");
    runWithFile("参数另存为", folder.path("set.T47"));
    EXPECT_TRUE(folder.read("set.T47").contains("Model=2000"));

    chooseModel("四参");
    run("参数计算");
    chooseModel("标准2000");
    import("导入计算点", "P,31.2345678,118.4,7");
    run("坐标计算");
    EXPECT_THAT(points().texts(0, 4, 3), ElementsAre("3457826.3202", "633383.7453", "7.0000"));
}

TEST_F(Parameters, AnImportedSetCanBecomeTheProjects)
{
    calculateFromSample();
    runWithFile("参数另存为", folder.path("set.T47"));
    restart();
    runWithFile("导入参数", folder.path("set.T47"));
    run("应用于本项目");
    EXPECT_FALSE(isEnabled("应用于本项目"));
    chooseModel("标准2000");
    run("应用于本项目");
    chooseModel("四参");
    run("应用于本项目");
    EXPECT_FALSE(isEnabled("应用于本项目"));
    const auto applied = panel().parameters().set;
    restart();
    EXPECT_EQ(panel().parameters().set, applied);
    runWithFile("导入参数", panel().parameterFile());
    EXPECT_FALSE(isEnabled("应用于本项目"));
}

TEST_F(Parameters, WhereTheInstallationIsClosedTheWayOnIsNamed)
{
    calculateFromSample();
    QDir().mkpath(folder.path("system/ConversionParameter.T47")); // nobody can write a file there
    run("应用于本项目");
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                testing::AllOf(HasSubstr(folder.utf8Path("system/ConversionParameter.T47")),
                               HasSubstr("参数另存为")));
}

TEST_F(Parameters, AFitOfPointsThatHaveChangedIsStoredOnlyWhenAsked)
{
    calculateFromSample();
    const auto north = number(controlPoints(), 0, 5);
    type(controlPoints(), 0, 5, QString::number(north + 0.5, 'f', 4));
    answers.answer(QMessageBox::No);
    run("应用于本项目");
    EXPECT_TRUE(isEnabled("应用于本项目"));

    answers.answer(QMessageBox::Yes);
    runWithFile("参数另存为", folder.path("set.T47"));
    EXPECT_EQ(page().unsavedWork().size(), 1) << "the file doesn't hold the edited point";

    run("参数计算");
    run("应用于本项目");
    EXPECT_FALSE(isEnabled("应用于本项目"));
    EXPECT_EQ(page().unsavedWork(), QStringList());
}

TEST_F(Parameters, ThePointsOfTheNextSiteAreConvertedByTheLastOnesFitOnlyWhenAsked)
{
    calculateFromSample();
    run("应用于本项目");
    for (const bool nextDay : {false, true}) {
        if (nextDay)
            restart();
        import("导入控制点对", "A,31.8,117.2,5,3519,519,6\nB,31.9,117.2,5,3530,519,6\n"
                               "C,31.8,117.3,5,3519,528,6");
        importSample("导入计算点", "待转换点.csv");
        answers.answer(QMessageBox::No);
        run("坐标计算");
        EXPECT_FALSE(points().hasText(0, 4, 3));

        answers.answer(QMessageBox::Yes);
        run("坐标计算");
        run("坐标计算");
        EXPECT_TRUE(points().hasText(0, 4, 3));
    }
}

TEST_F(Parameters, ImportedColumnsComeNorthFirst)
{
    const struct {
        const char *kind, *point, *north;
    } cases[] = {
        {"投影坐标", "520000,3520000,5", "3520000"},
        {"投影坐标", "39520000,3520000,5", "3520000"},
        {"投影坐标", "3520000,39520000,5", "3520000"},
        {"投影坐标", "1000,2000,5", "1000"},
        {"大地坐标", "87.612345,43.812345,900", "43.812345"},
        {"大地坐标", "43.812345,87.612345,900", "43.812345"},
    };
    for (const auto& [kind, point, north] : cases) {
        SCOPED_TRACE(point);
        chooseKinds(kind, kind);
        import("导入计算点", QByteArray("A,") + point);
        EXPECT_EQ(points().text(0, 1), north);
    }
}

TEST_F(Parameters, TablesOfOtherProgramsGiveTheirPlaneCoordinates)
{
    chooseKinds("投影坐标", "大地坐标");
    for (const char* table :
         {"序号,桩号,X(北),Y(东),设计高H,地面高H,切线方位角\n1,20.000,9017.552,7009.589,40.4,0,0.5",
          "点号,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H,坐标来源\n"
          "20.000,30.5,114.3,26.15,9017.552,7009.589,40.4,三维约束"}) {
        import("导入计算点", table);
        ASSERT_EQ(points().rowCount(), 1);
        EXPECT_EQ(points().text(0, 0), "20.000");
        EXPECT_EQ(number(points(), 0, 1), 9017.552);
        EXPECT_EQ(number(points(), 0, 2), 7009.589);
        EXPECT_EQ(number(points(), 0, 3), 40.4);
    }
}

TEST_F(Parameters, AdjustedStationsWithEllipsoidalHeightsAreNoKnownHeights)
{
    for (const QByteArray height : {"高程H", "高程 H（大地高）"}) {
        takeLog();
        import("导入控制点对", "某工程成果\n点号,纬度B,经度L,大地高h,北坐标X,东坐标Y," + height +
                                   "\nA,30.5,114.3,26,9017,7009,26");
        EXPECT_EQ((takeLog().find("不是已知高程") != std::string::npos), height.contains("大地高"));
    }
}

TEST_F(Parameters, AKnownPointThatDoesntFitIsNamed)
{
    chooseKinds("投影坐标", "投影坐标");
    selectEntry(*window, "高程拟合:", "固定差");
    for (const auto& [east, isWrong] : {std::pair{"4100.1", false}, {"4101", true}}) {
        import("导入控制点对",
               QByteArray(
                   "A,1000,1000,5,1000,3000,6\nB,2000,1000,5,2000,3000,6\n"
                   "C,1000,2000,5,1000,4000,6\nD,2000,2000,5,2000,4000,6\nE,1500,2100,5,1500,") +
                   east + ",6");
        takeLog();
        run("参数计算");
        EXPECT_EQ((takeLog().find("残差最大 0.") != std::string::npos), isWrong);
    }
}

TEST_F(Parameters, ZerosInPlaceOfKnownHeightsAreNotLeftWithoutAWord)
{
    chooseKinds("投影坐标", "投影坐标");
    selectEntry(*window, "高程拟合:", "固定差");
    for (const QByteArray height : {"0", "60"}) {
        import("导入控制点对", "A,1000,1000,55,1000,3000,0\nB,1100,1000,65,1100,3000," + height);
        takeLog();
        run("参数计算");
        EXPECT_EQ((takeLog().find("目标高程都是 0") != std::string::npos), height == "0");
    }
}

TEST_F(Parameters, AFitThatStretchesLengthsIsNotLeftWithoutAWord)
{
    chooseKinds("投影坐标", "投影坐标");
    selectEntry(*window, "高程拟合:", "固定差");
    for (const auto& [north, isWrong] : {std::pair{"1100.05", false}, {"1060", true}}) {
        import("导入控制点对",
               QByteArray("A,1000,1000,5,1000,3000,6\nB,1100,1000,5,") + north + ",3000,6");
        run("参数计算");
        EXPECT_EQ(takeLog().find("比例因子 K=0.6") != std::string::npos, isWrong);
    }
}

TEST_F(Parameters, AFirstStartAsksForTheMeridian)
{
    const auto asks = HasSubstr("请先输入中央子午线");
    importSample("导入计算点", "待转换点.csv");
    chooseModel("标准2000");
    run("坐标计算");
    EXPECT_THAT(takeLog(), asks);
    EXPECT_FALSE(isEnabled("应用于本项目"));

    import("导入", "A,3500000,550000,10\nB,3501000,551000,500\nC,3502000,552000,900");
    takeLog();
    run("投影自动分段");
    EXPECT_THAT(takeLog(), asks);
}

TEST_F(Parameters, AResultNeverOutlivesItsInput)
{
    chooseModel("标准2000");
    meridian().setText("117:00:00.00000E");
    auto& single = page().singlePointPage();
    const auto convert = [&] {
        import("导入计算点", "P,31.2345678,118.4,7\nQ,31.2345678,118.4,7");
        run("坐标计算");
        page().tabs().setCurrentWidget(&single);
        for (const auto& [label, value] :
             {std::pair{"纬度B:", "31"}, {"经度L:", "117"}, {"椭球高H:", "0"}})
            editor<QLineEdit>(single, label)->setText(value);
        press(single, "坐标计算");
        EXPECT_NE(editor<QLineEdit>(single, "北坐标X:")->text(), "");
        EXPECT_TRUE(isEnabled("保存计算点"));
    };
    convert();
    type(points(), 0, 1, "32");
    EXPECT_FALSE(points().hasText(0, 4, 3));
    EXPECT_TRUE(points().hasText(1, 4, 3));
    editor<QLineEdit>(single, "纬度B:")->setText("32");
    EXPECT_EQ(editor<QLineEdit>(single, "北坐标X:")->text(), "");

    convert();
    chooseKinds("大地坐标", "大地坐标");
    EXPECT_FALSE(isEnabled("保存计算点"));
    chooseKinds("大地坐标", "投影坐标");
    EXPECT_EQ(editor<QLineEdit>(single, "北坐标X:")->text(), "");
}

TEST_F(Parameters, UnreadableParameterFilesAreNotReportedAsRead)
{
    const QString broken = folder.write("system/ConversionParameter.T47", "rubbish");
    restart();
    EXPECT_THAT(takeLog(), AllOf(HasSubstr("T47 参数文件内容无效"), Not(HasSubstr("已读取"))));

    calculateFromSample();
    runWithFile("导入参数", folder.write("set.ini", ""));
    EXPECT_THAT(takeLog(), HasSubstr("未执行 T47 参数导入：参数文件无效"));
    EXPECT_TRUE(isEnabled("参数另存为"));
    EXPECT_TRUE(showsText(panel(), "X="));
    runWithFile("导入参数", broken);
    EXPECT_EQ(panel().parameterFile(), broken);
    EXPECT_THAT(takeLog(), HasSubstr("T47 参数文件内容无效"));
    EXPECT_FALSE(isEnabled("参数另存为"));
}

TEST_F(Parameters, FailedRowsOfALargeTableAreNamedAndLoseOldResults)
{
    chooseModel("标准2000");
    meridian().setText("117:00:00.00000E");
    QByteArray file;
    for (int i = 0; i < 20000; ++i)
        file +=
            "P" + QByteArray::number(i) + " 31.2345678\t118.4  " + QByteArray::number(i) + "\r\n";
    import("导入计算点", file);
    run("坐标计算");
    type(points(), 17000, 2, "130");
    type(points(), 3, 1, "?");
    run("坐标计算");
    EXPECT_THAT(takeLog(), AllOf(HasSubstr("第 4 行转换失败：请输入有效的 纬度B"),
                                 HasSubstr("第 17001 行转换失败：目标高斯投影要求"),
                                 HasSubstr("批量坐标计算已执行，处理 19998 行")));
    EXPECT_FALSE(points().hasText(17000, 4, 3));
    EXPECT_THAT(points().texts(19999, 4, 3),
                ElementsAre("3457826.3202", "633383.7453", "19999.0000"));
}

TEST_F(Parameters, TheNextSitesPointsAreNotProjectedFromAFarMeridianWithoutAWord)
{
    chooseModel("标准2000");
    const auto warning = HasSubstr("沿用上次的中央子午线 117:00:00.00000E");
    meridian().setText("117:00:00.00000E");
    import("导入计算点", "A,31.9,119.0,20");
    run("坐标计算");
    EXPECT_THAT(takeLog(), Not(warning));
    import("导入计算点", "A,31.9,119.4,20");
    run("坐标计算");
    EXPECT_THAT(takeLog(), warning);

    chooseModel("四参");
    import("导入控制点对", "A,31.9073741017,114.6145072194,68,3534065.4200,20274331.9892,60\n"
                           "B,31.9265470170,114.6143939145,75,3536192.4705,20274368.1124,67\n"
                           "C,31.8717403137,114.5979373593,77,3530147.2696,20272676.4736,69");
    run("参数计算");
    import("导入计算点", "A,31.9,114.6,20");
    run("坐标计算");
    EXPECT_TRUE(points().hasText(0, 4, 3));
    EXPECT_THAT(takeLog(), Not(HasSubstr("请核对"))); // known coordinates of a zone of 6°

    import("导入控制点对", "A,31.8021323833,120.2013150861,64,3519892.0715,519009.3657,68\n"
                           "B,31.8410650944,120.2154072444,23,3524211.6479,520335.3359,27\n"
                           "C,31.8712535889,120.2688365694,30,3527570.3192,525384.5213,34");
    run("参数计算");
    import("导入计算点", "A,31.9,117.2,20");
    run("坐标计算");
    EXPECT_THAT(takeLog(), HasSubstr("/input.csv，不适用请更正"));
}

TEST_F(Parameters, SavingFollowsTheDraggedColumnsAndKeepsOddNames)
{
    chooseModel("标准2000");
    meridian().setText("117:00:00.00000E");
    chooseKinds("大地坐标", "大地坐标");
    import("导入计算点", "\"桥,东\",31.2583669,117,1");
    selectEntry(*window, "导出经纬度格式", "度°分′秒″");
    run("坐标计算");
    run("新增行");
    press(*window, "自定义导出");
    points().horizontalHeader()->moveSection(4, 0);
    runWithFile("保存计算点", folder.path("out.csv"));
    const auto saved = JqIO::LocalTableFileRepository::Read(folder.utf8Path("out.csv"));
    ASSERT_EQ(saved.rows, 2);
    EXPECT_THAT(saved.cells[1], ElementsAre("031°15′30.12084″", "桥,东", "31.2583669", "117", "1",
                                            "117°00′00.00000″", "1.0000"));
}

TEST_F(Parameters, SinglePointAndAngleFormats)
{
    page().tabs().setCurrentIndex(3);
    EXPECT_EQ(window->ribbonBar()->currentIndex(), 2);
    EXPECT_EQ(page().tabs().currentIndex(), 3);
    run("新增行");
    EXPECT_THAT(takeLog(), HasSubstr("没有可编辑的表格"));

    auto& single = page().singlePointPage();
    chooseModel("标准2000");
    meridian().setText("114:00:00.00000E");
    editor<QLineEdit>(single, "纬度B:")->setText("22°30′");
    editor<QLineEdit>(single, "经度L:")->setText("113.9");
    press(single, "坐标计算");
    EXPECT_THAT(takeLog(), HasSubstr("请输入有效的 椭球高H"));
    editor<QLineEdit>(single, "椭球高H:")->setText("5");
    press(single, "坐标计算");
    EXPECT_EQ(editor<QLineEdit>(single, "北坐标X:")->text(), "2489170.7474");

    const auto& angles = groupBox(single, "度分秒转换");
    const auto fields = angles.findChildren<QLineEdit*>();
    for (auto* convert : angles.findChildren<QPushButton*>())
        convert->click();
    EXPECT_EQ(fields[1]->text(), "090:30:00.00000E");
    EXPECT_EQ(fields[3]->text(), "030:30:00.00000N");
    fields[2]->setText("31.5");
    EXPECT_EQ(fields[3]->text(), "");
    angles.findChildren<QPushButton*>()[1]->click();
    EXPECT_EQ(fields[2]->text(), "31.5");
    EXPECT_EQ(fields[3]->text(), "031:30:00.00000N");
}

TEST_F(Parameters, OnePointConvertsOnlyWithTheTieOfTheCurrentRoles)
{
    const auto notReady = HasSubstr("一点一方向参数未就绪");
    calculateFromSample();
    chooseKinds("投影坐标", "投影坐标");
    import("导入控制点对",
           "O,1000,2000,10,5000,7000,12\nP,1100,2000,10,5000,7100,12\nQ,500,500,0,900,900,0");
    import("导入计算点", "P,1100,2000,10");
    run("一点一方向");
    run("坐标计算");
    EXPECT_THAT(takeLog(), notReady);

    giveRole(2, "起算点");
    giveRole(1, "定向点");
    giveRole(0, "起算点");
    EXPECT_THAT(takeLog(), HasSubstr("旋转角 90.000000°，dx 7000.0000，dy 6000.0000"));
    run("坐标计算");
    EXPECT_THAT(points().texts(0, 4, 3), ElementsAre("5000.0000", "7100.0000", "12.0000"));

    EXPECT_THAT(takeLog(), HasSubstr("一点一方向转换完成"));
    type(controlPoints(), 0, 7, "");
    EXPECT_THAT(takeLog(), HasSubstr("目标边长减源边长 0.0000 m"));
    run("坐标计算");
    EXPECT_EQ(points().text(0, 6), "10.0000") << "the site's heights aren't known";
    type(controlPoints(), 0, 7, "12");

    type(controlPoints(), 1, 2, "1000"); // onto the base point
    run("坐标计算");
    EXPECT_THAT(takeLog(), notReady);
    type(controlPoints(), 1, 2, "1100");
    meridian().setText("120:00:00.00000E");
    run("坐标反算");
    EXPECT_THAT(takeLog(), notReady);
    run("参数计算");
    controlPoints().selectRow(0);
    controlPoints().removeSelectedRows();
    run("坐标计算");
    EXPECT_THAT(takeLog(), notReady);

    run("一点一方向");
    EXPECT_EQ(controlPoints().item(0, 0)->checkState(), Qt::Unchecked);
    EXPECT_FALSE(isEnabled("参数另存为")) << "nor the tie of the point that is gone";
}

TEST_F(Parameters, OnePointTellsASiteOriginFromDegrees)
{
    const struct {
        const char* pairs;
        const char* point;
        double north, east;
    } cases[] = {
        {"O,3500000,500000,0,0,0,0\nP,3500000,500050,0,50,0,0", "A,3500000,500020,0", 20, 0},
        {"O,0,0,0,5000,7000,0\nP,50,0,0,5000,7050,0", "A,20,3,0", 4997, 7020},
        // Degrees are still recognised: 0.001° of the meridian at 30° N is 110.8525 m.
        {"O,30,114,0,1000,1000,0\nP,30.01,114,0,2000,1000,0", "A,30.001,114,0", 1110.8525, 1000},
    };
    meridian().setText("114:00:00.00000E");
    run("一点一方向");
    for (const auto& [pairs, point, north, east] : cases) {
        SCOPED_TRACE(pairs);
        chooseKinds("投影坐标", "投影坐标");
        import("导入控制点对", pairs);
        giveRole(0, "起算点");
        giveRole(1, "定向点");
        import("导入计算点", point);
        run("坐标计算");
        EXPECT_NEAR(number(points(), 0, 4), north, 0.0002);
        EXPECT_NEAR(number(points(), 0, 5), east, 0.0002);
    }
}

TEST_F(Parameters, OnePointProjectsGeocentricPoints)
{
    chooseKinds("空间直角坐标", "投影坐标");
    meridian().setText("114:00:00.00000E");
    // Both at 30° N 114° E; the second 100 m along the meridian's tangent.
    const QByteArray north = "P,-2248541.8229,5050307.6219,3170485.3378";
    import("导入控制点对",
           "O,-2248562.1597,5050353.2992,3170398.7353,1000,1000,50\n" + north + ",1000,1500,50");
    run("一点一方向");
    giveRole(0, "起算点");
    giveRole(1, "定向点");
    import("导入计算点", north);
    run("坐标计算");
    EXPECT_NEAR(number(points(), 0, 4), 1000, 0.002);
    EXPECT_NEAR(number(points(), 0, 5), 1100, 0.002);
}

TEST_F(Parameters, ChoosersBeginInTheFolderThatWasUsedLast)
{
    const QString job = SamplePath("Pelorin");
    JqShared::RememberLastDirectory(job, {});
    calculateFromSample();
    importSample("导入计算点", "待转换点.csv");
    run("坐标计算");
    importSample("导入", "线路测点.csv");
    for (const char* command : {"导入参数", "参数另存为", "保存计算点", "导出"}) {
        answers.cancelChooser();
        run(command);
    }
    for (const SeenChooser& chooser : answers.choosers())
        EXPECT_EQ(chooser.folder, job) << chooser.title.toStdString();
}

TEST_F(Parameters, ThemeOptionHoldsForOneRun)
{
    window->applyThemeOption({"--theme=light", "--theme=dark"});
    EXPECT_TRUE(RoVuzizUi::IsDarkTheme(window.get()));
    restart();
    EXPECT_FALSE(RoVuzizUi::IsDarkTheme(window.get()));
}

} // namespace

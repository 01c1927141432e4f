#include "DialogDriver.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "forms/KeptValue.h"
#include "hub/HubWindow.h"
#include "road/RoadKmlDialog.h"
#include "road/StationCalcDialog.h"
#include "road/StationOffsetDialog.h"

#include <QDoubleSpinBox>
#include <QTableView>
#include <QTest>
#include <gtest/gtest.h>

using namespace JqTest;

TEST(RoadTools, EachGoesFromTheSampleToItsFile)
{
    const struct {
        const char* action;
        std::vector<std::pair<const char*, const char*>> inputs;
        const char *run, *save, *file, *start, *logged;
    } tools[] = {
        {"station_calc",
         {{"纬地项目文件:", "示例.prj"}},
         "逐桩计算",
         "导出CSV",
         "out.csv",
         "序号,桩号,X(北),Y(东),设计高H,地面高H,切线方位角\r\n",
         "逐桩坐标已导出: out.csv"},
        {"jd_to_rtk",
         {{"项目文件:", "示例.prj"}},
         "生成RTK手簿",
         "保存手簿",
         "out.txt",
         "X0,Y0,S0,Azi0\n",
         "RTK手簿已保存: out.txt"},
        {"road_kml",
         {{"纬地项目文件:", "示例.prj"}, {"坐标参数文件:", "site.T47"}},
         "生成KML",
         "保存KML",
         "out.kml",
         "<?xml",
         "KML已保存: out.kml"},
        {"hdm_simplify",
         {{"文件:", "示例.hdm"}},
         "执行抽稀",
         "保存结果",
         "out.HDM",
         "HINTCAD5.83_HDM_SHUJU\nA0.000\n    3 ",
         "抽稀完成: 原始369点 → 抽稀后246点"},
        {"dmx_simplify",
         {{"文件:", "示例.prj"}},
         "执行抽稀",
         "保存结果",
         "out.DMX",
         "HINTCAD5.83_DMX_SHUJU\n",
         "抽稀结果已保存: out.DMX"},
        {"station_offset",
         {{"横断面文件:", "示例.hdm"}},
         "执行加值",
         "保存结果",
         "out.HDM",
         "HINTCAD5.83_HDM_SHUJU\nA0.000\n    4 ",
         "桩号加值完成"},
        {"ground_line_thinning",
         {{"横断面文件:", "示例.hdm"}, {"地面线文件:", "示例.dmx"}},
         "执行",
         "保存结果",
         "out.HDM",
         "HINTCAD5.83_HDM",
         "处理完成: 原始41 → 结果41"},
    };
    ModalAnswers answers;
    Jq::HubWindow hub;
    for (const auto& tool : tools) {
        SCOPED_TRACE(tool.action);
        const TempFolder folder;
        answers.inDialog([&](QDialog& dialog) {
            press(dialog, tool.run);
            EXPECT_TRUE(answers.lastBox().text.startsWith("请先选择"));
            for (const auto& [label, file] : tool.inputs) {
                answers.choose(SamplePath("Jq/road/") + '/' + file);
                pressBeside(dialog, label);
            }
            press(dialog, tool.run);
            answers.choose(folder.path("out"));
            press(dialog, tool.save);
            EXPECT_EQ(QFileInfo(answers.choosers().last().folder),
                      QFileInfo(SamplePath("Jq/road")));
        });
        trigger(hub, tool.action);
        EXPECT_TRUE(folder.read(tool.file).startsWith(tool.start));
        EXPECT_TRUE(showsText(hub, tool.logged));
    }
}

TEST(RoadTools, StationsMayBeSavedAsAWorkbook)
{
    const TempFolder folder;
    ModalAnswers answers;
    Jq::StationCalcDialog dialog;
    answers.choose(SamplePath("Jq/road/示例.prj")).choose(folder.path("逐桩.xlsx"));
    press(dialog, "选择...");
    press(dialog, "逐桩计算");
    press(dialog, "导出CSV");
    EXPECT_TRUE(folder.read("逐桩.xlsx").startsWith("PK"));
}

TEST(RoadTools, TheNextRoadDoesNotTakeTheLastSitesT47FileWithoutAWord)
{
    const TempFolder folder;
    ModalAnswers answers;
    Jq::RoadKmlDialog dialog;
    QString warning, result;
    QObject::connect(&dialog, &Jq::RoadKmlDialog::logInfo,
                     [&](const QString& text) { result = text; });
    QObject::connect(&dialog, &Jq::RoadKmlDialog::logWarning,
                     [&](const QString& text) { warning = text; });
    const auto choose = [&](const char* label, const QString& path) {
        answers.choose(path);
        pressBeside(dialog, label);
        return !dialog.findChild<RoVuzizUi::KeptValue*>()->isHidden();
    };
    /// A straight of 300 m to the north.
    const auto road = [&](const QString& name, int north) {
        folder.write(name + "/示例.PM",
                     QString("HINTCAD5.83_PM_SHUJU_PM\n1\n1\n1 0 300 0 9999 9999 1\n%1 7000 0 0 %2 "
                             "7000 0 0\n0 300 0 0\n")
                         .arg(north)
                         .arg(north + 300)
                         .toUtf8());
        return folder.write(name + "/示例.prj", ReadBytes(SamplePath("Jq/road/示例.prj")));
    };
    const QString t47 = folder.write("site.T47", ReadBytes(SamplePath("Jq/road/site.T47")));
    EXPECT_FALSE(choose("坐标参数文件:", t47));
    for (const auto& [name, north, isOther] : {std::tuple{"first", 9000, false},
                                               {"next section", 9300, false},
                                               {"the one after it", 9600, false},
                                               {"other site", 40000, true}}) {
        EXPECT_EQ(choose("纬地项目文件:", road(name, north)), isOther) << name;
        press(dialog, "生成KML");
        EXPECT_EQ(warning.contains("/site.T47（示例.prj），不适用请更正"), isOther) << name;
        EXPECT_TRUE(result.endsWith("/site.T47）")) << result.toStdString();
    }
    EXPECT_FALSE(choose("坐标参数文件:", t47)) << "it was chosen for this one";
}

TEST(RoadTools, AKmlWithoutHeightsLiesOnTheGround)
{
    ModalAnswers answers;
    Jq::RoadKmlDialog dialog;
    for (const auto& [label, file] :
         {std::pair{"纬地项目文件:", "示例.prj"}, {"坐标参数文件:", "site.T47"}}) {
        answers.choose(SamplePath("Jq/road/") + '/' + file);
        pressBeside(dialog, label);
    }
    press(dialog, "海拔高模式(abs)");
    press(dialog, "计算高程");
    EXPECT_FALSE(button(dialog, "海拔高模式(abs)")->isEnabled());
    press(dialog, "生成KML");
    EXPECT_TRUE(showsText(dialog, "clampToGround"));
}

TEST(RoadTools, AFailedSaveIsShownAndKeepsTheOldFile)
{
    const TempFolder folder;
    ModalAnswers answers;
    Jq::StationOffsetDialog dialog;
    answers.choose(SamplePath("Jq/road/示例.hdm")).choose(folder.write("old.HDM", "earlier"));
    press(dialog, "选择...");
    press(dialog, "执行加值");
    const FullDisk disk(2000);
    press(dialog, "保存结果");
    EXPECT_TRUE(showsText(dialog, "无法保存桩号加值结果"));
    EXPECT_EQ(folder.read("old.HDM"), "earlier");
}

TEST(RoadTools, AResultGoesWithTheInputsThatItWasMadeFrom)
{
    ModalAnswers answers;
    const auto expectForgotten = [&](QDialog& dialog, const char* save, const char* nothingYet) {
        press(dialog, save); // without a chooser
        EXPECT_EQ(answers.lastBox().text, nothingYet);
    };
    Jq::StationOffsetDialog offset;
    answers.choose(SamplePath("Jq/road/示例.hdm"));
    press(offset, "选择...");
    press(offset, "执行加值");
    auto* field = editor<QDoubleSpinBox>(offset, "加值:");
    field->selectAll();
    QTest::keyClicks(field, "123450"); // a road's later section; further digits would get lost
    EXPECT_EQ(field->value(), 123450);
    expectForgotten(offset, "保存结果", "请先执行桩号加值");

    press(offset, "执行加值");
    answers.choose(SamplePath("Jq/road/示例.hdm")); // whose content may have changed since
    press(offset, "选择...");
    expectForgotten(offset, "保存结果", "请先执行桩号加值");

    const TempFolder folder;
    answers.choose(folder.write("a.hdm", "HDM_SHUJU\n0\n0\n0\n"));
    press(offset, "选择...");
    press(offset, "执行加值");
    folder.write("a.hdm", "");
    press(offset, "执行加值");
    EXPECT_TRUE(showsText(offset, "读取横断面文件失败"));
    expectForgotten(offset, "保存结果", "请先执行桩号加值");

    Jq::StationCalcDialog stations;
    answers.choose(SamplePath("Jq/road/示例.prj"));
    press(stations, "选择...");
    press(stations, "逐桩计算");
    const auto* table = stations.findChild<QTableView*>()->model();
    EXPECT_GT(table->rowCount(), 0);
    press(stations, "计算设计高程");
    EXPECT_EQ(table->rowCount(), 0);
    answers.choose(folder.write("a.prj", "no plan")).choose(SamplePath("Jq/road/示例.prj"));
    press(stations, "选择...");
    press(stations, "逐桩计算");
    EXPECT_TRUE(showsText(stations, "项目没有设置平面文件"));
    press(stations, "选择...");
    EXPECT_FALSE(showsText(stations, "项目没有设置平面文件"));
    expectForgotten(stations, "导出CSV", "请先执行逐桩计算");
}

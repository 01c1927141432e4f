#include "coordinates/T47ParameterDialog.h"

#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "coordinates/CoordinatePage.h"
#include "coordinates/ParameterRoads.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>

using namespace JqTest;
using namespace Terrolan;
using namespace testing;
using RoVuzizUi::PointTable;

namespace {

RoVuzizUi::CoordinatePage& pageOf(const QWidget& dialog)
{
    return *dialog.findChild<RoVuzizUi::CoordinatePage*>();
}

TEST_F(WorkbenchTest, AppliedParametersConvertPointsAtTheNextOpening)
{
    ModalAnswers answers;
    answers.inDialog([&](QDialog& dialog) {
        EXPECT_FALSE(action(dialog, "应用于本项目")->isEnabled());
        answers.choose(SamplePath("Pelorin/控制点对.csv"));
        for (const char* command : {"导入控制点对", "参数计算", "应用于本项目"})
            trigger(dialog, command);
    });
    run(Command::CoordinateTransform);
    EXPECT_EQ(status(), "已打开 T47 参数计算对话框");

    answers.inDialog([&](QDialog& dialog) {
        EXPECT_FALSE(action(dialog, "坐标计算")->isEnabled());
        // The first control point.
        answers.choose(home.write("p.csv", "A,31:48:07.67658,117:12:04.73431,63.9203\n"));
        trigger(dialog, "导入计算点");
        trigger(dialog, "坐标计算");
        const PointTable& table = pageOf(dialog).conversionPage().table();
        EXPECT_NEAR(QString::fromStdString(table.text(0, 4)).toDouble(), 3519892.0715, 0.02);
        EXPECT_NEAR(QString::fromStdString(table.text(0, 5)).toDouble(), 519009.3657, 0.02);
        press(dialog, "清空表格");
        EXPECT_FALSE(action(dialog, "保存计算点")->isEnabled());
    });
    run(Command::CoordinateTransform);
}

class CoordinateTools : public Test {
protected:
    CoordinateTools()
    {
        JqShared::SetProgramDirectory(folder.path());
        dialog = std::make_unique<T47ParameterDialog>();
    }
    ~CoordinateTools() override { JqShared::SetProgramDirectory({}); }

    QTabWidget& tabs() const { return pageOf(*dialog).tabs(); }
    QWidget& tab() const { return *tabs().currentWidget(); }
    PointTable& table(const char* name) const { return *dialog->findChild<PointTable*>(name); }

    /// Presses the tab's first or a later button of that text.
    void import(const QString& text, const QByteArray& content, int which = 0)
    {
        answers.choose(folder.write("in.csv", content));
        auto buttons = tab().findChildren<QPushButton*>();
        buttons.removeIf([&](QPushButton* button) { return button->text() != text; });
        buttons.at(which)->click();
    }

    QByteArray exported(const QString& text)
    {
        answers.choose(folder.path("out.csv"));
        press(tab(), text);
        return folder.read("out.csv");
    }

    static void type(PointTable& table, int row, int column, const QString& text)
    {
        table.model()->setData(table.model()->index(row, column), text);
    }

    TempFolder folder;
    ModalAnswers answers;
    std::unique_ptr<T47ParameterDialog> dialog;
};

TEST_F(CoordinateTools, TheToolBarShowsAndHidesTheLastTwoTabs)
{
    EXPECT_FALSE(tabs().isTabVisible(3) || tabs().isTabVisible(4));
    trigger(*dialog, "投影变形");
    EXPECT_EQ(tabs().currentIndex(), 3);
    trigger(*dialog, "投影变形");
    EXPECT_FALSE(tabs().isTabVisible(3));
    EXPECT_NE(tabs().currentIndex(), 3);
    dialog->showPage(7);
    EXPECT_EQ(tabs().currentIndex(), 4);
    dialog->showPage(2);
    EXPECT_TRUE(action(*dialog, "坐标反算")->isEnabled());
}

TEST_F(CoordinateTools, NoOrderOfStepsConvertsOtherwiseThanTheDialogShows)
{
    ParameterRoads([] { return std::make_unique<T47ParameterDialog>(); }, answers).walk();
}

TEST_F(CoordinateTools, DeformationsFollowImportsEditsAndTheMeridian)
{
    pageOf(*dialog).context().panel.setCentralMeridianText("117:00:00.00000E");
    trigger(*dialog, "投影变形");
    PointTable& points = table("deformationTable");
    import("导入文件", "A,1,510000,5\nB,1,510000,5\nC,1,510000,5\n");
    import("导入文件", "\"K1,左\",,600000,1000\nK2,3450000,550000\n");
    EXPECT_EQ(exported("导出结果"),
              "点号,X,Y,Z,椭球投影变形(cm/km),高程投影变形(cm/km),投影变形(cm/km)\n"
              "\"K1,左\",,600000,1000,12.29,-15.68,-3.39\nK2,3450000,550000,,3.07,,3.07\n");
    EXPECT_EQ(points.item(0, 6)->background().color(), QColor(255, 200, 200));

    editor<QLineEdit>(tab(), "中央子午线:")->setText("117:45:00.00000E");
    EXPECT_THAT(points.texts(0, 4, 3), ElementsAre("", "-15.68", ""));
    EXPECT_EQ(points.item(0, 6)->background(), QBrush());
    type(points, 0, 1, "3450000");
    EXPECT_THAT(points.texts(0, 4, 3), ElementsAre("1.00", "-15.68", "-14.68"));
    type(points, 0, 2, "?");
    EXPECT_THAT(points.texts(0, 4, 3), Each(""));

    const FullDisk full(10);
    exported("导出结果");
    EXPECT_TRUE(showsText(*dialog, "无法写入文件: "));
}

TEST_F(CoordinateTools, TheBasePointHitsItsTargetExactly)
{
    trigger(*dialog, "一点一方向");
    import("导入", "a,1,2,3\nb,1,2,3\nc,1,2,3\nd,1,2,3\n", 1);
    press(tab(), "执行转换");
    EXPECT_EQ(answers.lastBox().title, "数据不完整");
    EXPECT_EQ(table("onePointTable").text(0, 4), "");

    // Turned by the angle of a 3-4-5 triangle, which six decimals don't hold.
    import("导入", "A,3500000,500000,10,1000,2000,99\nB,3500500,500000,10,1400,2300,99\n");
    press(tab(), "计算参数");
    EXPECT_TRUE(showsText(tab(), "旋转角: 36.869898°"));
    press(tab(), "执行转换");
    import("导入", "A,3500000,500000,10\nC,3500000,500050,\nD,3500000,500050,7\n", 1);
    EXPECT_EQ(table("onePointTable").text(0, 4), "");
    press(tab(), "执行转换");
    type(table("onePointTable"), 2, 1, "?");
    press(tab(), "执行转换");
    EXPECT_EQ(exported("导出"), "点号,源X,源Y,源Z,目标X,目标Y,目标Z\n"
                                "A,3500000,500000,10,1000.0000,2000.0000,10.0000\n"
                                "C,3500000,500050,,970.0000,2040.0000,0.0000\nD,?,500050,7,,,\n");

    type(table("onePointTable"), 1, 1, "3500001");
    EXPECT_EQ(table("onePointTable").text(1, 4), "");
    EXPECT_EQ(table("onePointTable").text(0, 4), "1000.0000");
    type(table("onePointBaseTable"), 0, 4, "1001");
    EXPECT_EQ(table("onePointTable").text(0, 4), "");
}

TEST_F(CoordinateTools, AnUnfitBasePairIsRefused)
{
    trigger(*dialog, "一点一方向");
    import("导入", "A,5,5,0,1,2,0\nB,5,5,0,3,4,0\n");
    press(tab(), "计算参数");
    EXPECT_EQ(answers.lastBox().title, "输入错误");
    // The earlier direction point must not complete this file.
    import("导入", "A,0,0,0,1,2,0\n");
    press(tab(), "计算参数");
    EXPECT_EQ(answers.lastBox().title, "数据不完整");
    EXPECT_EQ(table("onePointBaseTable").text(1, 7), "方向");
}

} // namespace

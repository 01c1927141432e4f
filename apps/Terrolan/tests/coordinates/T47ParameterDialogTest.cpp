#include "coordinates/T47ParameterDialog.h"

#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "coordinates/CoordinatePage.h"
#include "coordinates/OwnConversion.h"
#include "coordinates/ParameterRoads.h"
#include "text/AngleText.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>

#include <numbers>
#include <random>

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

TEST_F(CoordinateTools, EscAsksBeforeAFitOrTypedPointsAreLost)
{
    dialog->show();
    const auto escape = [this] { QTest::keyClick(dialog.get(), Qt::Key_Escape); };
    answers.choose(SamplePath("Pelorin/控制点对.csv")).answer(QMessageBox::No);
    trigger(*dialog, "导入控制点对");
    trigger(*dialog, "参数计算");
    escape();
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("计算得到的转换参数"));

    trigger(*dialog, "应用于本项目");
    dialog->showPage(1);
    press(tab(), "新增一行");
    type(table("calcPointTable"), 0, 0, "A");
    answers.answer(QMessageBox::No);
    escape();
    EXPECT_TRUE(dialog->isVisible());
    press(tab(), "清空表格");
    escape();
    EXPECT_FALSE(dialog->isVisible());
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
    import("导入文件", "点号,X,Y,Z\n\"K1,左\",,600000,1000\nK2,3450000,550000\n");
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

    for (const char* unfit : {"K1\n", "点号,纬度B,经度L,椭球高H\nK1,30.11,117.92,99.6\n"}) {
        import("导入文件", unfit);
        EXPECT_EQ(points.rowCount(), 2);
    }

    import("导入文件",
           "某工程成果,,,,,,,\n点号,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H,坐标来源\n"
           "K2,31.17,117.52,26,3450000,550000,40,三维约束");
    EXPECT_THAT(points.texts(0, 0, 4), ElementsAre("K2", "3450000", "550000", "40"));

    // The points here are plane, whatever kinds the panel shows: this set needs no meridian.
    pageOf(*dialog).context().panel.setCentralMeridianText("000:00:00.00000E");
    answers.choose(
        folder.write("a.T47", "[T47]\nFormatVersion=3\nModel=4\n[parameters4]\nCX=100\n"));
    trigger(*dialog, "导入参数");
    press(tab(), "T47反算");
    EXPECT_FALSE(pageOf(*dialog).context().log.toPlainText().contains("请先输入中央子午线"));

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
    import("导入", "A,3500000,500000,10,1000,2000,99\nB,3500500,500000,10,1404,2303,99\n");
    press(tab(), "计算参数");
    EXPECT_TRUE(
        dialog->findChild<RoVuzizUi::LogPane*>()->toPlainText().contains("减源边长 5.0000 m"));
    import("导入", "A,3500000,500000,10\nB,3500500,500000,10\n");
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
    EXPECT_EQ(pageOf(*dialog).unsavedWork().size(), 1);
    press(tab(), "计算参数");
    press(tab(), "执行转换");
    exported("导出");
    EXPECT_EQ(pageOf(*dialog).unsavedWork(), QStringList());

    import("导入", "点号,源X,源Y,源Z,目标X,目标Y,目标Z\nA,10,20,1,3500000,500000,1\n", 1);
    EXPECT_THAT(table("onePointTable").texts(0, 0, 3), ElementsAre("A", "10", "20"));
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

    import("导入", "A,3500000,39500000,0,0,0,0\nB,3500100,500000,0,100,0,0\n");
    press(tab(), "计算参数");
    EXPECT_EQ(answers.lastBox().text, "起算点和方向点的带号不一致，请统一后再计算。");
    import("导入", "A,3500000,500000,0,0,0,0\nB,3500100,500000,0,80,60,0\n");
    press(tab(), "计算参数");
    import("导入", "P,3500100,500000,0\nQ,3500100,39500000,0\n", 1);
    press(tab(), "执行转换");
    EXPECT_EQ(answers.lastBox().title, "部分测点未转换");
    EXPECT_THAT(table("onePointTable").texts(0, 4, 2), ElementsAre("80.0000", "60.0000"));
    EXPECT_EQ(table("onePointTable").text(1, 4), "");
}

/// Random edits, imports and commands on both tabs. Whatever number stands there must follow from
/// the fields and tables beside it.
TEST_F(CoordinateTools, EveryNumberOnTheTwoTabsFollowsFromWhatIsShownWithIt)
{
    using Kind = JqDomain::CoordinateKind;
    std::mt19937 random(unsigned(UnitTest::GetInstance()->random_seed()) + 40);
    const auto pick = [&](const QStringList& items) { return items[random() % items.size()]; };
    const QStringList meridians{"117:00:00.00000E", "117:20:00.00000E", "000:00:00.00000E"};
    const QStringList heights{"0.0000", "500", ""};
    const QStringList cells{"3500100", "500200", "500900.5", "39500200", "12", "?", ""};
    auto& panel = pageOf(*dialog).context().panel;
    const auto setMeridian = [&](QWidget& fields) {
        editor<QLineEdit>(fields, "中央子午线:")->setText(pick(meridians));
        editor<QLineEdit>(fields, "投影面高:")->setText(pick(heights));
    };
    const auto planeOf = [](const QWidget& fields) {
        OwnConversion::Plane plane;
        JqShared::ParseAngleText(editor<QLineEdit>(fields, "中央子午线:")->text().toStdString(),
                                 plane.meridian);
        plane.height = editor<QLineEdit>(fields, "投影面高:")->text().toDouble();
        return plane;
    };
    trigger(*dialog, "投影变形");
    QWidget& deformation = tab();
    trigger(*dialog, "一点一方向");
    OwnConversion own;
    int checked = 0;
    for (int step = 0; step < 600; ++step) {
        auto& edited = table(
            std::array{"deformationTable", "onePointTable", "onePointBaseTable"}[random() % 3]);
        switch (random() % 8) {
        case 0:
            import("导入", "A,3500000,500000,5,1000,2000,9\nB,3500300,500400,5,1300,2400.5,9\n");
            break;
        case 1:
            import("导入", "P,3500100,500000,7\nQ,3500200,500300,8\nR,3500000,500000,1\n", 1);
            break;
        case 2:
            tabs().setCurrentWidget(&deformation);
            import("导入文件", "K1,3450000,600000,1000\nK2,3450500,550000,20\n");
            tabs().setCurrentIndex(4);
            break;
        case 3:
            setMeridian(random() % 2 ? deformation : static_cast<QWidget&>(panel));
            break;
        case 4:
            if (edited.rowCount() > 0)
                type(edited, int(random() % edited.rowCount()), 1 + int(random() % 3), pick(cells));
            break;
        default:
            press(tab(), random() % 2 ? "计算参数" : "执行转换");
        }

        const auto value = [](const PointTable& from, int row, int column) {
            return QString::fromStdString(from.text(row, column)).toDouble();
        };
        const PointTable& route = table("deformationTable");
        for (int row = 0; row < route.rowCount(); ++row) {
            if (route.text(row, 6).empty() || route.text(row, 3).empty() ||
                route.text(row, 1).empty())
                continue;
            auto source = planeOf(panel), plane = planeOf(deformation);
            plane.meridian = plane.meridian == 0 ? source.meridian : plane.meridian;
            source.meridian = source.meridian == 0 ? plane.meridian : source.meridian;
            const auto expected =
                own.deformation(Kind::Plane, source, plane,
                                {value(route, row, 1), value(route, row, 2), value(route, row, 3)});
            for (int i = 0; i < 3; ++i, ++checked)
                ASSERT_NEAR(value(route, row, 4 + i), expected[i], 0.0051) << step;
        }

        // The tie keeps lengths: a result is as far from both targets as its point from both bases.
        const PointTable &base = table("onePointBaseTable"), &points = table("onePointTable");
        const auto distance = [&](int row, int column, int baseRow) {
            return std::hypot(value(points, row, column) - value(base, baseRow, column),
                              value(points, row, column + 1) - value(base, baseRow, column + 1));
        };
        for (int row = 0; row < points.rowCount(); ++row) {
            if (points.text(row, 4).empty())
                continue;
            ++checked;
            ASSERT_NEAR(distance(row, 4, 0), distance(row, 1, 0), 0.001) << step;
            const auto azimuth = [&](int column, double x, double y) {
                return std::atan2(y - value(base, 0, column + 1), x - value(base, 0, column));
            };
            const auto turn = [&](int column) {
                return azimuth(column, value(points, row, column), value(points, row, column + 1)) -
                       azimuth(column, value(base, 1, column), value(base, 1, column + 1));
            };
            ASSERT_NEAR(std::remainder(turn(4) - turn(1), 2 * std::numbers::pi) *
                            distance(row, 1, 0),
                        0, 0.001)
                << step;
        }
    }
    EXPECT_GT(checked, 1000);
}

} // namespace

#include "SettingsFixture.h"
#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/TargetPlaneTransform.h"
#include "settings/GnssCommonPointTable.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QTabWidget>

#include <numbers>

using namespace JqDomain;
using namespace JqTest;
using testing::AllOf;
using testing::HasSubstr;
using Table = DuVazuVa::GnssCommonPointTable;

namespace {

class CoordinateSettings : public SettingsFixture {
protected:
    /// Every number has more digits than its field shows.
    static GaussProjectionSettings oddSystem()
    {
        auto system = MakeGaussProjectionSettings(105.00000000123, 12.34567);
        system.averageLatitude = 30.50000000123;
        system.forward = {.CX = 1.23456,
                          .CY = -2.34567,
                          .Ra = -1.23456789012e-5,
                          .Km = 1.0000012345678,
                          .a = 0.1234567890123};
        system.inverse = InvertFourParameters(system.forward);
        system.sevenForward = {.CX = 0.12345, .RZ = 1.234567890123e-6, .Km = 1.23456789e-6};
        system.sevenInverse = {.CX = -0.12345};
        return system;
    }

    void openWith(const GaussProjectionSettings& settings)
    {
        SimulatedNetwork network;
        network.project.projection = settings;
        if (!HasTargetConversion(settings)) // as in a new project
            network.project.projection.forward.Type = HeightFittingType::Plane;
        open(network.project);
    }

    SimulatedNetwork networkWithKnownHeights()
    {
        auto network = controlledNetwork();
        network.project.projection.forward.Type = HeightFittingType::Plane;
        for (auto& control : network.project.controls) {
            control.hasGeodeticInput = true;
            control.geodeticInput = controller.ConvertGeodetic(control.coordinate, true);
            control.target[2] = control.geodeticInput[2] + 4.4;
        }
        return network;
    }

    static QString fitStatus(const QDialog& dialog)
    {
        return child<QLabel>(dialog, "coordinatePairsStatus").text();
    }

    /// The heights of the project's control points wait to be taken in.
    void fitControlPointsWithHeights(QDialog& dialog)
    {
        press(dialog, "采用本项目控制点");
        press(dialog, "计算参数");
        answers.answer(QMessageBox::Yes);
        press(dialog, "应用参数");
    }
    void edit(std::function<void(QDialog&)> work)
    {
        inDialog("gnssCoordinateSettings", std::move(work));
    }

    void commit(const std::function<void(QDialog&)>& work)
    {
        edit([&](QDialog& dialog) {
            work(dialog);
            press(dialog, "确定");
            EXPECT_EQ(error(dialog), "");
        });
    }

    static std::string error(const QDialog& dialog)
    {
        const auto& label = child<QLabel>(dialog, "coordinateSettingsError");
        return label.isHidden() ? "" : label.text().toStdString();
    }

    /// Targets are the sources moved by (100, -200, 5); the last height is 4 cm off.
    void importPoints(QDialog& dialog)
    {
        answers.choose(folder.write("points.csv", "A,3370000,520000,50,3370100,519800,55\n"
                                                  "B,3372000,520000,60,3372100,519800,65\n"
                                                  "C,3370000,523000,70,3370100,522800,75\n"
                                                  "Off,3371000,521000,70,3371000,521000,0,false\n"
                                                  "D,3372000,523000,80,3372100,522800,85.04\n"));
        press(dialog, "导入…");
    }

    static Table& points(const QDialog& dialog)
    {
        return child<Table>(dialog, "coordinatePairsTable");
    }
    const GaussProjectionSettings& system() const { return state.project().projection; }
};

TEST_F(CoordinateSettings, WhatIsLeftAloneStaysBitForBit)
{
    openWith(oddSystem());
    auto expected = system();
    const auto revision = controller.Revision();
    commit([](QDialog&) {});
    EXPECT_EQ(controller.Revision(), revision);

    commit([](QDialog& dialog) { child(dialog, "coordinateHeight0").setText("2.5"); });
    expected.forward.a = 2.5;
    expected.inverse = InvertFourParameters(expected.forward);
    expected.heightFittingConfigured = true;
    EXPECT_EQ(system(), expected);

    commit([](QDialog& dialog) { child(dialog, "coordinateSeven1").setText("3"); });
    expected.sevenForward.CY = 3;
    expected.sevenInverse = {};
    EXPECT_EQ(system(), expected);
}

TEST_F(CoordinateSettings, TypedValuesAreStoredInTheirUnits)
{
    open();
    commit([](QDialog& dialog) {
        selectEntry(groupBox(dialog, "目标椭球"), "椭球", "北京1954");
        EXPECT_TRUE(child(dialog, "targetSemiMajorAxis").isReadOnly());
        selectEntry(groupBox(dialog, "目标椭球"), "椭球", "自定义");
        type(child(dialog, "targetInverseFlattening"), "298.5");
        type(child(dialog, "projectionCentralMeridian"), "10530");
        child(dialog, "projectionAverageLatitude").setText("33°51′S");
        child(dialog, "coordinateFour2").setText("-0°00′36″");
        child(dialog, "coordinateSeven6").setText("2.5");
        press(dialog, "使用常量高程异常 h-H (m)");
        type(child(dialog, "projectionHeightAnomaly"), "-14");
        EXPECT_FALSE(groupBox(dialog, "高程拟合").isEnabled());
    });
    EXPECT_EQ(system().ellipsoid, (EllipsoidParameters{"自定义", 6378245, 298.5}));
    EXPECT_TRUE(system().configured);
    EXPECT_EQ(system().centralMeridian, 105.5);
    EXPECT_DOUBLE_EQ(system().averageLatitude, -33.85);
    EXPECT_DOUBLE_EQ(system().forward.Ra, -0.01 * std::numbers::pi / 180);
    EXPECT_DOUBLE_EQ(system().sevenForward.Km, 2.5e-6);
    EXPECT_EQ(std::tie(system().hasHeightAnomaly, system().heightAnomaly), std::tuple(true, -14));
    EXPECT_FALSE(system().heightFittingConfigured);
}

TEST_F(CoordinateSettings, SaysWhichGroupIsInvalid)
{
    openWith(MakeGaussProjectionSettings(-75, 0));
    const auto revision = controller.Revision();
    const struct {
        const char* field;
        const char* text;
        const char* error;
    } cases[] = {
        {"sourceSemiMajorAxis", "x", "请填写有效的椭球参数"},
        {"projectionCentralMeridian", "-075°60′00.00000″", "中央子午线须完整填写为"},
        {"projectionCentralMeridian", "-181°00′00.00000″", "中央子午线必须在 -180～180 度范围内"},
        {"projectionAverageLatitude", "北", "请填写有效的投影参数和角度"},
        {"projectionHeight", "nan", "请填写有效的投影参数和角度"},
        {"coordinateSeven3", "", "请填写有效的地心七参数"},
        {"coordinateSeven6", "-1000000", "地心七参数尺度 1+m 必须为正数"},
        {"coordinateFour2", "x", "请填写有效的四参数"},
        {"coordinateFour3", "0", "四参数尺度必须为正数"},
        {"coordinateHeight0", "x", "请填写有效的高程拟合系数"},
    };
    for (const auto& each : cases) {
        edit([&](QDialog& dialog) {
            child(dialog, each.field).setText(each.text);
            press(dialog, "确定");
            EXPECT_THAT(error(dialog), HasSubstr(each.error)) << each.field;
        });
    }
    EXPECT_EQ(controller.Revision(), revision);
}

TEST_F(CoordinateSettings, TheDefaultsKeepMeridianAndCommonPoints)
{
    openWith(oddSystem());
    commit([&](QDialog& dialog) {
        importPoints(dialog);
        press(dialog, "恢复默认设置");
    });
    auto defaults = MakeGaussProjectionSettings(oddSystem().centralMeridian, 0);
    defaults.forward.Type = HeightFittingType::Plane;
    EXPECT_EQ(system(), defaults);
    EXPECT_EQ(state.project().coordinateParameterRows.size(), 5u);

    commit([](QDialog& dialog) {
        type(child(dialog, "projectionCentralMeridian"), "102");
        press(dialog, "恢复默认设置");
    });
    EXPECT_EQ(system().centralMeridian, 102);
}

TEST_F(CoordinateSettings, AT47FileCarriesThemThereAndBack)
{
    openWith(oddSystem());
    commit([&](QDialog& dialog) {
        answers.choose(folder.path("site"));
        press(dialog, "导出 T47…");
        EXPECT_TRUE(showsText(dialog, "已导出 site.t47"));
        EXPECT_TRUE(showsText(dialog, "只有 Bastolin 能用"));
        press(dialog, "恢复默认设置");
    });
    const auto revision = controller.Revision();
    const auto load = [&](QDialog& dialog, const QString& path) {
        answers.choose(path);
        press(dialog, "加载 T47…");
    };
    edit([&](QDialog& dialog) {
        load(dialog, folder.write("bad.t47", "nothing"));
        EXPECT_NE(error(dialog), "");
        load(dialog, folder.path("site.t47"));
    });
    EXPECT_EQ(controller.Revision(), revision) << "cancelled";

    commit([&](QDialog& dialog) {
        load(dialog, folder.path("site.t47"));
        EXPECT_EQ(child<QTabWidget>(dialog, "coordinateSettingsTabs").currentIndex(), 1);
    });
    EXPECT_NEAR(system().forward.CY, oddSystem().forward.CY, 1e-9);
    EXPECT_NEAR(system().sevenForward.RZ, oddSystem().sevenForward.RZ, 1e-15);
    EXPECT_NEAR(system().projectionHeight, oddSystem().projectionHeight, 1e-9);
}

TEST_F(CoordinateSettings, AFitFindsThePlantedShiftAndOnlyTheTickedPartIsApplied)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    commit([&](QDialog& dialog) {
        importPoints(dialog);
        press(dialog, "计算参数");
        EXPECT_EQ(columnTexts(points(dialog), Table::HeightResidual),
                  QStringList({"-0.0100", "0.0100", "0.0100", "—", "-0.0100"}));
        const auto& values = child<GnssDataTable>(dialog, "coordinatePairsParameters");
        EXPECT_EQ(cell(values, "平面参与点数", 1), "4");
        EXPECT_EQ(cell(values, "最大残差 S (m)", 1), "0.000000");
        EXPECT_EQ(cell(values, "高程残差 RMS (m)", 1), "0.010000");
        EXPECT_EQ(cell(values, "最大 |残差 H| (m)", 1), "0.010000");

        press(dialog, "应用平面参数");
        press(dialog, "应用高程参数");
        press(dialog, "应用参数");
        EXPECT_EQ(error(dialog), "勾选的分量没有有效参数，请先计算");
        press(dialog, "应用高程参数");
        press(dialog, "应用参数");
    });
    EXPECT_NEAR(system().forward.a, 1e-5, 1e-12) << "2 cm for 2 km to the north";
    EXPECT_TRUE(system().heightFittingConfigured);
    EXPECT_EQ(system().forward.CX, 0);

    commit([](QDialog& dialog) {
        press(dialog, "计算参数");
        press(dialog, "应用参数");
    });
    EXPECT_NEAR(system().forward.CX, 100, 1e-5);
    EXPECT_NEAR(system().forward.CY, -200, 1e-5);
    EXPECT_NEAR(system().inverse.CY, 200, 1e-5);
}

TEST_F(CoordinateSettings, AppliedParametersOutliveAnotherProjectionOnlyIfTheUserSaysSo)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    const auto turn = [](QDialog& dialog, const char* meridian) {
        type(child(dialog, "projectionCentralMeridian"), meridian);
    };
    edit([&](QDialog& dialog) {
        importPoints(dialog);
        press(dialog, "计算参数");
        press(dialog, "应用参数");
        turn(dialog, "117");
        answers.answer(QMessageBox::No);
        press(dialog, "确定");
        EXPECT_TRUE(dialog.isVisible());
        answers.answer(QMessageBox::No);
        press(dialog, "导出 T47…");

        turn(dialog, "114");
        press(dialog, "确定");
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_NEAR(system().forward.CX, 100, 1e-5);

    commit([&](QDialog& dialog) { // in a later session too
        turn(dialog, "117");
        answers.answer(QMessageBox::Yes);
    });
    EXPECT_NEAR(system().forward.CX, 100, 1e-5);
    commit([&](QDialog& dialog) {
        turn(dialog, "120");
        press(dialog, "计算参数");
        press(dialog, "应用参数");
    });
    EXPECT_EQ(system().centralMeridian, 120);
}

TEST_F(CoordinateSettings, CalculatedParametersAreNotLeftUnappliedWithoutAQuestion)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    edit([&](QDialog& dialog) {
        importPoints(dialog);
        press(dialog, "计算参数");
        answers.answer(QMessageBox::Cancel).answer(QMessageBox::Yes);
        press(dialog, "确定");
        EXPECT_TRUE(dialog.isVisible());
        press(dialog, "确定");
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_NEAR(system().forward.CX, 100, 1e-5);

    const auto applied = system();
    commit([](QDialog& dialog) { press(dialog, "计算参数"); }); // the same once more: no question
    edit([&](QDialog& dialog) {
        points(dialog).cell(0, Table::TargetNorth)->setText("3370100.01");
        answers.answer(QMessageBox::No);
        press(dialog, "确定");
        EXPECT_TRUE(dialog.isVisible());
        press(dialog, "计算参数");
        answers.answer(QMessageBox::No);
        press(dialog, "确定");
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_EQ(system(), applied);
}

TEST_F(CoordinateSettings, AHeightModelAloneConvertsNoHeights)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    commit([](QDialog& dialog) { selectEntry(dialog, "拟合模型", "固定差"); });
    EXPECT_FALSE(HasTargetConversion(system()));
    commit([&](QDialog& dialog) {
        EXPECT_EQ(child<QComboBox>(dialog, "coordinateHeightType").currentText(), "固定差");
        selectEntry(dialog, "拟合模型", "平面");
        importPoints(dialog);
        press(dialog, "计算参数");
        press(dialog, "应用参数");
    });
    const auto fitted = system();
    EXPECT_TRUE(HasTargetConversion(fitted));

    edit([&](QDialog& dialog) {
        selectEntry(dialog, "拟合模型", "固定差");
        EXPECT_EQ(child(dialog, "coordinateHeight0").text().toDouble(), 0);
        answers.answer("取消");
        press(dialog, "确定");
        EXPECT_TRUE(dialog.isVisible()) << "heights would no longer be converted";
        press(dialog, "计算参数");
        press(dialog, "应用高程参数");
        answers.answer("取消");
        press(dialog, "应用参数");
        EXPECT_TRUE(fitStatus(dialog).startsWith("源坐标：")) << "not applied";
        selectEntry(dialog, "拟合模型", "平面");
        press(dialog, "确定");
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_EQ(system(), fitted);
    commit([&](QDialog& dialog) {
        selectEntry(dialog, "拟合模型", "固定差");
        answers.answer("不转换高程");
    });
    EXPECT_FALSE(HasTargetConversion(system()));
    EXPECT_EQ(system().forward.CX, fitted.forward.CX);
}

TEST_F(CoordinateSettings, ALoadedFitOfZerosStaysAndIsNamed)
{
    auto zeros = MakeGaussProjectionSettings(114, 0);
    zeros.heightFittingConfigured = true;
    openWith(zeros);
    commit([&](QDialog& dialog) {
        answers.choose(folder.path("zeros.t47"));
        press(dialog, "导出 T47…");
        press(dialog, "恢复默认设置");
    });
    EXPECT_FALSE(HasTargetConversion(system()));
    commit([&](QDialog& dialog) {
        answers.choose(folder.path("zeros.t47"));
        press(dialog, "加载 T47…");
        EXPECT_TRUE(showsText(dialog, "成果中的高程 H 将等于大地高"));
        type(child(dialog, "coordinateFour0"), "12");
    });
    EXPECT_TRUE(HasTargetConversion(system()));
}

TEST_F(CoordinateSettings, TwoPointsWithTheirEastColumnFirstAreNoticed)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    edit([&](QDialog& dialog) {
        answers.choose(folder.write("points.csv", "A,3370000,520000,50,1,2,55\n"
                                                  "B,3372000,520000,60,1,2,65\n"));
        press(dialog, "导入…");
        auto* table = points(dialog).model();
        for (const int row : {0, 1}) {
            table->setData(table->index(row, Table::TargetNorth), "519800");
            table->setData(table->index(row, Table::TargetEast), row ? "3372100" : "3370100");
        }
        press(dialog, "计算参数");
        EXPECT_EQ(columnTexts(points(dialog), Table::PlaneResidual), QStringList(2, "0.0000"));
        EXPECT_THAT(error(dialog), HasSubstr("目标坐标的 X、Y 两列可能颠倒"));
    });
}

TEST_F(CoordinateSettings, TargetsOnThePlaneOfTheNextZoneAreNoticed)
{
    for (const double meridian : {117., 117.5, 120.}) {
        openWith(MakeGaussProjectionSettings(meridian, 0));
        edit([&](QDialog& dialog) {
            answers.choose(folder.write(
                "points.csv", "A,31.9324105150,118.5598649545,20,3535419.9217,39647512.6539,15\n"
                              "B,31.9096977589,118.5993249480,21,3532955.4063,39651281.9025,16\n"));
            press(dialog, "导入…");
            press(dialog, "计算参数");
            const QString warning = "目标坐标在中央子午线 117° 的平面上，“投影”页设置的是 %1°。"
                                    "请核对后重新计算。";
            EXPECT_EQ(error(dialog), meridian == 117 ? "" : warning.arg(meridian).toStdString());
        });
    }
}

TEST_F(CoordinateSettings, EastingsOfASitesOwnFrameAreNotTakenForTheNextZones)
{
    const auto plane = MakeGaussProjectionSettings(120, 0);
    openWith(plane);
    QByteArray lines;
    for (const auto& [latitude, longitude] : {std::pair(31.93, 118.56), std::pair(31.91, 118.60)}) {
        const auto at = JqAlgorithm::GaussKrugerForward({latitude, longitude, 20}, plane);
        lines += QString("P%1,%1,%2,20,%3,%4,15\n")
                     .arg(latitude)
                     .arg(longitude)
                     .arg(at.x, 0, 'f', 3)
                     .arg(at.y + 283'500, 0, 'f', 3)
                     .toUtf8();
    }
    edit([&](QDialog& dialog) {
        answers.choose(folder.write("points.csv", lines));
        press(dialog, "导入…");
        press(dialog, "计算参数");
        EXPECT_EQ(columnTexts(points(dialog), Table::PlaneResidual), QStringList(2, "0.0000"));
        EXPECT_EQ(error(dialog), "");
    });
}

TEST_F(CoordinateSettings, AnyChangeDropsTheFit)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    edit([&](QDialog& dialog) {
        importPoints(dialog);
        const std::function<void()> changes[] = {
            [&] { points(dialog).cell(0, Table::TargetNorth)->setText("3370100.01"); },
            [&] { points(dialog).cell(0, Table::InHeightFit)->setCheckState(Qt::Unchecked); },
            [&] { child(dialog, "projectionHeight").setText("10"); },
            [&] { selectEntry(dialog, "拟合模型", "固定差"); },
            [&] { press(dialog, "加带号"); },
        };
        for (const auto& change : changes) {
            press(dialog, "计算参数");
            ASSERT_TRUE(button(dialog, "应用参数")->isEnabled());
            change();
            EXPECT_FALSE(button(dialog, "应用参数")->isEnabled());
            EXPECT_EQ(points(dialog).cellText(1, Table::PlaneResidual), "—");
        }
    });
}

TEST_F(CoordinateSettings, CommonPointsAreEditedSwitchedAndExported)
{
    openWith(MakeGaussProjectionSettings(114, 0));
    commit([&](QDialog& dialog) {
        Table& table = points(dialog);
        selectEntry(dialog, "拟合模型", "固定差");
        importPoints(dialog);
        EXPECT_EQ(header(table, Table::SourceFirst), "源 X (m)");
        EXPECT_EQ(table.horizontalHeaderItem(0)->checkState(), Qt::PartiallyChecked);
        table.selectRow(1);
        press(dialog, "删除选中");
        answers.answer("取消");
        importPoints(dialog);
        EXPECT_EQ(columnTexts(table, Table::Name), QStringList({"A", "C", "Off", "D"}));

        table.cell(0, Table::Name)->setText("A\"1");
        press(dialog, "计算参数");
        answers.choose(folder.path("fit.csv"));
        press(dialog, "导出结果…");
        for (const int column : {0, 1, 1})
            emit table.horizontalHeader()->sectionClicked(column);
        press(dialog, "添加点");
        table.currentItem()->setText(" E ");
        EXPECT_EQ(header(table, Table::SourceFirst), "源 X / 纬度");
    });
    const QByteArray csv = folder.read("fit.csv");
    EXPECT_TRUE(csv.startsWith("\xEF\xBB\xBF\"点号\",\"源 X (m)\",")) << csv.toStdString();
    EXPECT_TRUE(csv.contains("\"残差 H (m)\"\r\n\"A\"\"1\",\"3370000\","));
    EXPECT_TRUE(csv.endsWith("\"0.0000\",\"-0.0267\"\r\n"));
    const auto& rows = state.project().coordinateParameterRows;
    ASSERT_EQ(rows.size(), 5u);
    EXPECT_EQ(rows[2].Name(), "Off");
    EXPECT_TRUE(rows[2].fitsPlane && !rows[2].fitsHeight);
    EXPECT_EQ(rows[4], (Gnss::CommonPointRow{{"E"}, true, true}));
}

TEST_F(CoordinateSettings, CommonPointsAreTypedWithoutAMouse)
{
    open();
    commit([&](QDialog& dialog) {
        child<QTabWidget>(dialog, "coordinateSettingsTabs").setCurrentIndex(5);
        press(dialog, "添加点");
        auto& table = child<GnssDataTable>(dialog, "coordinatePairsTable");
        for (int point = 0; point < 2; ++point) {
            for (const char* text : {"GP10", "3400000", "500000", "20", "3400100", "500200", "6"}) {
                QKeyEvent first(QEvent::KeyPress, Qt::Key_unknown, {}, QString(text[0]));
                QApplication::sendEvent(&table, &first); // opens the cell
                auto* cell = table.findChild<QLineEdit*>();
                ASSERT_TRUE(cell) << text;
                type(*cell, text);
                pressEnter(*cell); // and on to the next
            }
        }
        EXPECT_EQ(table.rowCount(), 3);
        EXPECT_EQ(table.cellText(1, 3), "3400000");
        EXPECT_TRUE(dialog.isVisible());
    });
    EXPECT_EQ(state.project().coordinateParameterRows.size(), 2u); // the empty one is no point
}

TEST_F(CoordinateSettings, ControlPointsServeOnlyWithTheirGeodeticInput)
{
    auto network = controlledNetwork();
    open(network.project);
    edit([](QDialog& dialog) {
        press(dialog, "采用本项目控制点");
        EXPECT_THAT(error(dialog), HasSubstr("没有可采用的项目控制点："));
    });
    for (auto& control : network.project.controls) {
        control.hasGeodeticInput = true;
        control.geodeticInput = controller.ConvertGeodetic(control.coordinate, true);
    }
    open(network.project);
    edit([](QDialog& dialog) {
        press(dialog, "采用本项目控制点");
        press(dialog, "计算参数");
        EXPECT_EQ(header(points(dialog), Table::SourceHeight), "源大地高 h (m)");
        EXPECT_EQ(columnTexts(points(dialog), Table::PlaneResidual), QStringList(4, "0.0000"));
    });
}

TEST_F(CoordinateSettings, CommonPointsAreLostOnlyAfterAQuestion)
{
    open(networkWithKnownHeights().project);
    edit([](QDialog& dialog) { dialog.reject(); }); // nothing to ask about
    edit([&](QDialog& dialog) {
        press(dialog, "采用本项目控制点");
        answers.answer(QMessageBox::No).answer(QMessageBox::Yes);
        dialog.reject();
        EXPECT_TRUE(dialog.isVisible());
        dialog.reject();
        EXPECT_FALSE(dialog.isVisible());
    });
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("“参数计算”页的"));
    edit([&](QDialog& dialog) {
        fitControlPointsWithHeights(dialog);
        answers.answer(QMessageBox::Yes);
        dialog.reject();
    });
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                AllOf(HasSubstr("“参数计算”页的"), HasSubstr("已应用的转换参数")));

    commit([](QDialog& dialog) { press(dialog, "采用本项目控制点"); });
    edit([](QDialog& dialog) { dialog.reject(); });
}

TEST_F(CoordinateSettings, KnownHeightsGetIntoTheT47FileOrItSaysThatItHasNone)
{
    const auto network = networkWithKnownHeights();
    open(network.project);
    for (const auto answer : {QMessageBox::No, QMessageBox::Yes}) {
        edit([&](QDialog& dialog) {
            press(dialog, "采用本项目控制点");
            press(dialog, "计算参数");
            answers.answer(QMessageBox::Cancel).answer(answer);
            press(dialog, "应用参数");
            EXPECT_TRUE(fitStatus(dialog).startsWith("源坐标：")) << "not applied";
            press(dialog, "应用参数");
            EXPECT_EQ(answers.lastBox().text, "高程未参加拟合，是否一并拟合？");
            answers.choose(folder.path("site.t47"));
            press(dialog, "导出 T47…");
            EXPECT_EQ(showsText(dialog, "高程仍是大地高"), answer == QMessageBox::No);
        });
    }
    commit([&](QDialog& dialog) {
        answers.choose(folder.path("site.t47"));
        press(dialog, "加载 T47…");
    });
    const auto& [x, y, z] = network.project.controls[0].coordinate;
    EXPECT_NEAR(JqAlgorithm::TransformToTargetPlane({x, y, z}, system()).z,
                network.project.controls[0].target[2], 0.001);
}

TEST_F(CoordinateSettings, HeightsThatWereLeftOutBesideTwoOthersStayOut)
{
    auto network = networkWithKnownHeights();
    network.project.projection.forward.Type = HeightFittingType::Constant;
    network.project.controls[2].target[2] += 9.9;
    open(network.project);
    commit([&](QDialog& dialog) {
        press(dialog, "采用本项目控制点");
        auto& table = child<Table>(dialog, "coordinatePairsTable");
        table.cell(0, Table::InPlaneFit)->setCheckState(Qt::Unchecked);
        for (const int row : {0, 1})
            table.cell(row, Table::InHeightFit)->setCheckState(Qt::Checked);
        press(dialog, "计算参数");
        press(dialog, "应用参数");
    });
    EXPECT_NEAR(system().forward.a, 4.4, 0.001);
}

// Three heights of a list are just enough for a plane.
TEST_F(CoordinateSettings, AWrongXAndYDoesNotTakeTheHeightOfItsPointAlong)
{
    auto network = networkWithKnownHeights();
    network.project.controls.resize(3);
    auto& dropped = network.project.controls[1];
    dropped.targetHorizontal = false;
    for (const bool isLeftOut : {false, true}) {
        if (isLeftOut)
            dropped.use = JqDomain::Gnss::ControlPointUse::Excluded;
        open(network.project);
        edit([&](QDialog& dialog) {
            fitControlPointsWithHeights(dialog);
            EXPECT_TRUE(fitStatus(dialog).startsWith("有效参数已填入")) << "those of the plane";
            EXPECT_EQ(fitStatus(dialog).contains("高程残差最大"), !isLeftOut);
            EXPECT_EQ(error(dialog).starts_with("高程未能拟合："), isLeftOut) << error(dialog);
        });
    }
}

TEST_F(CoordinateSettings, AnExportSaysThatAControlWasCorrectedSinceTheFit)
{
    open(networkWithKnownHeights().project);
    const auto exportedError = [&](QDialog& dialog) {
        answers.choose(folder.path("site.t47"));
        press(dialog, "导出 T47…");
        return error(dialog);
    };
    commit([&](QDialog& dialog) {
        fitControlPointsWithHeights(dialog);
        EXPECT_EQ(exportedError(dialog), "");
    });
    auto corrected = state.project().controls[1];
    corrected.target[1] += 0.3;
    ASSERT_EQ(controller.SetControlPoint(1, corrected), "");
    edit([&](QDialog& dialog) {
        EXPECT_THAT(exportedError(dialog), HasSubstr(corrected.id + " 的坐标因此相差 0."));
        press(dialog, "计算参数"); // the table shows the control points as they are
        EXPECT_NEAR(columnTexts(points(dialog), Table::TargetEast)[1].toDouble(),
                    corrected.target[1], 0.001);
        press(dialog, "应用参数");
        EXPECT_EQ(exportedError(dialog), "");
    });
}

// Other programs get it before anything is adjusted again.
TEST_F(CoordinateSettings, AT47FileWithAPlaneOfAWrongHeightIsDoubted)
{
    auto network = networkWithKnownHeights();
    network.project.controls.resize(3);
    network.project.controls[2].target[2] += 9.9;
    open(network.project);
    run("gnssFreeAdjustment");
    edit([&](QDialog& dialog) {
        fitControlPointsWithHeights(dialog);
        answers.choose(folder.path("site.t47"));
        press(dialog, "导出 T47…");
        EXPECT_THAT(error(dialog), HasSubstr("的高程相差达 9."));
        EXPECT_TRUE(showsText(dialog, "的已知高程恰好够用"));
    });
}

TEST_F(CoordinateSettings, ATargetOnAnotherPlaneShowsInTheScale)
{
    auto network = networkWithKnownHeights();
    for (const bool isWrong : {false, true}) {
        network.project.controls[0].target[0] += isWrong ? 3e6 : 0;
        open(network.project);
        edit([&](QDialog& dialog) {
            press(dialog, "采用本项目控制点");
            press(dialog, "计算参数");
            EXPECT_EQ(error(dialog),
                      isWrong ? "尺度与 1 相差过大，请核对共同点的点名和目标坐标。" : "");
        });
    }
}

TEST_F(CoordinateSettings, AWrongKnownHeightShowsWhenTheQuestionTakesItIn)
{
    auto network = networkWithKnownHeights();
    network.project.controls[0].target[2] += 0.8;
    open(network.project);
    edit([&](QDialog& dialog) {
        fitControlPointsWithHeights(dialog);
        EXPECT_THAT(fitStatus(dialog).toStdString(), HasSubstr("高程残差最大 0.2"));
    });
}

TEST_F(CoordinateSettings, AConversionIsShownAndExportedOnlyWhileCurrent)
{
    const auto network = controlledNetwork();
    open(network.project);
    bool shown = false;
    inDialog("gnssParameterConversion", [&](QDialog& dialog) {
        shown = true;
        const auto& table = child<GnssDataTable>(dialog, "gnssConvertedPoints");
        EXPECT_NEAR(std::stod(cell(table, "P5", 1)), network.TruePlane("P5")[0], 0.01);
        EXPECT_NEAR(std::stod(cell(table, "P5", 2)), network.TruePlane("P5")[1], 0.01);
        EXPECT_EQ(cell(table, "P5", 3), "未转换");
        EXPECT_EQ(columnTexts(child<GnssDataTable>(dialog, "gnssConversionResiduals"), 3),
                  QStringList(4, ""));
        EXPECT_TRUE(showsText(dialog, "高程模型：未应用　系数 a～f：0，0，0，0，0，0"));

        answers.choose(folder.path("converted.csv"));
        press(dialog, "导出成果");
        EXPECT_TRUE(folder.read("converted.csv").contains("P5"));
        ASSERT_EQ(controller.SetBaselineUse("P1-P2", false), "");
        press(dialog, "导出成果");
        EXPECT_EQ(answers.lastBox().text, "参数转换成果已过期，请重新计算");
    });
    EXPECT_TRUE(shown);
}

} // namespace

#include "job/SurveyFixture.h"

#include <QComboBox>
#include <QLineEdit>

using namespace DuVazuVa;
using namespace JqTest;
using namespace testing;

namespace {

/// The client's list has only X, Y and H, as so often.
class KnownCoordinates : public SurveyFixture {
protected:
    void add(const QString& name, const std::array<const char*, 3>& known)
    {
        emit context.requests.addControlFromStation(name);
        show(GnssPageId::Controls);
        selection.selectItem(name, false);
        for (int i = 0; i < 3; ++i)
            type(find<QLineEdit>("targetCoordinate" + QString::number(i)), known[i]);
        press(window, "应用");
    }

    void fitParameters()
    {
        inDialog("gnssCoordinateSettings", [](QDialog& dialog) {
            dialog.findChild<QComboBox*>("coordinateHeightType")->setCurrentIndex(0);
            for (const char* button : {"采用本项目控制点", "计算参数", "应用参数", "确定"})
                press(dialog, button);
        });
    }

    /// X, Y and H of the new point, from the exported file.
    std::string newPoint()
    {
        answers.choose(folder.path("站点坐标.csv"));
        run("gnssExportStationCoordinates");
        for (const QByteArray& line : folder.read("站点坐标.csv").split('\n'))
            if (line.startsWith("GP05")) {
                const auto cells = line.split(',');
                std::string text;
                for (int i = 4; i < 7; ++i)
                    text += QString::number(cells[i].toDouble(), 'f', 2).toStdString() + ' ';
                return text;
            }
        return {};
    }

    void expectDoubt(const char* text)
    {
        answers.answer("取消");
        run("gnssExportStationCoordinates");
        EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr(text));
    }
};

// The receivers' own positions are 2 m off.
TEST_F(KnownCoordinates, GiveTheNewPointsWhereverTheNetworkLies)
{
    constexpr char truth[] = "3376583.30 530812.90 54.00 ";
    ASSERT_NO_FATAL_FAILURE(importAndSolve());
    run("gnssFreeAdjustment");
    add("GP01", {"3375580.000", "528799.743", "46.668"});
    add("GP02", {"3378464.741", "529655.846", "62.155"});
    add("GP03", {"3377919.860", "532920.652", "42.912"});
    run("gnssSpatialRigidAdjustment");
    expectDoubt("相差达 2.000 m");
    fitParameters();
    run("gnssSpatialRigidAdjustment");
    EXPECT_EQ(newPoint(), truth);

    answers.choose(folder.write("RTK.csv", "GP04,30.493000000,114.338000000,61.237\n"));
    run("gnssImportControlPoints");
    run("gnssSpatialRigidAdjustment");
    expectDoubt("重新计算并应用");
    fitParameters();
    run("gnssSpatialRigidAdjustment");
    EXPECT_EQ(newPoint(), truth);
    EXPECT_NEAR(controller.StationCoordinateRows().back().height.value_or(0), 39.750, 0.01);
}

} // namespace

#include "SettingsFixture.h"
#include "settings/GnssPlaneTable.h"
#include "settings/PlaneDelegate.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QHeaderView>

using namespace DuVazuVa;
using namespace JqTest;
using Planes = GnssPlaneTable;
using Points = GnssPlanePointTable;
using testing::ElementsAre;

namespace {

/// Twelve points on two planes, which meet at P6. The second plane lies 900 m too high.
class PlanePage : public SettingsFixture {
protected:
    PlanePage()
    {
        SimulatedNetwork network({.rows = 4});
        network.project.projectionPlanes.planes = {{"P1", "P6", "P1", "P2", 114.3, 80, 0},
                                                   {"P6", "P12", "P6", "P4", 114.3, 980, 1}};
        open(network.project);
        show(GnssPageId::Planes);
        EXPECT_EQ(summary(), "请先计算有效三维成果");
        EXPECT_FALSE(button(page, "生成投影面")->isEnabled());
        adjust(AdjustmentMode::Free);
    }

    void click(const QString& text)
    {
        press(page, text);
        waitForJob();
    }

    void typeInto(int row, int column, const QString& text)
    {
        planes.setCurrentCell(row, column);
        planes.editItem(planes.cell(row, column));
        auto* field = static_cast<QLineEdit*>(planes.indexWidget(planes.currentIndex()));
        ASSERT_TRUE(field);
        type(*field, text);
        pressEnter(*field);
    }

    QString summary() { return find<QLabel>("gnssPlaneSummary").text(); }
    const JqDomain::Gnss::ProjectionPlaneSettings& settings()
    {
        return state.project().projectionPlanes;
    }

    QWidget& page = find<QWidget>("gnssProjectionPlanePage");
    GnssDataTable& planes = find("gnssPlaneTable");
    GnssDataTable& points = find("gnssPlanePoints");
};

TEST_F(PlanePage, ShowsEachPointOnceWithItsRoleOnTheChosenPlane)
{
    EXPECT_EQ(summary(), "参数已修改，请更新");
    EXPECT_THAT(columnTexts(planes, Planes::PointCount), ElementsAre("6", "6"));
    EXPECT_EQ(points.rowCount(), 12);
    EXPECT_EQ(cell(points, "1", Points::Role), "本段点") << "the first plane has no base";
    EXPECT_EQ(cell(points, "6", Points::Plane), "1");

    planes.setCurrentCell(1, 0);
    click("只看当前段");
    EXPECT_EQ(columnTexts(points, Points::Name).join(' '), "P4 P6 P7 P8 P9 P10 P11 P12");
    EXPECT_EQ(columnTexts(points, Points::Role).first(3).join(' '), "定向参考点 衔接起算点 本段点");
    EXPECT_EQ(points.cellText(0, Points::Position), "4");
    EXPECT_TRUE(points.horizontalHeader()->isSortIndicatorShown());
}

TEST_F(PlanePage, DeformationAndCoordinatesComeWithTheirCalculations)
{
    EXPECT_EQ(points.cellText(0, Points::TotalDeformation), "—");
    click("更新");
    EXPECT_EQ(summary(), "2 段 · 12 点");
    EXPECT_TRUE(points.isColumnHidden(Points::North));
    EXPECT_FALSE(button(page, "导出成果")->isEnabled());
    const auto isAlert = [&](int row, int column) {
        return points.cell(row, column)->data(PlaneDelegate::AlertRole).toBool();
    };
    EXPECT_NEAR(points.cellText(11, Points::TotalDeformation).toDouble(), 900 / 6371.0 * 100, 0.6);
    EXPECT_TRUE(isAlert(11, Points::TotalDeformation));
    EXPECT_FALSE(isAlert(11, Points::HeightDeformation));
    EXPECT_FALSE(isAlert(5, Points::TotalDeformation));
    planes.setCurrentCell(1, 0);
    EXPECT_TRUE(isAlert(5, Points::TotalDeformation))
        << "the shared point, now on the second plane";

    click("一点一方向计算");
    EXPECT_EQ(summary(), "2 段 · 12 点 · 已计算");
    EXPECT_EQ(planes.currentRow(), 1);
    EXPECT_FALSE(points.isColumnHidden(Points::North));
    EXPECT_NEAR(points.cellText(0, Points::East).toDouble(), 500000, 400);
    answers.cancelChooser();
    click("导出成果");
}

TEST_F(PlanePage, CellsAreCheckedAndNeighboursShareTheirPoint)
{
    typeInto(1, Planes::FirstPoint, " P7 ");
    EXPECT_EQ(std::tie(settings().planes[0].lastPoint, settings().planes[1].basePoint),
              std::tuple("P7", "P7"));
    typeInto(0, Planes::LastPoint, "P5");
    EXPECT_THAT(columnTexts(planes, Planes::PointCount), ElementsAre("5", "7"));
    typeInto(0, Planes::Meridian, "75°30′W");
    EXPECT_EQ(settings().planes[0].centralMeridian, -75.5);
    typeInto(1, Planes::Height, "12.5");
    EXPECT_EQ(settings().planes[1].projectionHeight, 12.5);

    const auto revision = controller.Revision();
    typeInto(0, Planes::Meridian, "200");
    EXPECT_EQ(answers.lastBox().text, "请输入有效的中央子午线角度（-180～180 度）");
    for (const char* text : {"150000", "abc", "nan"})
        typeInto(0, Planes::Height, text);
    EXPECT_EQ(answers.boxes().size(), 4);
    EXPECT_EQ(controller.Revision(), revision);

    const auto isEditable = [&](int row, int column) {
        return planes.cell(row, column)->flags().testFlag(Qt::ItemIsEditable);
    };
    EXPECT_FALSE(isEditable(0, Planes::FirstPoint) || isEditable(1, Planes::LastPoint) ||
                 isEditable(0, Planes::BasePoint));
    click("有外部起算点");
    QApplication::processEvents();
    EXPECT_EQ(planes.cellText(0, Planes::Reference), "外部已知");
    typeInto(0, Planes::BasePoint, "P3");
    EXPECT_EQ(settings().planes[0].basePoint, "P3");
}

TEST_F(PlanePage, ACellThatWasOnlyOpenedChangesNothing)
{
    auto finer = settings();
    finer.planes[0].centralMeridian += 1e-8; // which the table doesn't show
    ASSERT_TRUE(state.finishEdit(controller.UpdatePlaneSettings(finer)));
    typeInto(0, Planes::Meridian, planes.cellText(0, Planes::Meridian));
    EXPECT_EQ(settings(), finer);
}

TEST_F(PlanePage, ATypedHeightDifferenceIsStoredWhole)
{
    auto& box = find<QDoubleSpinBox>("gnssPlaneHeightDifference");
    type(box, "12.5");
    pressEnter(box);
    EXPECT_EQ(settings().heightDifference, 12.5);
    box.setValue(15);
    trigger(window, "gnssSaveProject"); // before the event loop runs
    EXPECT_EQ(settings().heightDifference, 15);
    EXPECT_FALSE(state.isModified());
}

TEST_F(PlanePage, WhatStandsInAnOpenFieldIsSavedToo)
{
    auto& box = find<QDoubleSpinBox>("gnssPlaneHeightDifference");
    box.setFocus();
    type(box, "17.5");
    trigger(window, "gnssSaveProject");
    EXPECT_EQ(settings().heightDifference, 17.5);
    EXPECT_TRUE(box.hasFocus());

    planes.setCurrentCell(1, Planes::Height);
    planes.editItem(planes.cell(1, Planes::Height));
    type(*static_cast<QLineEdit*>(planes.indexWidget(planes.currentIndex())), "33");
    trigger(window, "gnssSaveProject");
    EXPECT_EQ(settings().planes[1].projectionHeight, 33);
    EXPECT_FALSE(state.isModified());
}

TEST_F(PlanePage, OnlyASinglePlaneDiscardsThePlanes)
{
    selectEntry(page, "投影面个数", "3");
    QApplication::processEvents();
    EXPECT_EQ(std::tuple(settings().requestedPlanes, settings().planes.size()), std::tuple(3u, 2u));
    selectEntry(page, "投影面个数", "1");
    click("生成投影面"); // before the event loop has sent the choice
    EXPECT_EQ(summary(), "1 段 · 12 点");
    EXPECT_FALSE(settings().multiple);
    EXPECT_FALSE(find<QWidget>("gnssPlaneHeightDifference").isEnabled());

    ASSERT_TRUE(state.finishEdit(
        controller.UpdatePlaneSettings({.requestedPlanes = 12, .planes = {}, .pointOrder = {}})));
    EXPECT_EQ(find<QComboBox>("gnssPlaneCount").currentText(), "12");
}

TEST_F(PlanePage, SortingAndMovingSetTheOrderAndDiscardThePlanes)
{
    const auto clickHeader = [&](int column) {
        emit points.horizontalHeader()->sectionClicked(column);
    };
    clickHeader(Points::Role);
    points.setCurrentCell(0, 0);
    click("上移");
    EXPECT_EQ(settings().planes.size(), 2u);

    clickHeader(Points::Latitude);
    clickHeader(Points::Latitude);
    const QStringList latitudes = columnTexts(points, Points::Latitude);
    EXPECT_TRUE(std::ranges::is_sorted(latitudes, std::greater()));
    EXPECT_EQ(summary(), "请生成投影面（按当前点序）");

    clickHeader(Points::Name);
    points.setCurrentCell(8, 0);
    click("下移");
    click("下移");
    EXPECT_THAT(settings().pointOrder, ElementsAre("P1", "P2", "P3", "P4", "P5", "P6", "P7", "P8",
                                                   "P10", "P11", "P9", "P12"));
    EXPECT_FALSE(points.horizontalHeader()->isSortIndicatorShown());
}

} // namespace

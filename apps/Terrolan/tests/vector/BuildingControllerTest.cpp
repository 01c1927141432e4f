#include "VectorTest.h"

#include <QDoubleSpinBox>

using namespace Terrolan;
using namespace JqTest;
using namespace testing;

namespace {

class Buildings : public VectorTest {
protected:
    BuildingController& buildings() const { return window->controllers().buildings; }
    bool isEnabled(Command command) const { return context().commands.action(command).isEnabled(); }
    QString resultName() const { return layerItem(BuildingExtractionLayerId).text(0); }
    void finish() const
    {
        ASSERT_TRUE(waitUntil([&] { return !buildings().isRunning(); }));
    }
    void extractAll() const
    {
        run(Command::BuildingExtract);
        finish();
    }
};

TEST_F(Buildings, TheVillageIsExtractedShownAndExported)
{
    EXPECT_FALSE(isEnabled(Command::BuildingExportDxf));
    extractAll();
    EXPECT_THAT(status().toStdString(), StartsWith("请先加载 DSM"));
    loadDsm(Command::PlanarDsm);
    extractAll();
    EXPECT_EQ(status(), "提取完成，已显示 3 栋建筑物、2 段围墙");
    const QColor outline(0, 242, 255);
    EXPECT_TRUE(shows(20, 10.125, outline));

    ModalAnswers answers;
    answers.choose(home.path("village"));
    run(Command::BuildingExportDxf);
    EXPECT_THAT(status().toStdString(), EndsWith("village.dxf"));
    std::vector<double> areas;
    for (const auto& line : ReadLines(home.path("village.dxf")))
        areas.push_back(JqAlgorithm::PolygonArea(line));
    EXPECT_THAT(areas, UnorderedElementsAre(DoubleNear(192.56, 0.1), DoubleNear(291.3, 0.1),
                                            DoubleNear(199, 0.1), 0, 0));
    EXPECT_THAT(ReadLines(home.path("village.dxf")),
                Contains(Contains(JqDomain::CoordinatePoint{500010.125, 4399989.875, 6})));
    {
        const FullDisk full(100);
        answers.choose(home.path("village.dxf"));
        run(Command::BuildingExportDxf);
    }
    EXPECT_THAT(status().toStdString(), StartsWith("建筑物与围墙 DXF 导出失败"));

    context().layers.setLayerVisible(BuildingExtractionLayerId, false);
    EXPECT_FALSE(shows(20, 10.125, outline));
    context().commands.buildingBoxes().minimumArea->setValue(250);
    extractAll();
    EXPECT_THAT(resultName().toStdString(), StartsWith("建筑物提取结果（1 栋"));
    EXPECT_TRUE(context().layers.zoomToLayer(BuildingExtractionLayerId, "结果"));
    EXPECT_TRUE(context().layers.removeLayerById(BuildingExtractionLayerId));
    EXPECT_FALSE(isEnabled(Command::BuildingExportDxf));
}

TEST_F(Buildings, ADrawingFromAMapInUtmSaysSo)
{
    TestRaster dsm = VillageDsm();
    dsm.epsg = 32650;
    loadDsm(Command::PlanarDsm, dsm);
    extractAll();
    ModalAnswers answers;
    answers.choose(home.path("village.dxf"));
    run(Command::BuildingExportDxf);
    EXPECT_THAT(status().toStdString(), EndsWith("；坐标在 UTM 50 带，不是高斯平面坐标"));
}

TEST_F(Buildings, APolygonLimitsTheRun)
{
    loadDsm(Command::PlanarDsm);
    context().views.enterProfileMode(ViewKind::Projected);
    run(Command::BuildingSelect); // nobody would see where to click
    EXPECT_FALSE(isEnabled(Command::BuildingCancel));
    context().views.leaveProfileMode();
    trace(Command::BuildingSelect, {{3, 3}, {3.4, 3}});
    EXPECT_EQ(status(), "闭合提取多边形至少需要 3 个点");
    clickAt(3, 40);
    clickAt(0, 0, Qt::RightButton);
    EXPECT_EQ(status(), "多边形范围过小，请至少覆盖 2×2 个 DSM 像元");
    EXPECT_FALSE(isEnabled(Command::BuildingExtract));
    run(Command::BuildingCancel);
    EXPECT_EQ(status(), "已取消建筑物框选");
    run(Command::BuildingSelect);
    trace(Command::DrawLine, {{3, 3}, {40, 3}});
    EXPECT_EQ(window->controllers().drawing.lines().size(), 1);
    run(Command::DrawLine);
    clickAt(3, 5);
    clickAt(40, 5);
    run(Command::BuildingSelect);
    EXPECT_EQ(window->controllers().drawing.lines().size(), 2);
    run(Command::BuildingCancel);

    trace(Command::BuildingSelect, {{3, 3}, {40, 3}, {40, 28}, {3, 28}});
    finish();
    EXPECT_EQ(resultName(), "建筑物提取结果（1 栋，0 段围墙）");
    trace(Command::BuildingSelect, {{80, 50}, {98, 50}, {98, 78}});
    finish();
    EXPECT_EQ(status(), "提取完成，当前范围未检测到建筑物或围墙");
    EXPECT_THAT(layerIds(ViewKind::Planar), Not(Contains("planar_vector:building_extraction")));
}

TEST_F(Buildings, ACancelledOrFailedRunKeepsTheEarlierResult)
{
    loadDsm(Command::PlanarDsm);
    extractAll();
    context().commands.buildingBoxes().minimumArea->setValue(250);
    run(Command::BuildingExtract);
    run(Command::BuildingCancel);
    EXPECT_FALSE(isEnabled(Command::BuildingCancel));
    finish();
    EXPECT_EQ(status(), "建筑物提取已取消");

    TestRaster degrees = VillageDsm();
    degrees.epsg = 4326;
    degrees.geoTransform = {117, 1e-5, 0, 39, 0, -1e-5};
    loadDsm(Command::PlanarDsm, VillageDsm(), "degrees.tif");
    degrees.Write(home.utf8Path("degrees.tif")); // the view would refuse it
    context()
        .layers.tree(ViewKind::Planar)
        .setCurrentLayer({ViewKind::Planar, LayerKind::Dsm, home.path("degrees.tif")});
    extractAll();
    EXPECT_EQ(status(), "建筑物提取失败：DSM 必须具有有效的投影坐标");
    EXPECT_EQ(buildings().result().buildings.size(), 3);
    EXPECT_TRUE(isEnabled(Command::BuildingExportDxf));
}

} // namespace

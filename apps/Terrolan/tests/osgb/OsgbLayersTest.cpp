#include "ModalAnswers.h"
#include "ViewAtRest.h"
#include "WorkbenchTest.h"
#include "coordinates/ParameterFileController.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "globe/osgQOpenGLWidget.h"
#include "osgb/DomDsmExportService.h"
#include "osgb/MadeUpModel.h"
#include "osgb/OsgbDataset.h"
#include "planar/PlanarPictures.h"
#include "projected/Projected3DWidget.h"
#include "raster/TestRaster.h"

#include <sys/stat.h>

using namespace JqTest;
using namespace Terrolan;
using namespace testing;

namespace {

// With the zone number in front, where floats have steps of 4 m.
constexpr double East = 39500001.5, North = 4400000.25;

/// Around the northern halves of the blocks, and around the southern ones.
std::array<QRectF, 2> groundIn(const QImage& image)
{
    return {AreaOf(image,
                   [](QColor c) {
                       return Resembles(c, {200, 40, 20});
                   }),
            AreaOf(image, [](QColor c) {
                return Resembles(c, {20, 40, 200});
            })};
}

void expectSameGround(const std::array<QRectF, 2>& seen, const std::array<QRectF, 2>& expected,
                      double pixels)
{
    for (int i = 0; i < 2; ++i) {
        EXPECT_GT(seen[i].width(), 100);
        EXPECT_NEAR(seen[i].left(), expected[i].left(), pixels);
        EXPECT_NEAR(seen[i].right(), expected[i].right(), pixels);
        EXPECT_NEAR(seen[i].top(), expected[i].top(), pixels);
        EXPECT_NEAR(seen[i].bottom(), expected[i].bottom(), pixels);
    }
}

struct FineTileCounter : osg::NodeVisitor {
    FineTileCounter() : NodeVisitor(TRAVERSE_ALL_CHILDREN) {}
    void apply(osg::PagedLOD& tile) override { count += tile.getNumChildren() - 1; }
    unsigned count = 0;
};

class OsgbLayers : public WorkbenchTest {
protected:
    /// Gives the path of its index.
    QString write(const QString& name)
    {
        model.WriteTo(home.utf8Path(name));
        return home.path(name + '/' + name + ".json");
    }

    void exportProducts(const QString& name)
    {
        ASSERT_TRUE(DeVozService::DomDsmExportService::Export(
                        {.dataset = DeVozIO::ScanOsgbDataset(home.path(name)),
                         .outputDirectory = home.utf8Path("products"),
                         .outputKind = JqDomain::OutputKind::DomDsm,
                         .resolution = 0.05},
                        {}, {})
                        .success);
    }

    void load(Command command, const QString& name)
    {
        answers.choose(home.path(name));
        run(command);
        ASSERT_TRUE(waitForLoads());
    }

    void applyProjection()
    {
        auto set = JqDomain::MakeCgcs2000Set();
        set.centralMeridianText = "117:00:00.00000E";
        QDir().mkpath(JqShared::SystemDirectoryPath());
        ASSERT_TRUE(JqWorkflow::T47ParameterWorkflow::SaveParameterFile(
                        {RoVuzizUi::DefaultT47ParameterFilePath().toStdString(), set})
                        .success);
    }

    bool comesToRest(ViewKind view) const { return ComesToRest(*context().views.window(view)); }
    bool showsGround(ViewKind view) const { return !groundIn(capture(view))[0].isEmpty(); }
    OsgPlanarWidget& planar() const { return context().views.view<OsgPlanarWidget>(); }
    osgQOpenGLWidget& globe() const { return context().views.view<osgQOpenGLWidget>(); }

    MadeUpModel model{.origin = {East, North, 30}, .mixedWinding = false};
    ModalAnswers answers;
};

TEST_F(OsgbLayers, AModelLiesOnItsOwnOrthophotoInThePlanarView)
{
    const LayerId id{ViewKind::Planar, LayerKind::Osgb, write("村庄")};
    exportProducts("村庄");
    load(Command::PlanarDom, "products/dom.tif");
    const MapExtent around{East - 5, East + 45, North - 5, North + 45};
    planar().zoomToExtent(around);
    ASSERT_TRUE(waitUntil([&] { return showsGround(ViewKind::Planar); }));
    planar().refreshImageLayers();
    ASSERT_TRUE(waitUntil([&] {
        return !planar().scene().anyLayerReadPending() &&
               !planar().scene().anyLayerWantsFollowUpRead();
    }));
    const auto photo = groundIn(capture(ViewKind::Planar));
    context().layers.removeLayerById(LayerId::fromText(layerIds(ViewKind::Planar).first()));

    for (int time = 0; time < 2; ++time)
        load(Command::PlanarOsgb, "村庄");
    EXPECT_THAT(log(), HasSubstr("东=39500001.50 北=4400000.25 高=30.00"));
    planar().zoomToExtent(around);
    ASSERT_TRUE(comesToRest(ViewKind::Planar));
    const auto seen = groundIn(capture(ViewKind::Planar));
    FineTileCounter fineTiles;
    planar().scene().rootGroup()->accept(fineTiles);
    EXPECT_EQ(fineTiles.count, 4u);
    expectSameGround(seen, photo, 1);
    EXPECT_NEAR(seen[0].left(), PixelOf(planar(), East, North).x(), 1);
    EXPECT_NEAR(seen[1].bottom(), PixelOf(planar(), East, North).y(), 1);

    planar().zoomToExtent({0, 100, 0, 100});
    chooseInMenus(layerItem(id), {"缩放至图层位置"});
    EXPECT_GT(groundIn(capture(ViewKind::Planar))[0].width(), 100);

    context().layers.setLayerVisible(id, false);
    EXPECT_FALSE(showsGround(ViewKind::Planar));
    context().layers.setLayerVisible(id, true);
    EXPECT_TRUE(showsGround(ViewKind::Planar));
    chooseInMenus(layerItem(id), {"删除"});
    EXPECT_FALSE(showsGround(ViewKind::Planar));
}

TEST_F(OsgbLayers, AModelLiesOnItsOwnSurfaceInTheProjectedView)
{
    // Only the fine tiles have this hill.
    model.height = [](double x, double y) { return std::hypot(x - 10, y - 10) < 3 ? 5 : 0; };
    const LayerId id{ViewKind::Projected, LayerKind::Osgb, write("村庄")};
    exportProducts("村庄");
    auto& view = context().views.view<Projected3DWidget>();
    load(Command::ProjectedDsm, "products/dsm.tif");
    load(Command::ProjectedDom, "products/dom.tif");
    const osg::BoundingBoxd around(East - 5, North - 5, 30, East + 45, North + 45, 30);
    view.zoomToBounds(around, 400);
    ASSERT_TRUE(waitUntil([&] { return !view.requestSurfaceRefinement(); }));
    const auto draped = groundIn(capture(ViewKind::Projected));
    for (const QString& raster : layerIds(ViewKind::Projected))
        context().layers.removeLayerById(LayerId::fromText(raster));

    load(Command::ProjectedOsgb, "村庄");
    EXPECT_TRUE(showsGround(ViewKind::Projected));
    view.zoomToBounds(around, 400);
    ASSERT_TRUE(comesToRest(ViewKind::Projected));
    // A texel of the draped picture covers two pixels.
    expectSameGround(groundIn(capture(ViewKind::Projected)), draped, 3);
    EXPECT_NEAR(view.groundHeight(East + 10.3, North + 10.1).value_or(0), 35, 0.01);

    context().layers.removeLayerById(id);
    EXPECT_FALSE(showsGround(ViewKind::Projected));
}

TEST_F(OsgbLayers, AModelOnAnotherPlaneThanTheRasterBeneathIsShownWithAWarning)
{
    TestRaster{.bands = 1, .type = GDT_Float32}.Write(home.utf8Path("dsm.tif"));
    write("同一平面");
    model.epsg = 4547;
    write("邻带");
    write("局部");
    home.write("局部/metadata.xml", "<ModelMetadata><SRS>ENU:30.7,117.05</SRS>"
                                    "<SRSOrigin>0,0,0</SRSOrigin></ModelMetadata>");
    const auto warningFor = [&](Command command, const QString& name) {
        const auto before = answers.boxes().size();
        load(command, name);
        return answers.boxes().size() > before ? answers.lastBox().text.toStdString() : "";
    };
    EXPECT_EQ(warningFor(Command::ProjectedDsm, "dsm.tif"), "");
    EXPECT_EQ(warningFor(Command::ProjectedOsgb, "同一平面"), "");
    EXPECT_THAT(warningFor(Command::ProjectedOsgb, "邻带"),
                AllOf(StartsWith("邻带 的坐标系是 CGCS2000 / 3-degree Gauss-Kruger CM 114E，"),
                      HasSubstr(" 的是 CGCS2000 / 3-degree Gauss-Kruger CM 117E。")));
    EXPECT_EQ(warningFor(Command::PlanarOsgb, "邻带"), "");
    EXPECT_EQ(warningFor(Command::PlanarDsm, "dsm.tif"), "") << "he has read that";
    EXPECT_THAT(warningFor(Command::PlanarOsgb, "局部"),
                StartsWith("局部 的坐标系是 ENU:30.7,117.05，"));
}

TEST_F(OsgbLayers, TheModelHigherInThePlanarTreeCoversTheOther)
{
    const LayerId low{ViewKind::Planar, LayerKind::Osgb, write("low")};
    model.origin.y() += 10;
    model.height = [](double, double) { return 50; };
    const LayerId high{ViewKind::Planar, LayerKind::Osgb, write("high")};
    load(Command::PlanarOsgb, "low");
    load(Command::PlanarOsgb, "high");
    for (const LayerId& top : {low, high, low}) {
        context().layers.tree(ViewKind::Planar).moveLayerToTop(top);
        EXPECT_TRUE(Shows(planar(), East + 5, North + 15,
                          top == low ? QColor(200, 40, 20) : QColor(20, 40, 200)));
    }
}

TEST_F(OsgbLayers, DamagedTilesAreNamedAndLeftOut)
{
    model.origin = {520000, 3450000, 30};
    write("site");
    home.write("site/Data/Tile_0_1/Tile_0_1.osgb", "damaged");
    load(Command::ProjectedOsgb, "site");
    EXPECT_THAT(log(), ContainsRegex("OSGB 文件加载失败：[^ ]*Tile_0_1.osgb"));
    EXPECT_THAT(log(), HasSubstr("site，3 个根节点。"));
    const QString note = "；有 1 个根节点无法读取，模型不完整";
    EXPECT_EQ(status(), "已投影三维加载 OSGB：site" + note);
    load(Command::GlobeOsgbFolder, "site");
    EXPECT_EQ(status(), "已完成倾斜摄影目录加载" + note);

    home.write("bad/a.osgb", "damaged");
    load(Command::PlanarOsgb, "bad");
    EXPECT_THAT(
        answers.lastBox().text.toStdString(),
        AllOf(StartsWith("平面 OSGB 加载失败：全部 1 个根节点均无法读取。"), EndsWith("a.osgb")));
    EXPECT_THAT(layerIds(ViewKind::Planar), IsEmpty());
}

TEST_F(OsgbLayers, TheGlobeShowsTheModelInItsPlace)
{
    model.origin = {520000, 3450000, 30};
    model.southWest = {-20, -20};
    const LayerId id{ViewKind::Globe, LayerKind::Osgb, write("site")};
    const QByteArray metadata = home.read("site/metadata.xml");
    home.write("site/metadata.xml", QByteArray(metadata).replace("EPSG:4548", ""));
    load(Command::GlobeOsgbFolder, "site");
    EXPECT_THAT(answers.lastBox().text.toStdString(), StartsWith("无法根据索引中的经纬高插入点"));
    EXPECT_THAT(layerIds(ViewKind::Globe), Not(Contains(id.toText())));

    applyProjection();
    home.write("site/metadata.xml", metadata);
    load(Command::GlobeOsgbFolder, "site");
    load(Command::GlobeOsgbMetadata, "site/metadata.xml");
    load(Command::GlobeOsgbIndex, "site/site.json");
    EXPECT_EQ(status(), "已完成倾斜摄影索引加载");
    EXPECT_EQ(globe().modelRoot().getNumChildren(), 1u);
    ASSERT_TRUE(waitUntil([&] { return !globe().manipulator()->isFlying(); }));
    const auto [northern, southern] = groundIn(capture(ViewKind::Globe));
    EXPECT_LT(northern.top(), southern.top());
    const auto middle = globe().pickGeoPoint({globe().width() / 2.0, globe().height() / 2.0});
    ASSERT_TRUE(middle);
    // From PROJ; the bound that the camera aims at is good to a metre.
    EXPECT_NEAR(middle->longitude, 117.209790759915, 2e-5);
    EXPECT_NEAR(middle->latitude, 31.1714310761865, 2e-5);
    EXPECT_NEAR(middle->height, 30, 0.5);

    chooseInMenus(layerItem(id), {"删除"});
    EXPECT_EQ(globe().modelRoot().getNumChildren(), 0u);
}

TEST_F(OsgbLayers, ASetForAnotherSiteLeadsToAQuestionWhoseAnswerLasts)
{
    model.origin = {520000, 3450000, 30};
    model.epsg = 4547;
    const QString path = write("site");
    const LayerId id{ViewKind::Globe, LayerKind::Osgb, path};
    applyProjection();
    const auto longitude = [&] {
        return Globe::ToGeographic(globe().modelRoot().getBound().center()).value().longitude;
    };
    answers.answer(QMessageBox::Cancel);
    load(Command::GlobeOsgbFolder, "site");
    EXPECT_THAT(layerIds(ViewKind::Globe), Not(Contains(id.toText())));

    answers.answer("按 T47 参数");
    load(Command::GlobeOsgbFolder, "site");
    EXPECT_NEAR(longitude(), 117.2098, 1e-3);
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                AllOf(HasSubstr("EPSG:4547：经度 114.2098°"), HasSubstr("117.2098°")));
    answers.answer("按 metadata.xml");
    load(Command::GlobeOsgbIndex, "site/site.json");
    EXPECT_NEAR(longitude(), 114.2098, 1e-3);

    restart();
    context().views.setCurrentView(ViewKind::Globe);
    ASSERT_TRUE(waitUntil([&] { return globe().modelRoot().getNumChildren() > 0; }));
    EXPECT_NEAR(longitude(), 114.2098, 1e-3);
}

TEST_F(OsgbLayers, AModelThatOnlyAnotherJobsSetPlacesSaysSo)
{
    model.origin = {520000, 3450000, 30}; // 117.21° east, 31.171° north
    write("site");
    const QByteArray metadata = home.read("site/metadata.xml");
    applyProjection();
    for (const bool isDeclared : {true, false}) {
        home.write("site/metadata.xml",
                   QByteArray(metadata).replace("EPSG:4548", isDeclared ? "EPSG:4548" : ""));
        for (const double latitude : {31.171, 31.5}) {
            noteJobOfProjectsSet(117.21, latitude);
            load(Command::GlobeOsgbFolder, "site");
            const QString set = "转换参数 system/ConversionParameter.T47";
            EXPECT_EQ(status(), isDeclared ? "已完成倾斜摄影目录加载"
                                : latitude > 31.2
                                    ? "沿用上次的" + set + "（控制点.csv），不适用请更正"
                                    : "已完成倾斜摄影目录加载（" + set + "）");
        }
    }
}

TEST_F(OsgbLayers, GlobeModelsComeBackAsTheyWereAfterLoadsIntoOtherViews)
{
    model.origin = {520000, 3450000, 30};
    applyProjection();
    const LayerId id{ViewKind::Globe, LayerKind::Osgb, write("site")};
    const QString lostIndex = write("lost");
    load(Command::GlobeOsgbFolder, "site");
    load(Command::GlobeOsgbFolder, "lost");
    context().layers.setLayerVisible(id, false);
    load(Command::PlanarOsgb, "site");
    load(Command::ProjectedOsgb, "site");
    ASSERT_TRUE(QFile::rename(lostIndex, lostIndex + ".away"));

    restart();
    context().views.setCurrentView(ViewKind::Globe);
    ASSERT_TRUE(waitUntil([&] { return globe().modelRoot().getNumChildren() > 0; }));
    EXPECT_THAT(log(), HasSubstr("OSGB 索引不存在，已跳过恢复"));
    EXPECT_EQ(layerItem(id).checkState(0), Qt::Unchecked);
    EXPECT_EQ(globe().modelRoot().getChild(0)->getNodeMask(), 0u);

    // Its disk comes back while the program runs.
    QTreeWidgetItem& lost = layerItem({ViewKind::Globe, LayerKind::Osgb, lostIndex});
    EXPECT_EQ(lost.checkState(0), Qt::Checked);
    lost.setCheckState(0, Qt::Unchecked);
    lost.setCheckState(0, Qt::Checked);
    EXPECT_EQ(lost.checkState(0), Qt::Unchecked);
    ASSERT_TRUE(QFile::rename(lostIndex + ".away", lostIndex));
    lost.setCheckState(0, Qt::Checked);
    EXPECT_EQ(lost.checkState(0), Qt::Checked);
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(globe().modelRoot().getNumChildren(), 2u);

    // Only the model's own disk is absent.
    const QString local = home.write("lost.json", ReadBytes(lostIndex));
    context().layers.removeLayerById({ViewKind::Globe, LayerKind::Osgb, lostIndex});
    load(Command::GlobeOsgbIndex, "lost.json");
    ASSERT_TRUE(QFile::rename(home.path("lost"), home.path("away")));
    restart();
    context().views.setCurrentView(ViewKind::Globe);
    ASSERT_TRUE(waitUntil([&] { return globe().modelRoot().getNumChildren() > 0; }));
    EXPECT_EQ(status(), "OSGB 数据目录不存在，已跳过恢复：" + home.path("lost"));
    EXPECT_THAT(layerIds(ViewKind::Globe), Contains("osgb:" + local));
}

TEST_F(OsgbLayers, AModelWhoseReturnWasCancelledComesBackWhenItsBoxIsChecked)
{
    model.origin = {520000, 3450000, 30};
    const LayerId id{ViewKind::Globe, LayerKind::Osgb, write("site")};
    load(Command::GlobeOsgbFolder, "site");

    // A read of this tile takes until there is something in the pipe.
    const QString tile = home.path("site/Data/Tile_0_0/Tile_0_0.osgb");
    ASSERT_TRUE(QFile::rename(tile, tile + ".away"));
    ASSERT_EQ(mkfifo(tile.toUtf8(), 0600), 0);
    restart();
    context().views.setCurrentView(ViewKind::Globe);
    ASSERT_TRUE(waitUntil([&] { return window->findChild<QProgressDialog*>(); }));
    press(*window->findChild<QProgressDialog*>(), "取消");
    QFile pipe(tile);
    ASSERT_TRUE(pipe.open(QFile::ReadWrite | QFile::Unbuffered));
    pipe.write(QByteArray(60'000, 'x'));
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(status(), "倾斜模型加载已取消。");
    EXPECT_EQ(globe().modelRoot().getNumChildren(), 0u);
    EXPECT_EQ(layerItem(id).checkState(0), Qt::Unchecked);

    ASSERT_TRUE(QFile::remove(tile) && QFile::rename(tile + ".away", tile));
    layerItem(id).setCheckState(0, Qt::Checked);
    ASSERT_TRUE(waitForLoads());
    ASSERT_EQ(globe().modelRoot().getNumChildren(), 1u);
    EXPECT_NE(globe().modelRoot().getChild(0)->getNodeMask(), 0u);
}

} // namespace

#include "VectorTest.h"
#include "ViewAtRest.h"
#include "forms/PathField.h"
#include "osgb/MadeUpModel.h"
#include "projected/ProjectedConstraintLines.h"
#include "raster/RasterPackageWorkflow.h"
#include "vector/KmlTargetDialog.h"

#include <QLineEdit>

using namespace Terrolan;
using namespace JqTest;
using namespace testing;
using JqDomain::KmlGeometryKind;

namespace {

// 116.4° east, 39.9° north in EPSG:4548, by cs2cs.
constexpr double MarkEast = 448688.85573, MarkNorth = 4418598.00126;

const QByteArray Marks = R"(<kml xmlns="http://www.opengis.net/kml/2.2"><Document>
<Placemark><name>界桩</name><Point><coordinates>116.4,39.9</coordinates></Point></Placemark>
<Placemark><Point><coordinates>116.403,39.901</coordinates></Point></Placemark>
</Document></kml>)";

class KmlLayers : public VectorTest {
protected:
    void load(Command command)
    {
        ModalAnswers answers;
        answers.choose(home.write("界桩.kml", Marks));
        if (command != Command::LoadKmlToGlobe)
            answers.inDialog([](QDialog& dialog) { press(dialog, "直接采用推荐坐标系"); });
        run(command);
        ASSERT_TRUE(waitForLoads());
    }

    static QPointF westernMark(const QImage& image, QColor color)
    {
        QList<QPointF> pixels = PixelsOf(image, color, 30);
        pixels.removeIf([&](QPointF at) { return at.x() > image.width() / 2; });
        return CentreOf(pixels);
    }
};

TEST_F(KmlLayers, APointShowsInTheSamePlaceInAllThreeViews)
{
    load(Command::LoadKml);
    EXPECT_EQ(status(), "KML 已加载到二维平面：界桩");
    ASSERT_EQ(overlay().points.size(), 2);
    EXPECT_LT((overlay().points[0] - osg::Vec3d(MarkEast, MarkNorth, 0)).length(), 0.001);
    EXPECT_LT(QLineF(westernMark(capture(ViewKind::Planar), LineRed),
                     PixelOf(planar(), MarkEast, MarkNorth))
                  .length(),
              1.5);

    load(Command::LoadKmlToProjected);
    ASSERT_TRUE(waitUntilExposed(projected()));
    const auto ground =
        projected().pickSurfacePoint(westernMark(capture(ViewKind::Projected), LineRed));
    ASSERT_TRUE(ground);
    EXPECT_LT(std::hypot(ground->x() - MarkEast, ground->y() - MarkNorth), 1);

    load(Command::LoadKmlToGlobe);
    ASSERT_TRUE(waitUntilExposed(globe().window()));
    const auto place = globe().window().pickGeoPoint(westernMark(settledGlobe(), {0, 217, 255}));
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->longitude, 116.4, 3e-5); // the globe lifts its marks by 2 m
    EXPECT_NEAR(place->latitude, 39.9, 3e-5);

    EXPECT_THAT(layerIds(ViewKind::Planar), ElementsAre("kml_planar:1"));
    EXPECT_THAT(layerIds(ViewKind::Projected), ElementsAre("kml_projected:2"));
    EXPECT_THAT(layerIds(ViewKind::Globe), Contains("kml_globe:3"));
    restart();
    EXPECT_THAT(layerIds(ViewKind::Globe), Not(Contains("kml_globe:3")));
}

TEST_F(KmlLayers, AMarkHighAboveTheGlobesGroundIsInSight)
{
    ModalAnswers answers;
    answers.choose(home.write(
        "塔.kml", "<kml><Placemark><Point><altitudeMode>relativeToGround</altitudeMode>"
                  "<coordinates>116.4,39.9,300</coordinates></Point></Placemark></kml>"));
    run(Command::LoadKmlToGlobe);
    ASSERT_TRUE(waitForLoads());
    ASSERT_TRUE(waitUntilExposed(globe().window()));
    EXPECT_FALSE(PixelsOf(settledGlobe(), {0, 217, 255}, 30).isEmpty());
}

TEST_F(KmlLayers, MarksWithoutHeightsLieOnTheGroundThatTheProjectedViewShows)
{
    const auto expectOnGround = [&](double height) {
        for (const double pixels : {0, -250, 250}) {
            tilt(pixels);
            EXPECT_LT(QLineF(westernMark(capture(ViewKind::Projected), LineRed),
                             pixelIn3D({MarkEast, MarkNorth, height}))
                          .length(),
                      1.5)
                << height << " tilted by " << pixels;
        }
    };
    const auto loadGround = [&](double height, const QString& name) {
        loadDsm(Command::ProjectedDsm,
                {.width = 500,
                 .height = 500,
                 .bands = 1,
                 .type = GDT_Float32,
                 .geoTransform = {MarkEast - 100, 1, 0, MarkNorth + 250, 0, -1},
                 .value = [=](int x, int, int) { return height + 0.2 * (x + 0.5 - 100); }},
                name);
    };
    const auto idOf = [&](const QString& name) {
        return LayerId{ViewKind::Projected, LayerKind::Dsm, home.path(name)};
    };
    load(Command::LoadKmlToProjected);
    ASSERT_TRUE(waitUntilExposed(projected()));
    expectOnGround(0);
    loadGround(600, "plateau.tif");
    expectOnGround(600);
    loadGround(640, "beneath.tif");
    expectOnGround(600);
    context().layers.setLayerVisible(idOf("plateau.tif"), false);
    expectOnGround(640);
    context().layers.setLayerVisible(idOf("plateau.tif"), true);
    context().layers.removeLayerById(idOf("beneath.tif"));
    expectOnGround(600);
    loadGround(625, "plateau.tif"); // the same file with new heights
    expectOnGround(625);
    for (const bool visible : {true, false}) {
        context().layers.setLayerVisible(idOf("plateau.tif"), visible);
        context().layers.zoomToLayer({ViewKind::Projected, LayerKind::Kml, "1"}, {});
        expectOnGround(625);
    }
}

TEST_F(KmlLayers, MarksLieOnAFileThatTakesLongToReadAsItIsAtTheLastChangeOfTheLayers)
{
    constexpr double west = MarkEast - 100;
    const auto surface = [](double height) { // with ridges that are too narrow for the screen
        return TestRaster{
            .width = 500,
            .height = 500,
            .bands = 1,
            .type = GDT_Float32,
            .geoTransform = {west, 1, 0, MarkNorth + 250, 0, -1},
            .options = {"TILED=YES", "BLOCKXSIZE=4096", "BLOCKYSIZE=4096", "COMPRESS=LZW"},
            .value = [=](int x, int, int) { return height + x % 2 * 5; }};
    };
    const auto expectOn = [&](double height) {
        const auto isOnRidges = [&](const osg::Vec3d& mark) {
            const double pixel = mark.x() - west - 0.5, share = pixel - std::floor(pixel);
            const double ridge = int(pixel) % 2 ? 1 - share : share;
            return std::abs(mark.z() - height - 5 * ridge) < 0.01;
        };
        EXPECT_TRUE(waitUntil([&] {
            const auto& marks = projected().lines().constraintOverlay().points;
            return marks.size() == 2 && std::ranges::all_of(marks, isOnRidges);
        })) << height;
    };
    const auto hideAndShow = [&] {
        for (const bool visible : {false, true})
            context().layers.setLayerVisible(
                {ViewKind::Projected, LayerKind::Dsm, home.path("dsm.tif")}, visible);
    };
    loadDsm(Command::ProjectedDsm, surface(600));
    load(Command::LoadKmlToProjected);
    expectOn(600);
    const osg::Matrixd seen = projected().viewProjectionMatrix();
    context().layers.zoomToLayer({ViewKind::Projected, LayerKind::Kml, "1"}, {});
    EXPECT_EQ(projected().viewProjectionMatrix(), seen);
    loadDsm(Command::ProjectedDsm, surface(625));
    expectOn(625);
    surface(650).Write(home.utf8Path("dsm.tif"));
    hideAndShow();
    expectOn(650);
    QFile::rename(home.path("dsm.tif"), home.path("away"));
    hideAndShow();
    QFile::rename(home.path("away"), home.path("dsm.tif"));
    hideAndShow();
    expectOn(650);
}

TEST_F(KmlLayers, AMarkOnAModelFollowsItsFinerTiles)
{
    // The coarse tile has no hill.
    MadeUpModel{
        .origin = {MarkEast, MarkNorth, 0},
        .southWest = {-100, -100},
        .blocksPerSide = 1,
        .blockSize = 200,
        .fineCellsPerSide = 20,
        .mixedWinding = false,
        .height = [](double x, double y) { return 600 + 40 * std::exp(-(x * x + y * y) / 2000); }}
        .WriteTo(home.utf8Path("model"));
    ModalAnswers answers;
    answers.choose(home.path("model"));
    load(Command::LoadKmlToProjected);
    ASSERT_TRUE(waitUntilExposed(projected()));
    run(Command::ProjectedOsgb);
    tilt(-250);
    ASSERT_TRUE(ComesToRest(projected()));
    const QPointF hilltop = pixelIn3D({MarkEast, MarkNorth, 640});
    QList<QPointF> mark = PixelsOf(capture(ViewKind::Projected), LineRed, 30);
    mark.removeIf([&](QPointF pixel) { return QLineF(pixel, hilltop).length() > 30; });
    EXPECT_LT(QLineF(CentreOf(mark), hilltop).length(), 1.5);

    load(Command::LoadKmlToGlobe);
    ASSERT_TRUE(waitUntilExposed(globe().window()));
    answers.choose(home.path("model"));
    run(Command::GlobeOsgbFolder);
    ASSERT_TRUE(waitForLoads());
    ASSERT_TRUE(ComesToRest(globe().window()));
    const auto place =
        globe().window().pickGeoPoint(CentreOf(PixelsOf(settledGlobe(), {0, 217, 255}, 30)));
    ASSERT_TRUE(place);
    EXPECT_NEAR(place->latitude, 39.9, 3e-5);
    EXPECT_NEAR(place->height, 640, 1);
}

TEST_F(KmlLayers, OnAMapWithZoneNumbersThePointGetsOneToo)
{
    TestRaster dsm = VillageDsm();
    dsm.geoTransform[0] = 39'448'600;
    dsm.geoTransform[3] = 4'418'700;
    loadDsm(Command::PlanarDsm, dsm);
    load(Command::LoadKmlToPlanar);
    EXPECT_NEAR(overlay().points.at(0).x(), 39'000'000 + MarkEast, 0.001);
    context().views.enterDualView();
    load(Command::LoadKmlToProjected);
    const auto& beside = window->controllers().kml.layers().back().content.features;
    EXPECT_NEAR(beside.at(0).parts[0][0].x, 39'000'000 + MarkEast, 0.001);
    context().views.exitDualView();

    for (const QString& id : layerIds(ViewKind::Planar))
        context().layers.removeLayerById(LayerId::fromText(id));
    load(Command::LoadKmlToPlanar);
    EXPECT_NEAR(overlay().points.at(0).x(), MarkEast, 0.001) << "that map has gone";
}

TEST_F(KmlLayers, OnAMapInUtmThePointLiesInUtmToo)
{
    constexpr double Scale = 0.9996;
    const double east = 500'000 + Scale * (MarkEast - 500'000), north = Scale * MarkNorth;
    TestRaster{.geoTransform = {east - 16, 0.5, 0, north + 16, 0, -0.5}, .epsg = 32650}.Write(
        home.utf8Path("a.tif"));
    ASSERT_TRUE(DeVozWorkflow::RasterPackageWorkflow()
                    .Build({home.utf8Path("a.tif"), home.utf8Path("a.jdom")})
                    .success);
    for (const char* map : {"a.tif", "a.jdom"}) {
        const LayerId id{ViewKind::Planar, LayerKind::Dom, home.path(map)};
        ASSERT_TRUE(
            window->controllers().planarRasters.loadPlanarImageLayer(id.source, id.kind, "test"));
        load(Command::LoadKmlToPlanar);
        const auto& mark = window->controllers().kml.layers().back().content.features.at(0);
        EXPECT_NEAR(mark.parts[0][0].x, east, 0.01) << map;
        EXPECT_NEAR(mark.parts[0][0].y, north, 0.01) << map;
        context().layers.removeLayerById(id);
    }
}

TEST_F(KmlLayers, BesideLayersInALocalFrameTheT47FileIsAskedFor)
{
    load(Command::LoadKmlToPlanar);
    planar().zoomToExtent({12'000, 13'000, 8'000, 9'000});
    ModalAnswers answers;
    answers.choose(home.path("界桩.kml")).inDialog([](QDialog& dialog) {
        EXPECT_TRUE(showsText(dialog, "地方坐标系"));
        EXPECT_FALSE(showsText(dialog, "推荐："));
        press(dialog, "确定");
    });
    run(Command::LoadKmlToPlanar);
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(answers.lastBox().text, "请选择存在的 T47 参数文件。");
    EXPECT_EQ(window->controllers().kml.layers().size(), 1);
}

TEST_F(KmlLayers, TheNextFileIsOfferedTheLayersT47FileWhileTheyAreThere)
{
    const QString site = home.write(
        "工地.T47", "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"117:00:00.00000E\"\n"
                    "[parameters4]\nCX=100\n");
    QString offered;
    const auto loadByT47 = [&](const QString& chosen) {
        ModalAnswers answers;
        answers.choose(home.write("界桩.kml", Marks)).inDialog([&](QDialog& dialog) {
            selectEntry(dialog, "转换方式：", "T47 参数文件");
            auto* field = editor<RoVuzizUi::PathField>(dialog, "T47 参数：");
            offered = field->path();
            field->setPath(chosen);
            press(dialog, "确定");
        });
        run(Command::LoadKmlToPlanar);
        ASSERT_TRUE(waitForLoads());
    };
    loadByT47(site);
    EXPECT_NE(offered, site);
    loadByT47(site);
    EXPECT_EQ(offered, site);
    for (const char* id : {"kml_planar:1", "kml_planar:2"})
        chooseInMenus(layerItem(ViewKind::Planar, id), {"删除"});
    loadByT47(site);
    EXPECT_NE(offered, site);
}

TEST_F(KmlLayers, TheProjectsSetIsNamedWhereItServedAnotherPlace)
{
    const auto apply = [&](const QByteArray& client) {
        home.write("system/ConversionParameter.T47",
                   "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"117:00:00.00000E\"\n"
                   "Origin=\"" +
                       client + "/控制点.csv\"\n[parameters4]\nCX=100\n");
    };
    apply("甲");
    for (const double longitude : {116.4, 102.7}) {
        noteJobOfProjectsSet(longitude, 39.9);
        ModalAnswers answers;
        answers.choose(home.write("界桩.kml", Marks)).inDialog([&](QDialog& dialog) {
            selectEntry(dialog, "转换方式：", "T47 参数文件");
            EXPECT_EQ(showsText(dialog, "沿用"), longitude < 110);
            press(dialog, "确定");
        });
        run(Command::LoadKmlToPlanar);
        ASSERT_TRUE(waitForLoads());
        EXPECT_TRUE(context().messages.logText().contains("（转换参数 甲/控制点.csv）"));
        EXPECT_EQ(
            context().messages.logText().contains("沿用上次的转换参数 甲/控制点.csv，不适用请更正"),
            longitude < 110);
    }
    apply("乙");
    chooseInMenus(layerItem(ViewKind::Planar, "kml_planar:1"), {"重新加载"});
    ASSERT_TRUE(waitForLoads());
    EXPECT_EQ(status(), "KML 已重新加载：界桩（转换参数 乙/控制点.csv）");
}

TEST_F(KmlLayers, ALayerIsReloadedHiddenAndRemovedInTheTree)
{
    load(Command::LoadKmlToPlanar);
    const auto choose = [&](const char* entry) {
        const auto menus = chooseInMenus(layerItem(ViewKind::Planar, "kml_planar:1"), {entry});
        EXPECT_EQ(menus.size(), 1);
        ASSERT_TRUE(waitForLoads());
    };
    ModalAnswers answers;
    choose("查看属性");
    EXPECT_THAT(answers.lastBox().text.toStdString(),
                EndsWith("二维平面\n目标坐标系：EPSG:4548\n点要素：2\n线要素：0\n面要素：0"));

    home.write("界桩.kml", QByteArray(Marks).replace("界桩", "新桩"));
    choose("重新加载");
    EXPECT_EQ(overlay().labels.at(0).text, "新桩");
    QFile::remove(home.path("界桩.kml"));
    choose("重新加载");
    EXPECT_EQ(answers.lastBox().title, "KML 重新加载失败");
    EXPECT_EQ(overlay().points.size(), 2);

    QTreeWidgetItem& item = layerItem(ViewKind::Planar, "kml_planar:1");
    item.setCheckState(0, Qt::Unchecked);
    EXPECT_THAT(overlay().points, IsEmpty());
    item.setCheckState(0, Qt::Checked);
    EXPECT_EQ(overlay().points.size(), 2);
    choose("删除");
    EXPECT_THAT(overlay().points, IsEmpty());
    EXPECT_THAT(window->controllers().kml.layers(), IsEmpty());
}

TEST_F(KmlLayers, ABadFileOrAnIncompleteTargetAddsNothing)
{
    ModalAnswers answers;
    for (const Command command : {Command::LoadKmlToPlanar, Command::LoadKmlToGlobe}) {
        answers.choose(home.write("bad.kml", "<kml><Placemark>"));
        run(command);
        ASSERT_TRUE(waitForLoads());
    }
    answers.choose(home.write("good.kml", Marks)).inDialog([&](QDialog& dialog) {
        press(dialog, "确定");
        selectEntry(dialog, "转换方式：", "T47 参数文件");
        press(dialog, "确定");
        EXPECT_TRUE(dialog.isVisible());
    });
    run(Command::LoadKmlToPlanar);
    ASSERT_TRUE(waitForLoads());

    EXPECT_THAT(answers.boxes(), ElementsAre(Field(&SeenBox::title, "KML 加载失败"),
                                             Field(&SeenBox::title, "KML 加载失败"),
                                             Field(&SeenBox::text, "请选择目标 EPSG 坐标系。"),
                                             Field(&SeenBox::text, "请选择存在的 T47 参数文件。")));
    EXPECT_THAT(window->controllers().kml.layers(), IsEmpty());
}

TEST_F(KmlLayers, ALoadCanBeCancelledAndEndsWithTheWindow)
{
    QByteArray marks;
    for (int i = 0; i < 20'000; ++i)
        marks += "<Placemark><Point><coordinates>116.4,39.9</coordinates></Point></Placemark>";
    const QString path =
        home.write("big.kml", "<kml xmlns=\"http://www.opengis.net/kml/2.2\"><Document>" + marks +
                                  "</Document></kml>");
    ModalAnswers answers;
    const auto start = [&](Command command) {
        answers.choose(path);
        run(command);
    };
    const auto cancel = [&] {
        press(*window->findChild<QProgressDialog*>(), "取消");
        ASSERT_TRUE(waitForLoads());
        EXPECT_EQ(status(), "KML 加载已取消。");
    };
    for (const Command command : {Command::LoadKmlToGlobe, Command::LoadKmlToPlanar}) {
        start(command);
        cancel();
    }
    answers.inDialog([](QDialog& dialog) { press(dialog, "直接采用推荐坐标系"); });
    start(Command::LoadKmlToPlanar);
    ASSERT_TRUE(waitUntil([&] { return log().ends_with("正在加载 KML：" + path.toStdString()); }));
    cancel();

    start(Command::LoadKmlToGlobe);
    context().shutdown.shutdownScene();
    runQueuedCalls();
    EXPECT_THAT(window->controllers().kml.layers(), IsEmpty());
}

TEST(KmlRecommendation, IsTheZoneOfTheDataInsideChina)
{
    const struct {
        double west, east, latitude;
        const char* code;
        bool severalZones = false;
        double mapEast = 0;
    } cases[] = {
        {116.3, 116.5, 39.9, "EPSG:4548"},
        {115, 117, 39.9, "EPSG:4548", true},
        {73.2, 73.2, 39, "EPSG:4534"},
        {136, 136, 48, "EPSG:4554"},
        {116.3, 116.5, 39.9, "EPSG:4548", false, 450'000},
        {116.3, 116.5, 39.9, "EPSG:4527", false, 39'450'000},
        {136, 136, 48, "EPSG:4533", false, 45'600'000},
        {118.55, 118.65, 31.6, "EPSG:4549"},
        {118.55, 118.65, 31.6, "EPSG:4548", false, 652'000},
        {118.55, 118.65, 31.6, "EPSG:4527", false, 39'652'000},
        {118.55, 118.65, 31.6, "EPSG:4549", false, 367'000},
        {72.9, 72.9, 39, ""},
        {120, 120, 54.1, ""},
    };
    for (const auto& [west, east, latitude, code, severalZones, mapEast] : cases) {
        JqDomain::KmlImportResult read;
        read.features = {{{}, {}, KmlGeometryKind::Line, {{{west, latitude}, {east, latitude}}}}};
        const auto found = DeVozService::RecommendKmlTargetCrs(read, mapEast)
                               .value_or(DeVozService::KmlCrsRecommendation());
        EXPECT_EQ(found.code, code) << west;
        EXPECT_EQ(found.note.contains("跨越"), severalZones) << west;
        EXPECT_EQ(found.note.contains("不带带号"), !found.code.isEmpty() && mapEast < 1e6) << west;
    }
}

TEST(KmlLabels, StandHalfwayAlongALineAndInTheMiddleOfAPolygon)
{
    const KmlShapes shapes = CollectKmlShapes(
        {}, std::vector<JqDomain::KmlFeature>{
                {"", "路", KmlGeometryKind::Line, {{{0, 0}, {2, 0}, {2, 8}}}},
                {"folder", "", KmlGeometryKind::Line, {{{0, 0}, {1, 1}}}},
                {"", "田", KmlGeometryKind::Polygon, {{{0, 0}, {6, 0}, {0, 3}, {0, 0}}}},
                {"folder", "", KmlGeometryKind::Point, {{{5, 5}}}},
                {"", "桩", KmlGeometryKind::Point, {{{7, 7}}}}});
    EXPECT_THAT(shapes.labels,
                ElementsAre(ConstraintLabel{"路", {2, 3, 0}}, ConstraintLabel{"田", {2, 1, 0}},
                            ConstraintLabel{"桩", {7, 7, 0}}));

    // At 60° a degree to the east is half as long as one to the north.
    const std::vector<JqDomain::KmlFeature> road = {
        {"", "路", KmlGeometryKind::Line, {{{0, 60, 900}, {0.02, 60, 100}, {0.02, 60.03, 100}}}}};
    const osg::Vec3d middle = CollectKmlShapes({}, road, true).labels.at(0).position;
    EXPECT_LT((middle - osg::Vec3d(0.02, 60.01, 100)).length(), 1e-6);
}

} // namespace

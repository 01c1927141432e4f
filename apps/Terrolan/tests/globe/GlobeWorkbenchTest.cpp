#include "GlobeTest.h"
#include "ModalAnswers.h"
#include "WorkbenchTest.h"
#include "globe/LocalJqtElevationLayer.h"
#include "layers/GlobeLayerOrder.h"
#include "raster/TestRaster.h"
#include "terrain/LocalTerrainConversionWorkflow.h"
#include "terrain/TerrainPackageWriter.h"
#include "workbench/Controllers.h"

using namespace Terrolan;
using namespace JqTest;
using namespace testing;

namespace {

/// A tilted plane around 103° east, 31° north.
double surveyHeight(double longitude, double latitude)
{
    return 2500 + 20000 * (longitude - 103) - 9000 * (latitude - 31);
}

class GlobeWorkbench : public WorkbenchTest {
protected:
    /// Starts anew with the three kinds of Tianditu sources on a server; two share their name.
    void useServer(const TileServer& server)
    {
        const auto source = [&](const QString& id, const QString& name) {
            return QJsonObject{{"id", id},
                               {"name", name},
                               {"type", "xyz"},
                               {"url", server.url("/" + id + "/{z}/{x}/{y}")}};
        };
        home.write("config/imagery_sources.json",
                   SourceConfig({source("tianditu_img", "影像"), source("tianditu_cia", "影像"),
                                 source("tianditu_ter", "地形")},
                                {{"default_key", "key"},
                                 {"terrain_host", server.url()},
                                 {"fallback_host", server.url()}}));
        restart();
    }

    GlobeController& globe() const { return window->controllers().globe; }

    void openGlobe()
    {
        context().window.resize(700, 560);
        context().views.setCurrentView(ViewKind::Globe);
        ASSERT_TRUE(waitUntil([&] { return globe().isInitialized(); }));
    }

    void chooseOnline(const QString& text)
    {
        trigger(context().window, text);
        runQueuedCalls();
    }

    QImage settle() { return SettledImage(globe().window(), globe().scene()); }

    /// As the user would get there: the last input starts the wait for the terrain.
    void navigateTo(double range, double longitude = 103)
    {
        globe().window().manipulator()->setViewpoint(
            {.focalPoint = {longitude, 31}, .range = range});
        click(ViewKind::Globe, {5, 5});
    }

    double groundHeight(double longitude = 103) const
    {
        return globe().scene().mapNode()->terrain().heightAt(longitude, 31);
    }

    /// A package of 400 x 400 pixels around a place on 31° north; -1 stands for no data.
    QString convert(const QString& name, double longitude, double pixel,
                    const std::function<double(double longitude, double latitude)>& height,
                    JqDomain::TerrainDataType type = JqDomain::TerrainDataType::Float32)
    {
        const double west = longitude - 200 * pixel;
        const double north = 31 + 200 * pixel;
        TestRaster{.width = 400,
                   .height = 400,
                   .bands = 1,
                   .type = GDT_Float32,
                   .geoTransform = {west, pixel, 0, north, 0, -pixel},
                   .epsg = 4326,
                   .noData = -1,
                   .value =
                       [&](int x, int y, int) {
                           return height(west + pixel * (x + 0.5), north - pixel * (y + 0.5));
                       }}
            .Write(home.utf8Path("source.tif"));
        const auto result = DeVozWorkflow::LocalTerrainConversionWorkflow::ConvertTifToJqt(
            {.sourceTifPath = home.utf8Path("source.tif"),
             .targetPath = home.utf8Path(name),
             .overwriteExisting = true,
             .dataType = type},
            {}, {});
        EXPECT_TRUE(result.success) << result.message;
        return home.path(name);
    }

    QString convertSurvey(JqDomain::TerrainDataType type = JqDomain::TerrainDataType::Float32,
                          double lift = 0)
    {
        return convert(
            "测区.v1.jdem", 103, 2e-5,
            [lift](double longitude, double latitude) {
                return lift + surveyHeight(longitude, latitude);
            },
            type);
    }

    void load(const QString& path)
    {
        ASSERT_TRUE(window->controllers().terrainLayers.loadLocalJqtTerrain(path));
    }

    static TileServer::Answer serveTianditu(const QString& path)
    {
        if (path.startsWith("/mapservice"))
            return {Packed(TerrainPayload<quint16>([](int, int) { return 3000; }))};
        return {PlainTile(path.contains("_img")   ? Qt::green
                          : path.contains("_cia") ? Qt::red
                                                  : Qt::blue)};
    }
};

TEST_F(GlobeWorkbench, IsBuiltOnlyForAVisitThatLastsAndReportsABadEarthFile)
{
    context().views.setCurrentView(ViewKind::Globe);
    context().views.setCurrentView(ViewKind::Planar);
    QTest::qWait(120);
    EXPECT_FALSE(globe().isInitialized());
    openGlobe();
    EXPECT_THAT(LayerNames(globe().scene()), ElementsAre("Fallback"));
    const Globe::Viewpoint view = globe().window().manipulator()->viewpoint();
    EXPECT_EQ(view.name, "Beijing");
    settle();
    mouse(ViewKind::Globe, QEvent::MouseMove,
          {globe().window().width() / 2.0, globe().window().height() / 2.0});
    EXPECT_THAT(context().messages.readout().toStdString(),
                AllOf(StartsWith("位置: 116°23'"), HasSubstr("  39°5"), HasSubstr("高程: 0.000")));

    const QString file = home.write("data/simple.earth", "<html/>");
    restart();
    context().views.setCurrentView(ViewKind::Globe);
    EXPECT_TRUE(waitUntil([&] { return status() == "地球场景初始化失败：" + file; }));
}

TEST_F(GlobeWorkbench, OnlineLayersFollowMenuAndTreeAndComeBack)
{
    const TileServer server(serveTianditu);
    useServer(server);
    const auto color = [&] {
        const QImage image = settle();
        return image.pixelColor(image.rect().center());
    };
    EXPECT_FALSE(action(context().window, "矢量底图")->isEnabled());
    chooseOnline("影像注记");
    chooseOnline("影像底图");
    openGlobe();
    EXPECT_EQ(color(), QColor(Qt::red)) << "annotations lie on top";
    layerItem(ViewKind::Globe, "tianditu_cia").setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(color(), QColor(Qt::green));

    restart();
    EXPECT_TRUE(action(context().window, "影像注记")->isChecked());
    openGlobe();
    EXPECT_THAT(LayerNames(globe().scene()), ElementsAre("tianditu_img"));
    layerItem(ViewKind::Globe, "tianditu_cia").setCheckState(0, Qt::Checked);
    EXPECT_EQ(color(), QColor(Qt::red));
    chooseInMenus(layerItem(ViewKind::Globe, "tianditu_cia"), {"删除"});
    EXPECT_FALSE(action(context().window, "影像注记")->isChecked());
    chooseOnline("影像底图");
    EXPECT_THAT(layerIds(ViewKind::Globe), IsEmpty());
    EXPECT_THAT(LayerNames(globe().scene()), IsEmpty());
    EXPECT_THAT(log(), HasSubstr("已删除图层：影像"));
}

TEST_F(GlobeWorkbench, OnlineTerrainNeedsATokenAndIsThereOnlyUpClose)
{
    chooseOnline("地形高程");
    EXPECT_THAT(log(), HasSubstr("图层切换失败：tianditu_ter"));
    EXPECT_FALSE(action(context().window, "地形高程")->isChecked());
    chooseOnline("影像底图");
    EXPECT_THAT(status().toStdString(), StartsWith("天地图影像底图缺少 token"));
    chooseOnline("影像底图");

    const TileServer refusing([](const QString&) { return TileServer::Answer{"{}", 403}; });
    useServer(refusing);
    openGlobe();
    chooseOnline("影像底图");
    EXPECT_TRUE(waitUntil([&] {
        globe().window().captureImage();
        return status().startsWith("地图服务器 127.0.0.1 拒绝了请求（HTTP 403）");
    }));

    const TileServer server(serveTianditu);
    useServer(server);
    openGlobe();
    chooseOnline("地形高程");
    const auto isOff = [&] { return !globe().scene().hasLayer(TiandituTerrainSceneName); };
    EXPECT_TRUE(waitUntil(isOff));
    EXPECT_THAT(server.paths().filter("swdx"), IsEmpty());

    navigateTo(300);
    EXPECT_TRUE(waitUntil([&] { return groundHeight() == 3000; }));
    EXPECT_THAT(log(), HasSubstr("已接通图层：地形"));

    ASSERT_TRUE(window->controllers().terrainLayers.loadLocalJqtTerrain(convertSurvey()));
    settle();
    EXPECT_NEAR(groundHeight(), 2500, 0.01) << "local terrain wins";
    navigateTo(1e6);
    EXPECT_TRUE(waitUntil(isOff));
}

TEST_F(GlobeWorkbench, ASurveysHeightsArePickedOnTheGlobeWhileEveryServerIsDead)
{
    const TileServer dead([](const QString&) { return TileServer::Answer{{}, 0}; });
    useServer(dead);
    context().window.resize(700, 560);
    chooseOnline("影像底图");
    const QString path = convertSurvey(JqDomain::TerrainDataType::Int16Scaled);
    ModalAnswers answers;
    answers.choose(path);
    run(Command::LoadTerrain);
    EXPECT_EQ(layerItem(ViewKind::Globe, "jqt:" + path).text(0), "测区.v1");

    osgQOpenGLWidget& view = globe().window();
    // No tile spans more than the survey's 232 m of height.
    const double step = 232.0 / 65534;
    double worst = 0;
    EXPECT_TRUE(waitUntil([&] {
        view.captureImage();
        worst = view.manipulator()->isFlying() ? 1 : 0;
        for (const QPointF offset : {QPointF(0, 0), QPointF(-40, 30), QPointF(35, -25)}) {
            const auto hit = view.pickGeoPoint(QPointF(view.width(), view.height()) / 2 + offset)
                                 .value_or(Globe::GeoPoint());
            worst =
                std::max(worst, std::abs(hit.height - surveyHeight(hit.longitude, hit.latitude)));
        }
        return worst <= step;
    })) << worst;
    EXPECT_TRUE(waitUntil([&] { return !dead.paths().isEmpty(); }));
    // The loaders have ended when this is true.
    EXPECT_TRUE(waitUntil([&] { return globe().scene().mapNode()->terrain().cancelJobs(); }));
}

TEST_F(GlobeWorkbench, LocalTerrainIsHiddenRestoredAndStaysListedWithoutItsDisk)
{
    const QString path = convertSurvey();
    const QString id = "jqt:" + path;
    const auto heightUpClose = [&] {
        navigateTo(300);
        settle();
        return groundHeight();
    };
    for (const QString& given : {path, " " + path + " "})
        ASSERT_TRUE(window->controllers().terrainLayers.loadLocalJqtTerrain(given));
    EXPECT_EQ(LayerNames(globe().scene()).filter("jqt").size(), 1);
    openGlobe();
    EXPECT_NEAR(heightUpClose(), 2500, 0.01);
    layerItem(ViewKind::Globe, id).setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(heightUpClose(), 0);

    restart();
    openGlobe();
    EXPECT_EQ(layerItem(ViewKind::Globe, id).checkState(0), Qt::Unchecked);
    EXPECT_EQ(heightUpClose(), 0);
    layerItem(ViewKind::Globe, id).setCheckState(0, Qt::Checked);
    EXPECT_NEAR(heightUpClose(), 2500, 0.01);

    ASSERT_TRUE(QFile::rename(path, path + ".away"));
    restart();
    openGlobe();
    EXPECT_TRUE(status().endsWith("：测区.v1")) << status().toStdString();
    EXPECT_EQ(heightUpClose(), 0);
    ASSERT_TRUE(QFile::rename(path + ".away", path));
    restart();
    openGlobe();
    EXPECT_NEAR(heightUpClose(), 2500, 0.01);

    ModalAnswers answers;
    answers.choose(home.write("bad.jdem", QByteArray(200, 'x')));
    run(Command::LoadTerrain);
    EXPECT_EQ(answers.lastBox().title, "本地地形加载失败");
    EXPECT_THAT(answers.lastBox().text.toStdString(), HasSubstr("jqt 魔数无效"));
    EXPECT_THAT(log(), HasSubstr("本地地形加载失败：jqt 魔数无效"));
}

TEST_F(GlobeWorkbench, APackageThatIsConvertedAgainShowsItsNewHeights)
{
    const auto convertWith = [&](double lift) {
        return convertSurvey(JqDomain::TerrainDataType::Float32, lift);
    };
    const auto heightUpClose = [&] {
        navigateTo(300);
        settle();
        return groundHeight();
    };
    openGlobe();
    const QString path = convertWith(0);
    load(path);
    EXPECT_NEAR(heightUpClose(), 2500, 0.01);

    QDialog converter(&context().window);
    converter.open();
    ASSERT_TRUE(waitUntil([&] { return converter.isActiveWindow(); }));
    convertWith(30);
    converter.close();
    ASSERT_TRUE(waitUntil([&] { return !globe().scene().isLocalJqtOutdated(path); }));
    EXPECT_NEAR(heightUpClose(), 2530, 0.01);

    QTreeWidgetItem& layer = layerItem(ViewKind::Globe, "jqt:" + path);
    layer.setCheckState(0, Qt::Unchecked);
    convertWith(60);
    layer.setCheckState(0, Qt::Checked);
    EXPECT_NEAR(heightUpClose(), 2560, 0.01);
    EXPECT_EQ(LayerNames(globe().scene()).filter("jqt").size(), 1);
}

TEST_F(GlobeWorkbench, APackageThatAPlanarModelHasReplacedIsReportedOnce)
{
    load(convertSurvey());
    home.write("测区.v1.jdem", "II*");
    for (int i = 0; i < 3; ++i)
        emit qGuiApp->focusWindowChanged(nullptr);
    EXPECT_EQ(QString::fromStdString(log()).count("该文件是平面 DSM"), 1);

    const QString id = layerIds(ViewKind::Globe).at(0);
    QTreeWidgetItem& layer = layerItem(ViewKind::Globe, id);
    for (const auto state : {Qt::Unchecked, Qt::Checked}) {
        layer.setCheckState(0, state);
        EXPECT_EQ(layer.checkState(0), state);
        EXPECT_EQ(
            globe().scene().findLayer(GlobeSceneLayerName(LayerId::fromText(id)))->isVisible(),
            state == Qt::Checked);
    }
}

TEST_F(GlobeWorkbench, TerrainPackagesShowTogetherTheLastOneOnTop)
{
    const auto level = [](double height) { return [=](double, double) { return height; }; };
    const QString region = convert("region.jdem", 103, 5e-4, level(100));
    const QString distant = convert("distant.jdem", 103.2, 2e-5, level(320));
    const QString survey = convert("survey.jdem", 103, 2e-5, [](double longitude, double) {
        return std::abs(longitude - 103.001) < 2e-4 ? -1.0 : 373.0;
    });
    const auto heights = [&] {
        navigateTo(300);
        settle();
        const std::vector near = {groundHeight(), groundHeight(103.001)};
        navigateTo(300, 103.2);
        settle();
        return std::vector{near[0], near[1], groundHeight(103.2)};
    };
    openGlobe();
    for (const QString& path : {region, distant, survey})
        load(path);
    EXPECT_THAT(heights(), ElementsAre(373, 100, 320));

    load(region);
    EXPECT_THAT(layerIds(ViewKind::Globe),
                ElementsAre("jqt:" + survey, "jqt:" + distant, "jqt:" + region));
    chooseInMenus(layerItem(ViewKind::Globe, "jqt:" + region), {"置顶"});
    EXPECT_THAT(heights(), ElementsAre(100, 100, 320));
    chooseInMenus(layerItem(ViewKind::Globe, "jqt:" + survey), {"置顶"});
    restart();
    openGlobe();
    EXPECT_THAT(heights(), ElementsAre(373, 100, 320));
}

TEST_F(GlobeWorkbench, PickedHeightsAreTheSurveysOwnFromAnyDistance)
{
    // Waves of 8 m, some 107 m long.
    const auto hills = [](double longitude, double latitude) {
        return 400 + 4 * std::sin(5600 * (longitude - 103)) * std::cos(6500 * (latitude - 31));
    };
    openGlobe();
    load(convert("hills.jdem", 103, 1e-5, hills));
    for (const double range : {1000.0, 3000.0, 20000.0}) {
        navigateTo(range);
        settle();
        const osgQOpenGLWidget& view = globe().window();
        for (const double east : {-180.0, 20.0, 180.0}) { // 10 m from the survey's rim
            const double pixels = east / range * view.height() / 0.536;
            const auto hit = view.pickGeoPoint(QPointF(view.width(), view.height()) / 2 +
                                               QPointF(pixels, pixels / 2))
                                 .value_or(Globe::GeoPoint());
            EXPECT_NEAR(hit.height, hills(hit.longitude, hit.latitude), 0.05) << range;
        }
    }

    // From so far away, no drawn tile shows a trace of the survey.
    navigateTo(3e6);
    settle();
    mouse(ViewKind::Globe, QEvent::MouseMove,
          {globe().window().width() / 2.0, globe().window().height() / 2.0});
    QTreeWidgetItem& layer = layerItem(ViewKind::Globe, "jqt:" + home.path("hills.jdem"));
    for (const auto state : {Qt::Unchecked, Qt::Checked}) {
        layer.setCheckState(0, state);
        EXPECT_TRUE(waitUntil([&] {
            const bool isFlat = context().messages.readout().contains("高程: 0.000");
            return isFlat == (state == Qt::Unchecked);
        })) << state;
    }
}

TEST_F(GlobeWorkbench, AServiceOfHeightsIsTerrainOnEveryRoad)
{
    const auto tileAt = [&](double height) {
        TestRaster{.width = 65,
                   .height = 65,
                   .bands = 1,
                   .type = GDT_Float32,
                   .value = [=](int, int, int) { return height; }}
            .Write(home.utf8Path("tile.tif"));
        return ReadBytes(home.path("tile.tif"));
    };
    const QByteArray tile = tileAt(1189), raisedTile = tileAt(1289);
    std::atomic<bool> isRaised = false, isSilent = false;
    const TileServer server([&](const QString& path) {
        return TileServer::Answer{path == "/map.xml" ? MercatorTileMap(6, "tif")
                                  : isRaised         ? raisedTile
                                                     : tile,
                                  isSilent ? 0 : 200, "Cache-Control: no-cache\r\n"};
    });
    home.write("config/imagery_sources.json",
               SourceConfig({QJsonObject{{"id", "tianditu_vec"},
                                         {"name", "省级高程"},
                                         {"type", "tms"},
                                         {"url", server.url("/map.xml")}}}));
    restart();
    openGlobe();
    const auto isTerrain = [&] {
        settle();
        return groundHeight() == 1189;
    };
    chooseOnline("矢量底图");
    EXPECT_TRUE(waitUntil(isTerrain)) << "menu";
    restart();
    openGlobe();
    EXPECT_TRUE(waitUntil(isTerrain)) << "restart";
    layerItem(ViewKind::Globe, "tianditu_vec").setCheckState(0, Qt::Unchecked);
    settle();
    EXPECT_EQ(groundHeight(), 0);
    restart();
    openGlobe();
    layerItem(ViewKind::Globe, "tianditu_vec").setCheckState(0, Qt::Checked);
    EXPECT_TRUE(waitUntil(isTerrain)) << "tree";

    isRaised = true;
    for (const bool silent : {false, true}) {
        isSilent = silent;
        restart();
        openGlobe();
        EXPECT_TRUE(waitUntil([&] {
            settle();
            return groundHeight() == 1289;
        })) << silent;
    }
}

TEST(LocalJqtElevationLayer, ServesWhatThePackageHasAndSurvivesAShrunkFile)
{
    const TempFolder folder;
    const auto tileAt = [](std::size_t index) {
        JqDomain::SampledTile tile{{1, int(index), 0}, std::vector<float>(33 * 33, 7)};
        tile.samples[0] = index == 0 ? JqDomain::NoDataHeight : 9;
        tile.Measure();
        return tile;
    };
    DeVozIO::WriteTerrainPackage({.targetPath = folder.utf8Path("a.jdem"), .maxLod = 1},
                                 {-180, 90, 0, 90}, {3, tileAt});
    LocalJqtElevationLayer layer;
    layer.setFilePath(folder.path("a.tif"));
    EXPECT_EQ(layer.open().message, "本地 jqt 文件不存在");
    layer.setFilePath(folder.path("a.jdem"));
    ASSERT_TRUE(layer.open().isOk());
    const auto northWest = [&](const Globe::TileKey& key) {
        Globe::TileRequest request;
        const auto field = layer.createHeightFieldImplementation(key, request);
        return field.isValid() ? std::optional(field.heightField()->getHeight(0, 32))
                               : std::nullopt;
    };

    EXPECT_EQ(northWest({1, 0, 0}), Globe::NoDataHeight);
    EXPECT_EQ(northWest({1, 1, 0}), 9);
    EXPECT_EQ(northWest({1, 3, 0}), std::nullopt);
    EXPECT_EQ(northWest({2, 2, 0}), std::nullopt);

    QFile::resize(folder.path("a.jdem"), 100);
    EXPECT_EQ(northWest({1, 2, 0}), std::nullopt);
    EXPECT_EQ(northWest({1, 1, 0}), 9);
}

} // namespace

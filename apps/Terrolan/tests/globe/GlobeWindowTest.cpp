#include "GlobeTest.h"
#include "TestFiles.h"
#include "app/ProgramFolders.h"
#include "geo/GeoTransform.h"
#include "imagery/ImagerySource.h"
#include "map/TileLayers.h"

#include <QCoreApplication>
#include <QLineF>
#include <QMouseEvent>
#include <QScreen>
#include <QTest>
#include <gmock/gmock.h>
#include <osg/ShapeDrawable>

using namespace Terrolan;
using namespace JqTest;
using namespace testing;
using Globe::GeoPoint;

namespace {

const QColor Sky = QColor::fromRgbF(0.2, 0.3, 0.5);
const GeoPoint Mark{116.391234, 39.907654};

TileServer::Answer serveMarkedTiles(const QString& path)
{
    if (path == "/tms/map.xml")
        return {MercatorTileMap(20)};
    const QStringList parts = path.chopped(4).split('/'); // /<kind>/<z>/<x>/<y>.png
    const int level = parts.value(2).toInt();
    const int y = parts.value(4).toInt();
    return {MarkedTile(level, parts.value(3).toInt(), parts[1] == "tms" ? (1 << level) - 1 - y : y,
                       {Mark.longitude, Mark.latitude})};
}

/// Mountains that get finer with every level, so that tiles of two levels never meet exactly. Like
/// the online terrain they begin at level 10.
struct Mountains : Globe::ElevationLayer {
    Mountains() { setCoverage({.maxLevel = 16}); }
    Globe::Status openImplementation() override { return {}; }
    Globe::GeoHeightField createHeightFieldImplementation(const Globe::TileKey& key,
                                                          Globe::TileRequest&) override
    {
        const auto field = Globe::GeoHeightField::allocate(33, 0);
        const Globe::GeoExtent extent = key.extent();
        for (int i = 0; key.level >= 10 && i < 33 * 33; ++i) {
            const double x = extent.west + extent.width() * (i % 33) / 32;
            const double y = extent.south + extent.height() * (i / 33) / 32;
            field->getHeightList()[i] = 4000 + 300 * std::sin(x * 150) * std::sin(y * 170) +
                                        25 * std::sin(x * 1900) * std::cos(y * 2300);
        }
        return {field, extent};
    }
};

/// Smooth, and the same at every level.
struct Dunes : Globe::ElevationLayer {
    Dunes() { setCoverage({.maxLevel = 12}); }
    Globe::Status openImplementation() override { return {}; }
    Globe::GeoHeightField createHeightFieldImplementation(const Globe::TileKey& key,
                                                          Globe::TileRequest&) override
    {
        const auto field = Globe::GeoHeightField::allocate(33, 0);
        const Globe::GeoExtent extent = key.extent();
        for (int i = 0; i < 33 * 33; ++i)
            field->getHeightList()[i] =
                1000 * std::sin((extent.west + extent.width() * (i % 33) / 32) * 50) *
                std::cos((extent.south + extent.height() * (i / 33) / 32) * 65);
        return {field, extent};
    }
};

class GlobeWindow : public Test {
protected:
    void SetUp() override
    {
        JqShared::SetProgramDirectory(home.path());
        ASSERT_TRUE(scene.initialize(home.write("simple.earth", "<map/>")));
        window.resize(400, 300);
        window.setMapNode(scene.mapNode(), &scene.overlay());
        camera->setTerrain(&scene.mapNode()->terrain());
        window.viewer()->setCameraManipulator(camera);
    }

    void TearDown() override
    {
        window.shutdown();
        scene.shutdown();
        JqShared::SetProgramDirectory({});
    }

    void configure(const QJsonArray& sources, const QJsonObject& settings = {})
    {
        ASSERT_TRUE(ImagerySourceManager::instance().loadConfig(
            home.write("sources.json", SourceConfig(sources, settings))));
    }

    QJsonObject source(const QString& id, const QString& type, const QString& url) const
    {
        return {{"id", id}, {"name", id}, {"type", type}, {"url", url}, {"visible", true}};
    }

    QImage look(const GeoPoint& at, double range, double pitch = -90, double heading = 0)
    {
        camera->setViewpoint({{}, at, heading, pitch, range});
        return SettledImage(window, scene);
    }

    /// Where the last frame has drawn a place.
    QPointF project(const GeoPoint& place) const
    {
        const osg::Camera* view = window.viewer()->getCamera();
        const osg::Vec3d at =
            *Globe::ToGeocentric(place) * view->getViewMatrix() * view->getProjectionMatrix();
        return {200 * (1 + at.x()), 150 * (1 - at.y())};
    }

    void mouse(QEvent::Type type, QPointF at, Qt::MouseButton button = Qt::NoButton)
    {
        QMouseEvent event(type, at, at, type == QEvent::MouseMove ? Qt::NoButton : button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : button, {});
        QCoreApplication::sendEvent(&window, &event);
    }

    void drag(Qt::MouseButton button, QPointF from, QPointF to)
    {
        mouse(QEvent::MouseButtonPress, from, button);
        mouse(QEvent::MouseMove, to, button);
        mouse(QEvent::MouseButtonRelease, to, button);
        SettledImage(window, scene);
    }

    TempFolder home;
    TileServer server{serveMarkedTiles};
    EarthScene scene;
    osgQOpenGLWidget window;
    osg::ref_ptr<JqEarthManipulator> camera = new JqEarthManipulator;
};

class GlobeImagery : public GlobeWindow, public WithParamInterface<const char*> {};

TEST_P(GlobeImagery, AMarkLiesInItsPlaceFromOrbitToStreetLevel)
{
    const QMap<QString, QString> urls = {
        {"xyz", server.url("/xyz/{z}/{x}/{y}.png")},
        {"tms", server.url("/tms/map.xml")},
        {"gdal",
         "<GDAL_WMS><Service name='TMS'><ServerUrl>" + server.url("/xyz/${z}/${x}/${y}.png") +
             "</ServerUrl></Service><DataWindow><UpperLeftX>-20037508.3428</UpperLeftX>"
             "<UpperLeftY>20037508.3428</UpperLeftY><LowerRightX>20037508.3428</LowerRightX>"
             "<LowerRightY>-20037508.3428</LowerRightY><TileLevel>20</TileLevel><YOrigin>top"
             "</YOrigin></DataWindow><Projection>EPSG:3857</Projection><BlockSizeX>256"
             "</BlockSizeX><BlockSizeY>256</BlockSizeY></GDAL_WMS>"}};
    configure({source("map", GetParam(), urls[GetParam()])});
    ASSERT_TRUE(scene.addImageryLayer("map"));

    for (const double range : {2e7, 2e6, 1e5, 3000.0, 100.0}) {
        SCOPED_TRACE(range);
        // The camera looks past the mark, which so lies up and to the right.
        const double aside = range / 1.2e6;
        const QImage image = look({Mark.longitude - aside, Mark.latitude - aside}, range, -70);
        const QList<QPointF> dot = PixelsOf(image, Qt::red);
        EXPECT_LT(QLineF(CentreOf(dot), project(Mark)).length(), 1.0);
        EXPECT_THAT(dot.size(), AllOf(Gt(15), Lt(400))) << "not the level that fits";
        EXPECT_TRUE(project(Mark).x() > 220 && project(Mark).y() < 130);
    }
}

INSTANTIATE_TEST_SUITE_P(Sources, GlobeImagery, Values("xyz", "tms", "gdal"));

TEST_F(GlobeWindow, UpCloseThePictureFollowsACameraThatMovesByMillimetres)
{
    configure({source("map", "tms", server.url("/tms/map.xml"))});
    ASSERT_TRUE(scene.addImageryLayer("map"));
    const QPointF first = CentreOf(PixelsOf(look(Mark, 5), Qt::red));
    const double pixel = 5 * std::tan(osg::DegreesToRadians(15.0)) / 150; // 9 mm
    for (int step = 1; step <= 4; ++step) {
        const GeoPoint north{Mark.longitude, Mark.latitude + step * pixel / 111033};
        const QPointF now = CentreOf(PixelsOf(look(north, 5), Qt::red));
        EXPECT_LT(QLineF(now, first + QPointF(0, step)).length(), 0.2);
    }
}

TEST_F(GlobeWindow, WithoutLayersTheGlobeIsRound)
{
    const QImage image = look({20, 0}, 3e7);
    const double radius = 150 * std::tan(std::asin(6.367e6 / 3.6378e7)) / std::tan(osg::PI / 12);
    EXPECT_NEAR(400 * 300 - PixelsOf(image, Sky, 20).size(), osg::PI * radius * radius, 400);
    EXPECT_FALSE(window.pickGeoPoint({10, 10}));
}

TEST_F(GlobeWindow, MountainsHaveNoCracksAndAPlainPictureNoSeams)
{
    scene.mapNode()->map().addLayer(std::make_shared<Mountains>());
    look(Mark, 6000, -25); // bare
    const TileServer plain(
        [](const QString&) { return TileServer::Answer{PlainTile(Qt::yellow)}; });
    configure({source("map", "xyz", plain.url("/{z}/{x}/{y}"))});
    ASSERT_TRUE(scene.addImageryLayer("map"));
    for (const double range : {2e5, 9e4, 4e4, 6000.0, 400.0, 10.0})
        EXPECT_EQ(PixelsOf(look(Mark, range, -25, range), Qt::yellow, 1).size(), 400 * 300)
            << range;
}

TEST_F(GlobeWindow, AnOrthophotoThatBeginsAtAFineLevelIsFoundOnTheWayDownFromOrbit)
{
    // As tools cut it: an area of some 3 km in levels 12 to 15, and nothing else.
    const Globe::GeoExtent area = {Mark.longitude - 0.017, Mark.latitude - 0.013,
                                   Mark.longitude + 0.015, Mark.latitude + 0.014};
    const auto hasTile = [&](const Globe::TileKey& key) {
        return key.level >= 12 && key.level <= 15 &&
               area.overlaps(key.extent(Globe::Profile::SphericalMercator));
    };
    const TileServer orthophoto([&](const QString& path) {
        const QStringList parts = path.chopped(4).split('/');
        return hasTile({parts[2].toInt(), parts[3].toInt(), parts[4].toInt()})
                   ? serveMarkedTiles(path)
                   : TileServer::Answer{{}, 404};
    });
    for (int level = 12; level <= 15; ++level) {
        const double column = std::ldexp((Mark.longitude + 180) / 360, level);
        const double row =
            std::ldexp(Globe::RowFraction(Globe::Profile::SphericalMercator, Mark.latitude), level);
        for (int i = 0; i < 49; ++i)
            if (const Globe::TileKey key{level, int(column) + i % 7 - 3, int(row) + i / 7 - 3};
                hasTile(key)) {
                const QString path =
                    QString("/xyz/%1/%2/%3.png").arg(key.level).arg(key.x).arg(key.y);
                home.write("tiles" + path, serveMarkedTiles(path).body);
            }
    }

    for (const QString& root : {orthophoto.url(), home.path("tiles")}) {
        configure({source("map", "xyz", root + "/xyz/{z}/{x}/{y}.png")});
        ASSERT_TRUE(scene.addImageryLayer("map"));
        for (const double range : {1e7, 1e6, 1e5, 2e4})
            look({Mark.longitude + range / 1e7, Mark.latitude}, range, -70);
        const QImage image = look(Mark, 5000, -70);
        EXPECT_LT(QLineF(CentreOf(PixelsOf(image, Qt::red)), project(Mark)).length(), 1.0);
        for (const double east : {-0.0135, 0.0135}) {
            const QColor color =
                image.pixelColor(project({Mark.longitude + east, Mark.latitude + 0.009}).toPoint());
            EXPECT_GT(color.green() - color.red(), 40) << "bare ground";
        }
        scene.removeLayer("map");
    }
    EXPECT_LT(orthophoto.paths().size(), 150);
}

TEST_F(GlobeWindow, SourcesAreStackedBlendedAndSentTheirHeaders)
{
    const TileServer colors([](const QString& path) {
        return TileServer::Answer{PlainTile(path.startsWith("/red") ? Qt::red : Qt::blue)};
    });
    QJsonObject labels = source("a_CIA", "xyz", colors.url("/red/{z}"));
    labels["opacity"] = 0.4;
    configure({labels, source("tianditu_img", "xyz", colors.url("/blue/{z}")),
               source("tianditu_ter", "xyz", "x"), source("upper", "XYZ", "x")},
              {{"referer", "https://mine.example"}});
    EXPECT_FALSE(scene.addVisibleImageryLayers());
    EXPECT_THAT(LayerNames(scene), ElementsAre("tianditu_img", "a_CIA"));
    const auto color = [&](double range) { return look(Mark, range).pixelColor(200, 150); };
    EXPECT_EQ(color(1e6), QColor(102, 0, 153));

    EXPECT_TRUE(scene.applyLayerOrder({"tianditu_img", "unknown", "a_CIA"}));
    EXPECT_EQ(color(1e6), QColor(Qt::blue));
    EXPECT_TRUE(scene.setLayerVisible("a_CIA", false));
    color(1e4);
    EXPECT_THAT(colors.lastRequest(), AllOf(HasSubstr("Referer: https://mine.example"),
                                            HasSubstr("AppleWebKit/537.36\r\n")));
    EXPECT_TRUE(scene.removeLayer("tianditu_img"));
    EXPECT_GT(color(1e4).green(), 100) << "bare ground";
}

TEST_F(GlobeWindow, NoLinesShowWhereTilesOfBareGroundMeet)
{
    scene.mapNode()->map().addLayer(std::make_shared<Dunes>());
    const QImage image = look(Mark, 30000);
    // Light and shade change evenly, along rows as well as columns.
    int sharpest = 0;
    const auto at = [&](int x, int y) { return image.pixelColor(x, y).green(); };
    for (int x = 2; x < 398; ++x)
        for (int y = 2; y < 298; ++y)
            sharpest = std::max({sharpest, std::abs(at(x + 1, y) + at(x - 1, y) - 2 * at(x, y)),
                                 std::abs(at(x, y + 1) + at(x, y - 1) - 2 * at(x, y))});
    EXPECT_LE(sharpest, 3);
}

TEST_F(GlobeWindow, TheMousePansRotatesZoomsAndReportsWhatItIsOver)
{
    look(Mark, 1000, -90, 30);
    drag(Qt::LeftButton, {200, 150}, {260, 110});
    EXPECT_LT(QLineF(project(Mark), {260, 110}).length(), 0.5);

    for (int i = 0; i < 20; ++i) { // as a touchpad sends one notch
        QWheelEvent wheel({9, 9}, {9, 9}, {}, {0, 6}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&window, &wheel);
    }
    drag(Qt::MiddleButton, {200, 280}, {250, 10});
    EXPECT_NEAR(camera->viewpoint().range, 800, 1e-9);
    EXPECT_NEAR(camera->viewpoint().heading, 60, 1e-3);
    EXPECT_NEAR(camera->viewpoint().pitch, -9, 1e-3);
    drag(Qt::MiddleButton, {200, 280}, {200, 200});
    EXPECT_NEAR(camera->viewpoint().pitch, -9, 1e-3) << "it would look up";

    GlobeCursor cursor;
    window.setCursorCallback([&](const GlobeCursor& now) { cursor = now; });
    mouse(QEvent::MouseMove, project(Mark));
    EXPECT_TRUE(cursor.valid);
    EXPECT_NEAR(cursor.position.longitude, Mark.longitude, 1e-7);
    EXPECT_NEAR(cursor.position.latitude, Mark.latitude, 1e-7);
    EXPECT_NEAR(cursor.eyeHeight, 125.2, 0.1);
    mouse(QEvent::MouseMove, {200, 20});
    EXPECT_FALSE(cursor.valid) << "the sky";
    EXPECT_EQ(cursor.position, GeoPoint());
    EXPECT_TRUE(window.visibleGeoExtent().overlaps({116.39, 39.90, 116.40, 39.91}));

    // A resting mouse gets what a move would give.
    mouse(QEvent::MouseMove, {230, 170});
    const auto isRight = [&] {
        window.captureImage();
        const auto hit = window.pickGeoPoint({230, 170});
        return hit && cursor.position == *hit;
    };
    look({100, 30}, 5e5);
    EXPECT_TRUE(waitUntil(isRight));
    EXPECT_NEAR(cursor.position.longitude, 100, 1);
    scene.mapNode()->map().addLayer(std::make_shared<Mountains>());
    look({100, 30}, 3000);
    EXPECT_TRUE(waitUntil([&] { return isRight() && cursor.position.height > 3600; }));

    drag(Qt::MiddleButton, {200, 10}, {200, 290});
    drag(Qt::MiddleButton, {200, 10}, {200, 290});
    EXPECT_EQ(camera->viewpoint().pitch, -90) << "the globe would be upside down";
}

TEST_F(GlobeWindow, TheOverlayLiesOnTheTerrainAndIsNotPicked)
{
    const auto at = [](double east, double north) {
        return osg::Vec3d(Mark.longitude + east, Mark.latitude + north, 0);
    };
    const std::vector<osg::Vec3d> longLine = {at(-3, 0.005), at(3, -0.07)};
    scene.setConstraintLines(
        {.features = {.points = {at(0, 0), {500000, 3400000, 0}},
                      .polylines = {longLine},
                      .rings = {{at(-0.01, -0.005), at(0.01, -0.005), at(0, 0.008)}},
                      .labels = {{"Point 1", at(0, 0.002)}, {"Far side", {-63.6, -39.9, 0}}}},
         .drawingPath = {at(-0.015, 0), at(-0.015, 0.005)}});
    scene.setConstraintCursor(at(0.015, 0), true);
    scene.mapNode()->map().addLayer(std::make_shared<Mountains>());
    const QImage image = look(Mark, 5000, -60);

    const auto pixels = [&](double red, double green, double blue) {
        return PixelsOf(image, QColor::fromRgbF(red, green, blue), 3);
    };
    EXPECT_NEAR(pixels(0, 0.85, 1).size(), 14 * 14, 50);
    EXPECT_LT(QLineF(CentreOf(pixels(0, 0.85, 1)), {200, 150}).length(), 1);
    EXPECT_GT(CentreOf(pixels(1, 0.55, 0)).x(), 320);
    EXPECT_GT(pixels(1, 0.88, 0.08).size(), 60);
    EXPECT_GT(pixels(0.25, 0.85, 0.55).size(), 700);
    EXPECT_NEAR(window.pickGeoPoint({200, 150})->height,
                scene.mapNode()->terrain().heightAt(Mark.longitude, Mark.latitude), 0.01);

    // The middle of a line of 500 km, whose chord lies 5 km deep. A name's outline would hide a
    // bit.
    scene.setConstraintLines({.features = {.polylines = {longLine}}});
    const GeoPoint middle = *Globe::ToGeographic(Globe::AlongNormal(
        (Globe::UpAt(113.391234, 39.912654) + Globe::UpAt(119.391234, 39.837654)) / 2, 0));
    QSet<int> columns;
    for (const QPointF pixel : PixelsOf(look({middle.longitude, middle.latitude}, 20000), Qt::red))
        columns << int(pixel.x());
    EXPECT_GT(columns.size(), 370);
}

TEST_F(GlobeWindow, AFeatureOnTheFarSideNeitherShowsNorCutsTheGroundAway)
{
    const osg::Vec3d opposite(Mark.longitude - 180, -Mark.latitude, 0);
    const QImage bare[] = {look(Mark, 5), look(Mark, 3e7)};
    scene.setConstraintLines({.features = {.points = {opposite, {Mark.longitude + 170, 0, 0}},
                                           .labels = {{"Far side", opposite}}}});
    EXPECT_TRUE(look(Mark, 5) == bare[0]);
    EXPECT_TRUE(look(Mark, 3e7) == bare[1]);
}

TEST_F(GlobeWindow, ZoomsToExtentsAndToModelsWhichArePicked)
{
    QString error;
    EXPECT_FALSE(ZoomToLayerExtent(&window, {}, "a", &error));
    EXPECT_EQ(error, "图层范围无效，无法缩放至图层位置：a");
    EXPECT_FALSE(ZoomToLayerExtent(&window, {5e5, 3e6, 6e5, 4e6}, "a", &error));
    ASSERT_TRUE(ZoomToLayerExtent(&window, {100, -5, 110, 5}, "a"));
    SettledImage(window, scene);
    EXPECT_NEAR(camera->viewpoint().range, 2823834, 1);
    EXPECT_EQ(camera->viewpoint().focalPoint, (GeoPoint{105, 0, 0}));

    const osg::ref_ptr model = new Globe::GeoTransform;
    ASSERT_TRUE(model->setPosition({100, 30, 1200}));
    model->addChild(new osg::ShapeDrawable(new osg::Box({}, 100, 100, 20)));
    window.modelRoot().addChild(model);
    ASSERT_TRUE(ZoomToNodeBound(&window, model, "b"));
    SettledImage(window, scene);
    EXPECT_EQ(camera->viewpoint().range, 300);
    EXPECT_NEAR(window.pickGeoPoint({200, 150})->height, 1210, 0.01);
}

TEST_F(GlobeWindow, WhatHasNoHeightLiesOnAModel)
{
    const osg::ref_ptr model = new Globe::GeoTransform;
    ASSERT_TRUE(model->setPosition({100, 30, 1200}));
    model->addChild(new osg::ShapeDrawable(new osg::Box({}, 100, 100, 20)));
    window.modelRoot().addChild(model);
    scene.setModels(window.modelRoot());
    scene.setConstraintLines({.features = {.points = {{100, 30, 0}}}});
    const auto point = [&] {
        return CentreOf(PixelsOf(look({100, 30, 1212}, 300, -45), QColor::fromRgbF(0, 0.85, 1)));
    };
    EXPECT_LT(QLineF(point(), {200, 150}).length(), 2);

    model->removeChildren(0, 1);
    model->addChild(new osg::ShapeDrawable(new osg::Box({0, 0, 50}, 100, 100, 20)));
    scene.setModels(window.modelRoot());
    EXPECT_NEAR(point().y(), project({100, 30, 1262}).y(), 2);
    scene.setConstraintLines({.aboveGround = {.points = {{100, 30, 10}}}});
    EXPECT_NEAR(point().y(), project({100, 30, 1272}).y(), 2);
}

TEST_F(GlobeWindow, LevelAndNearestDistanceFollowWindowAndImagery)
{
    window.resize(400, 1000);
    camera->setViewpoint({.range = 10000});
    EXPECT_EQ(GlobeTileLevel(window), 12);
    configure({source("map", "xyz", "x")});
    UpdateGlobeMinimumDistance(window);
    EXPECT_NEAR(camera->nearestDistance(), 111.4, 0.05);
    ImagerySourceManager::instance().setSourceVisible("map", false);
    UpdateGlobeMinimumDistance(window);
    EXPECT_EQ(camera->nearestDistance(), 5);
}

TEST_F(GlobeWindow, EachChangeIsShownAndNothingElseIsDrawn)
{
    window.show();
    const auto frames = [&] { return window.viewer()->getFrameStamp()->getFrameNumber(); };
    const auto rests = [&] {
        return waitUntil([&] {
            const unsigned before = frames();
            QTest::qWait(300);
            return frames() == before;
        });
    };
    const auto onScreen = [&](const QColor& color) {
        const QImage seen = window.screen()->grabWindow(window.winId()).toImage();
        return !PixelsOf(seen, color, 10).isEmpty();
    };
    const QColor point = QColor::fromRgbF(0, 0.85, 1), cursor = QColor::fromRgbF(1, 0.55, 0);
    Globe::Map& map = scene.mapNode()->map();
    const auto pictures = std::make_shared<Globe::XYZImageLayer>(
        Globe::TileSourceOptions{server.url("/xyz/{z}/{x}/{y}.png")});
    const osg::Vec3d place(Mark.longitude, Mark.latitude, 0),
        beside = place + osg::Vec3d(0.003, 0, 0);

    const struct {
        const char* what;
        std::function<void()> change;
        std::function<bool()> isShown;
    } cases[] = {
        {"camera", [&] { camera->setViewpoint({.focalPoint = Mark, .range = 3000}); },
         [&] { return !onScreen(Sky); }},
        {"drawing", [&] { scene.setConstraintLines({.features = {.points = {place}}}); },
         [&] { return onScreen(point); }},
        {"cursor", [&] { scene.setConstraintCursor(beside, true); },
         [&] { return onScreen(cursor); }},
        {"cursor gone", [&] { scene.setConstraintCursor(beside, false); },
         [&] { return !onScreen(cursor); }},
        {"layer", [&] { map.addLayer(pictures); },
         [&] {
             return onScreen({90, 190, 90});
         }},
        {"layer hidden", [&] { pictures->setVisible(false); },
         [&] {
             return !onScreen({90, 190, 90});
         }},
        {"terrain", [&] { map.addLayer(std::make_shared<Mountains>()); },
         [&] { return camera->viewpoint().focalPoint.height > 3000; }},
        {"flight", [&] { camera->setViewpoint({.range = 5e7}, 0.5); },
         [&] { return onScreen(Sky); }},
    };
    for (const auto& [what, change, isShown] : cases) {
        ASSERT_TRUE(rests()) << what;
        change();
        EXPECT_TRUE(waitUntil(isShown)) << what;
    }
}

TEST_F(GlobeWindow, FramesSlowDownAtRestAndSpeedUpWithInput)
{
    window.show();
    ASSERT_TRUE(waitUntil([&] { return window.frameIntervalMs() == 80; }));
    EXPECT_GT(window.framesPerSecond(), 0);
    mouse(QEvent::MouseMove, {5, 5});
    EXPECT_EQ(window.frameIntervalMs(), 80);
    mouse(QEvent::MouseButtonPress, {5, 5}, Qt::LeftButton);
    EXPECT_EQ(window.frameIntervalMs(), 16);
}

} // namespace

#include "DialogDriver.h"
#include "camera/EarthManipulator.h"
#include "camera/GlobeCamera.h"
#include "globe/TileServer.h"
#include "map/TileLayers.h"
#include "net/HttpClient.h"

#include <QScopeGuard>
#include <gmock/gmock.h>

#include <thread>

using namespace Globe;
using namespace JqTest;
using namespace testing;
using namespace std::chrono_literals;

namespace {

/// Level ground, at the height that a function gives for the tile; NaN declines it.
struct ScriptedElevation : ElevationLayer {
    using Script = std::function<float(const TileKey&, TileRequest&)>;

    ScriptedElevation(Script given, bool isOnServer, const Coverage& has)
        : script(std::move(given)), online(isOnServer)
    {
        setCoverage(has);
    }

    bool isOnline() const override { return online; }
    Status openImplementation() override { return {}; }
    GeoHeightField createHeightFieldImplementation(const TileKey& key,
                                                   TileRequest& request) override
    {
        const float height = script(key, request);
        return std::isnan(height)
                   ? GeoHeightField()
                   : GeoHeightField(GeoHeightField::allocate(5, height), key.extent());
    }

    Script script;
    bool online;
};

ScriptedElevation::Script Level(float height)
{
    return [height](const TileKey&, TileRequest&) { return height; };
}

/// A terrain and its camera in a window of 1600 x 1000, without any drawing.
class TerrainTest : public Test {
protected:
    TerrainTest()
    {
        camera->setTerrain(terrain);
        camera->setViewpoint({.focalPoint = {116.4, 39.9}, .range = 500});
    }
    ~TerrainTest() override
    {
        EXPECT_TRUE(waitUntil([&] { return terrain->cancelJobs(); }));
    }

    std::shared_ptr<Layer> add(ScriptedElevation::Script script, bool online = false,
                               const Coverage& coverage = {})
    {
        map->addLayer(std::make_shared<ScriptedElevation>(script, online, coverage));
        return map->layers().back();
    }

    void frame()
    {
        camera->advance(0);
        terrain->update(camera->getInverseMatrix(), projection, 1000);
    }

    bool framesUntil(const std::function<bool()>& condition)
    {
        return waitUntil([&] {
            frame();
            return condition();
        });
    }

    void settle()
    {
        ASSERT_TRUE(framesUntil([&] { return terrain->isSettled(); }));
    }

    double height() const { return terrain->heightAt(116.4, 39.9); }

    std::optional<GeoPoint> pick(double x, double y)
    {
        const osg::ref_ptr view = new osg::Camera;
        view->setProjectionMatrix(projection);
        view->setViewMatrix(camera->getInverseMatrix());
        view->addChild(terrain);
        return PickAt(*view, x, y);
    }

    osg::Matrixd projection = osg::Matrixd::perspective(30, 1.6, 1, 1e8);
    std::shared_ptr<Map> map = std::make_shared<Map>();
    osg::ref_ptr<Terrain> terrain = new Terrain(map, {20ms, 100ms});
    osg::ref_ptr<EarthManipulator> camera = new EarthManipulator;
};

TEST_F(TerrainTest, FewTilesCoverEveryViewFromTheFirstFrameOn)
{
    const Viewpoint views[] = {
        {"orbit", {116, 40}, 0, -90, 5e6},       {"street", {116.4, 39.9}, 0, -90, 5},
        {"date line", {180, -17}, 30, -45, 2e5}, {"pole", {0, 89.9}, 0, -90, 3e4},
        {"slant", {87, 28}, 200, -17, 300},      {"arctic", {20, 80}, 0, -60, 1e4},
    };
    for (const Viewpoint& view : views) {
        SCOPED_TRACE(view.name.toStdString());
        camera->setViewpoint(view);
        frame();
        EXPECT_THAT(terrain->chosenTiles().size(), AllOf(Ge(2), Le(300)));
        EXPECT_LE(terrain->residentTileCount(), 1000);
        for (double x = -0.999; x < 1; x += 0.222)
            for (double y = -0.999; y < 1; y += 0.222)
                ASSERT_TRUE(pick(x, y)) << x << " " << y;
    }
}

TEST_F(TerrainTest, NothingBehindTheHorizonIsChosenAndTheSkyIsNotPicked)
{
    camera->setViewpoint({.focalPoint = {116.4, 39.9}, .pitch = -3, .range = 1000});
    frame();
    for (const TileKey& key : terrain->chosenTiles())
        EXPECT_TRUE(key.extent().overlaps({112, 39, 121, 42}));
    EXPECT_FALSE(pick(0, 0.5));
    EXPECT_TRUE(pick(0, -0.5));
}

TEST_F(TerrainTest, FollowsTheLayerStackWithLocalLayersFirst)
{
    const auto lower = add(Level(100), false, {.maxLevel = 8});
    const auto upper = add(Level(200));
    add(Level(300), true);
    const auto expectHeight = [&](double expected) {
        settle();
        EXPECT_EQ(height(), expected);
        EXPECT_EQ(terrain->heightAt(116.3, 39.9), expected) << "out of view";
    };
    expectHeight(200);
    map->moveLayer(upper.get(), 0);
    expectHeight(100);
    lower->setVisible(false);
    expectHeight(200);
    map->removeLayer(upper.get());
    expectHeight(300);
    map->layers().back()->close();
    expectHeight(0);
}

TEST_F(TerrainTest, LiftsTheCameraOntoAPlateauThatAppearsOnlyAtLevelTen)
{
    add(
        [](const TileKey& key, TileRequest&) {
            return key.level < 10 ? 0 : key.level < 14 ? 5000 : NAN;
        },
        true);
    camera->setViewpoint({.focalPoint = {116.4, 39.9}, .pitch = -20, .range = 300});
    settle();
    EXPECT_EQ(camera->viewpoint().focalPoint.height, 5000);
    for (const double x : {-0.99, 0.0, 0.99})
        for (const double y : {-0.99, 0.0, 0.99})
            EXPECT_EQ(pick(x, y).value_or(GeoPoint()).height, 5000) << x << " " << y;
}

TEST_F(TerrainTest, FindsASmallSurveyHighUpThatHasNoCoarseTiles)
{
    add(Level(4000), false,
        {.minLevel = 16, .extent = {116.398, 39.898, 116.402, 39.902}, .heights = {{4000, 4000}}});
    camera->setViewpoint({.focalPoint = {116.4, 39.9, 4000}, .pitch = -40, .range = 300});
    settle();
    EXPECT_EQ(pick(0, 0).value_or(GeoPoint()).height, 4000);
}

TEST_F(TerrainTest, AsksAgainAfterADeclineOrAFailureButNotBelowAMissingTile)
{
    std::atomic<int> asked[DeepestLevel] = {};
    camera->setViewpoint({.focalPoint = {116.4, 39.9}, .range = 5});
    add(
        [&](const TileKey& key, TileRequest& request) -> float {
            const bool isFirst = asked[key.level]++ == 0;
            if (key.level == 4)
                request.outcome = Outcome::Missing;
            else if (key.level == 2 && isFirst)
                request.outcome = Outcome::Failed;
            return key.level == 4 || (key.level == 3 && isFirst) ? NAN : key.level;
        },
        true);
    ASSERT_TRUE(framesUntil([&] { return height() == 3 && terrain->isSettled(); }));
    std::this_thread::sleep_for(150ms);
    settle();
    EXPECT_THAT((std::vector<int>{asked[1], asked[2], asked[3], asked[4], asked[5]}),
                ElementsAre(1, 2, 2, 1, 0));

    terrain->invalidate(nullptr, {116, 39, 117, 40}, 3, 3);
    settle();
    EXPECT_THAT((std::vector<int>{asked[2], asked[3]}), ElementsAre(2, 3));
}

TEST_F(TerrainTest, ADeadServerHoldsUpNeitherOtherLayersNorTheEnd)
{
    HttpClient::configure({.timeout = 24h, .connectTimeout = 24h}); // only a cancel ends a request
    const auto restore = qScopeGuard([] { HttpClient::configure({}); });
    const TileServer dead([](const QString&) { return TileServer::Answer{{}, 0}; });
    const TileServer live([](const QString& path) {
        return path.section('/', 1, 1).toInt() < 6 ? TileServer::Answer{PlainTile(Qt::red)}
                                                   : TileServer::Answer{{}, 404};
    });
    map->addLayer(std::make_shared<XYZImageLayer>(TileSourceOptions{dead.url("/{z}/{x}/{y}")}));
    map->addLayer(std::make_shared<TMSImageLayer>(TileSourceOptions{dead.url("/map.xml")}));
    map->addLayer(std::make_shared<TMSElevationLayer>(TileSourceOptions{dead.url("/dem.xml")}));
    map->addLayer(std::make_shared<XYZImageLayer>(TileSourceOptions{live.url("/{z}/{x}/{y}")}));
    add(Level(70));
    ASSERT_TRUE(framesUntil([&] {
        return height() == 70 && live.paths().contains("/6/52/24") && dead.paths().size() >= 3;
    }));
    for (int i = 0; i < 20; ++i) {
        frame();
        std::this_thread::sleep_for(2ms);
    }
    EXPECT_THAT(live.paths().filter("/7/"), IsEmpty());
    EXPECT_LE(dead.paths().size(), 4);
    EXPECT_TRUE(waitUntil([&] { return terrain->cancelJobs(); }));
}

TEST_F(TerrainTest, AServerThatHasNothingGetsDozensOfRequestsRatherThanHundreds)
{
    const TileServer empty([](const QString&) { return TileServer::Answer{{}, 404}; });
    map->addLayer(std::make_shared<XYZImageLayer>(TileSourceOptions{empty.url("/{z}/{x}/{y}")}));
    for (double range = 1e7; range > 300; range *= 0.6) {
        camera->setViewpoint({.focalPoint = {116.4, 39.9}, .pitch = -70, .range = range});
        settle();
    }
    EXPECT_THAT(empty.paths().filter("/16/"), Not(IsEmpty()));
    EXPECT_LT(empty.paths().size(), 90);
}

TEST_F(TerrainTest, TheEyeStaysAboveARidgeBehindIt)
{
    add([](const TileKey& key, TileRequest&) { return key.extent().north < 39.897 ? 400 : 0; });
    camera->setViewpoint({.focalPoint = {116.4, 39.9}, .pitch = -5, .range = 2000});
    settle();
    EXPECT_THAT(ToGeographic(camera->getMatrix().getTrans())->height, AllOf(Ge(402), Le(412)));
}

TEST_F(TerrainTest, AFlightTakesTheShortWayAndTheLogarithmOfTheRange)
{
    camera->setViewpoint({.focalPoint = {170, 10}, .heading = 350, .range = 1e6});
    camera->setViewpoint({"goal", {-170, 20}, 30, -60, 100}, 2);
    camera->advance(50);
    camera->advance(51);
    EXPECT_NEAR(camera->viewpoint().range, 1e4, 1e-6);
    EXPECT_NEAR(camera->viewpoint().heading, 10, 1e-9);
    EXPECT_GE(std::abs(camera->viewpoint().focalPoint.longitude), 170);
    camera->advance(52);
    EXPECT_FALSE(camera->isFlying());
    EXPECT_EQ(camera->viewpoint().focalPoint, (GeoPoint{-170, 20, 0}));
}

} // namespace

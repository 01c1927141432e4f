#include "TestFiles.h"
#include "globe/TileServer.h"
#include "map/GdalRasters.h"
#include "map/Map.h"
#include "map/TileLayers.h"

#include <gdal_priv.h>
#include <gmock/gmock.h>

#include <thread>

using namespace Globe;
using namespace JqTest;
using namespace testing;

namespace {

using Answer = TileServer::Answer;

/// One band, north up.
void WriteTiff(const QString& path, GDALDataType type, int size, std::array<double, 6> grid,
               int epsg, const std::function<float(int x, int y)>& value)
{
    GDALAllRegister();
    const GDALDatasetUniquePtr file(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
        path.toUtf8(), size, size, 1, type, nullptr));
    file->SetGeoTransform(grid.data());
    if (OGRSpatialReference system; epsg && system.importFromEPSG(epsg) == OGRERR_NONE)
        file->SetSpatialRef(&system);
    std::vector<float> samples;
    for (int i = 0; i < size * size; ++i)
        samples.push_back(value(i % size, i / size));
    file->GetRasterBand(1)->SetNoDataValue(0);
    ASSERT_EQ(file->GetRasterBand(1)->RasterIO(GF_Write, 0, 0, size, size, samples.data(), size,
                                               size, GDT_Float32, 0, 0),
              CE_None);
}

TEST(HttpClient, SendsHeadersAndGivesUpOnSilenceSizeAndCancel)
{
    const TileServer server([](const QString& path) {
        return path == "/silent" ? Answer{{}, 0} : Answer{QByteArray(100000, 'x')};
    });
    HttpClient::configure({.userAgent = "Agent/1"});
    const HttpResponse good = HttpClient::get({server.url("/a"), {{"Referer", ""}, {"X-A", "b"}}});
    EXPECT_TRUE(good.ok);
    EXPECT_EQ(good.body.size(), 100000);
    EXPECT_THAT(server.lastRequest(), AllOf(HasSubstr("User-Agent: Agent/1"), HasSubstr("X-A: b"),
                                            Not(HasSubstr("Referer"))));

    EXPECT_EQ(HttpClient::get({server.url("/a"), {}, 99999}).message, "Response too large");
    const auto hasArrived = [&] { return server.paths().contains("/silent"); };
    EXPECT_EQ(HttpClient::get({server.url("/silent")}, hasArrived).message, "Canceled");
    const std::chrono::milliseconds shortly(50);
    EXPECT_EQ(HttpClient::get({.url = server.url("/silent"), .patience = shortly}).message,
              "No answer yet");
    HttpClient::configure({.timeout = shortly});
    EXPECT_EQ(HttpClient::get({server.url("/silent")}).message, "Request timed out");
    HttpClient::configure({});
}

TEST(HttpClient, ALineThatHangsHoldsUpNoOther)
{
    const TileServer server([](const QString& path) {
        return path == "/silent" ? Answer{{}, 0} : Answer{"a"};
    });
    std::atomic<bool> isOver = false;
    std::vector<std::jthread> hanging;
    for (int i = 0; i < 8; ++i)
        hanging.emplace_back([&] {
            HttpClient::get({.url = server.url("/silent"), .line = "a"},
                            [&] { return isOver.load(); });
        });
    while (server.paths().size() < 6)
        std::this_thread::yield();
    EXPECT_TRUE(
        HttpClient::get({.url = server.url("/b"), .patience = std::chrono::seconds(9), .line = "b"})
            .ok);
    isOver = true;
}

TEST(XYZImageLayer, CachesOnlyWhatDecodesAndKeepsTheTokenOffTheDisk)
{
    std::atomic<bool> isDown = false;
    const TileServer server([&](const QString& path) {
        return isDown                   ? Answer{{}, 503}
               : path.startsWith("/1/") ? Answer{PlainTile(Qt::red)}
               : path.startsWith("/2/") ? Answer{"<html>quota exceeded</html>"}
               : path.startsWith("/3/") ? Answer{{}, 404}
                                        : Answer{{}, 503};
    });
    const TempFolder cache;
    const auto ask = [&](int level) {
        XYZImageLayer layer({server.url("/{z}/{x}/{y}?tk=secret"), {}, {}, cache.path()});
        TileRequest request;
        const QImage image = layer.createImage({level, 1, 0}, request);
        EXPECT_EQ(image.isNull(), request.outcome != Outcome::Answered);
        return request.outcome;
    };
    EXPECT_THAT((std::vector{ask(1), ask(2), ask(3), ask(4), ask(1)}),
                ElementsAre(Outcome::Answered, Outcome::Failed, Outcome::Missing, Outcome::Failed,
                            Outcome::Answered));
    EXPECT_EQ(server.paths().count("/1/1/0?tk=secret"), 1);
    EXPECT_EQ(cache.files().size(), 2) << "the picture, and that there is none at level 3";
    EXPECT_THAT(cache.files().filter("secret"), IsEmpty());
    isDown = true;
    EXPECT_THAT((std::vector{ask(1), ask(2), ask(3)}),
                ElementsAre(Outcome::Answered, Outcome::Failed, Outcome::Missing));
}

/// As if all of it had come that long ago.
void Age(const TempFolder& cache, std::chrono::seconds age)
{
    for (const QString& name : cache.files()) {
        QFile file(cache.path(name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(-age.count()),
                                     QFileDevice::FileModificationTime));
    }
}

QColor ColorAfterRestart(const TileServer& server, const TempFolder& cache, int column = 0)
{
    XYZImageLayer layer({server.url("/{z}/{x}/{y}"), {}, {}, cache.path()});
    TileRequest request;
    const QImage image = layer.createImage({1, column, 0}, request);
    return image.isNull() ? QColor() : image.pixelColor(0, 0);
}

TEST(XYZImageLayer, RenewsATileWhenTheServersTermsOrHalfADayHavePassed)
{
    using namespace std::chrono_literals;
    const QByteArray date = "Date: Sun, 06 Nov 1994 08:00:00 GMT\r\n";
    const struct {
        QByteArray terms;
        std::chrono::seconds age;
        bool isRenewed;
    } cases[] = {
        {"", 11h, false},
        {"", 13h, true},
        {"", -1h, true}, // the clock has been set back
        {"Cache-Control: no-cache\r\n", 0s, true},
        {"cache-control: public, max-age=60\r\n", 50s, false},
        {"Cache-Control: public, max-age=60\r\nAge: 20\r\n", 50s, true},
        {"Cache-Control: max-age=864000\r\nExpires: 0\r\n", 24h, false},
        {date + "Expires: Sun, 06 Nov 1994 09:00:00 GMT\r\n", 50min, false},
        {date + "Expires: Sun, 06 Nov 1994 09:00:00 GMT\r\n", 70min, true},
        {"Expires: 0\r\n", 0s, true},
    };
    for (const auto& [terms, age, isRenewed] : cases) {
        std::atomic<bool> isRepublished = false;
        const TileServer server([&](const QString&) {
            return Answer{PlainTile(isRepublished ? Qt::blue : Qt::red), 200, terms};
        });
        const TempFolder cache;
        EXPECT_EQ(ColorAfterRestart(server, cache), Qt::red);
        isRepublished = true;
        Age(cache, age);
        EXPECT_EQ(ColorAfterRestart(server, cache), isRenewed ? Qt::blue : Qt::red)
            << terms.toStdString() << age.count();
    }
}

TEST(XYZImageLayer, RenewsATileWhoseSuccessorHasAnOlderDate)
{
    const TileServer* self = nullptr;
    const TileServer server([&](const QString&) {
        // Simple servers take any file that is older than the date for an unchanged one.
        const bool isAskedByDate =
            self->lastRequest().find("If-Modified-Since") != std::string::npos;
        return isAskedByDate ? Answer{{}, 304}
                             : Answer{PlainTile(self->paths().size() > 1 ? Qt::blue : Qt::red), 200,
                                      "Last-Modified: Sun, 06 Nov 1994 08:49:37 GMT\r\n"};
    });
    self = &server;
    const TempFolder cache;
    EXPECT_EQ(ColorAfterRestart(server, cache), Qt::red);
    Age(cache, std::chrono::hours(13));
    EXPECT_EQ(ColorAfterRestart(server, cache), Qt::blue);
}

TEST(XYZImageLayer, KeepsATileThatIsUnchangedOrWhoseServerGivesNone)
{
    std::atomic<int> code = 200;
    const TileServer server([&](const QString&) {
        return Answer{code == 200 ? PlainTile(Qt::red) : QByteArray(), code,
                      "ETag: \"a1\"\r\nLast-Modified: Sun, 06 Nov 1994 08:49:37 GMT\r\n"};
    });
    const TempFolder cache;
    const auto isKept = [&](int column) {
        return ColorAfterRestart(server, cache, column) == Qt::red;
    };
    EXPECT_TRUE(isKept(0) && isKept(1));
    HttpClient::configure({.timeout = std::chrono::milliseconds(500)});
    Age(cache, std::chrono::hours(13));
    for (const int failure : {503, 403, 0, 304}) {
        code = failure;
        EXPECT_TRUE(isKept(0)) << failure;
        EXPECT_THAT(server.lastRequest(), HasSubstr("If-None-Match: \"a1\""));
    }
    const qsizetype asked = server.paths().size();
    EXPECT_TRUE(isKept(0));
    EXPECT_EQ(server.paths().size(), asked) << "its time begins anew with a 304";

    code = 0;
    XYZImageLayer layer({server.url("/{z}/{x}/{y}"), {}, {}, cache.path()});
    Age(cache, std::chrono::hours(13));
    for (const int column : {0, 1}) {
        TileRequest request;
        EXPECT_FALSE(layer.createImage({1, column, 0}, request).isNull());
    }
    EXPECT_EQ(server.paths().size(), asked + 1) << "a silent server holds up one tile, not each";
    code = 404;
    EXPECT_FALSE(isKept(0)) << "the server has taken it away";
    HttpClient::configure({});
}

TEST(TileMap, FindsLevelsByPixelSizeAndNeverLeadsFromTheWebToAFile)
{
    const auto map = TileMap::parse(
        "<TileMap><SRS>EPSG:4326</SRS><BoundingBox minx='100' miny='20' maxx='110' maxy='30'/>"
        "<TileFormat width='256' extension='jpg'/><TileSets>"
        "<TileSet href='a' units-per-pixel='0.087890625' order='0'/>"
        "<TileSet href='file:///etc' units-per-pixel='0.0439453125' order='1'/></TileSets></TileMap>",
        "http://host/tms/layer?key=1", {});
    ASSERT_TRUE(map);
    EXPECT_EQ(map->coverage.extent, (GeoExtent{100, 20, 110, 30}));
    EXPECT_EQ(map->addressOf({3, 12, 2}), "http://host/tms/layer/a/12/5.jpg?key=1");
    EXPECT_EQ(map->coverage.maxLevel, 3);
    EXPECT_FALSE(TileMap::parse("<html/>", "http://host/", {}));
}

TEST(TMSElevationLayer, TurnsMercatorGridsIntoGeodeticOnes)
{
    const TempFolder folder;
    TMSElevationLayer layer({folder.path("map.xml")});
    EXPECT_EQ(layer.open().code, Status::ResourceUnavailable);
    folder.write("map.xml", MercatorTileMap(2, "tif"));
    // The north-eastern quarter of the world: 1 at its northern edge, 65 at the equator.
    WriteTiff(folder.write("1/1/1.tif", {}), GDT_Float32, 65, {0, 1, 0, 0, 0, -1}, 0,
              [](int x, int y) { return x == 64 ? 0 : y + 1; });
    ASSERT_TRUE(layer.open().isOk());

    TileRequest request;
    const GeoHeightField field = layer.createHeightFieldImplementation({0, 1, 0}, request);
    ASSERT_TRUE(field.isValid());
    EXPECT_NEAR(field.heightAt(90, 45), 65 - 64 * 0.881374 / osg::PI, 1e-3);
    EXPECT_TRUE(IsNoData(field.heightAt(180, 45)));
    EXPECT_TRUE(IsNoData(field.heightAt(90, -45)));
    EXPECT_FALSE(layer.createHeightFieldImplementation({0, 0, 0}, request).isValid());
    EXPECT_EQ(request.outcome, Outcome::Missing);
}

TEST(TMSElevationLayer, TakesTheHeightsOfAPictureForThoseOfItsPixelsMiddles)
{
    const TempFolder folder;
    WriteTiff(folder.write("1/1/1.tif", {}), GDT_Float32, 256, {0, 1, 0, 0, 0, -1}, 0,
              [](int x, int) { return x + 0.5; });
    TMSElevationLayer layer({folder.write("map.xml", MercatorTileMap(2, "tif"))});
    ASSERT_TRUE(layer.open().isOk());
    TileRequest request;
    const GeoHeightField field = layer.createHeightFieldImplementation({0, 1, 0}, request);
    ASSERT_TRUE(field.isValid());
    for (const double longitude : {22.5, 45.0, 135.0})
        EXPECT_NEAR(field.heightAt(longitude, 45), longitude * 256 / 180, 1e-3);
}

TEST(GDALImageLayer, WarpsAProjectedFileAndLeavesItsSurroundingsClear)
{
    // Its middle is at 117° east, 30° north. The north-east is bright, the south-west has no data.
    const TempFolder folder;
    WriteTiff(folder.path("a.tif"), GDT_Byte, 200, {499900, 1, 0, 3320213.398, 0, -1}, 4548,
              [](int x, int y) {
                  return x >= 100 && y < 100 ? 250 : x < 100 && y >= 100 ? 0 : 50;
              });
    GDALImageLayer layer(folder.path("a.tif"));
    ASSERT_TRUE(layer.open().isOk());
    const int level = layer.coverage()->maxLevel;
    const auto colorAt = [&](double east, double north) {
        const double x = std::ldexp((297 + east / 96486) / 180, level);
        const double y = std::ldexp((60 - north / 110852) / 180, level);
        TileRequest request;
        return layer.createImage({level, int(x), int(y)}, request)
            .pixelColor(int(std::fmod(x, 1) * 256), int(std::fmod(y, 1) * 256));
    };
    EXPECT_EQ(colorAt(1.5, 1.5), QColor(250, 250, 250));
    EXPECT_EQ(colorAt(-1.5, 1.5), QColor(50, 50, 50));
    EXPECT_EQ(colorAt(1.5, -1.5), QColor(50, 50, 50));
    EXPECT_EQ(colorAt(-1.5, -1.5).alpha(), 0);
    EXPECT_EQ(colorAt(-103, 50).alpha(), 0);

    WriteTiff(folder.path("b.tif"), GDT_Byte, 2, {0, 1, 0, 0, 0, -1}, 0,
              [](int, int) { return 1; });
    EXPECT_EQ(GDALImageLayer(folder.path("b.tif")).open().code, Status::ConfigurationError);
    EXPECT_EQ(GDALImageLayer(folder.path("c.tif")).open().code, Status::ResourceUnavailable);

    const QByteArray description = "<VRTDataset rasterXSize='200' rasterYSize='200'>"
                                   "<SRS>EPSG:4548</SRS>"
                                   "<GeoTransform>499900, 1, 0, 3320213, 0, -1</GeoTransform>"
                                   "<VRTRasterBand dataType='Byte' band='1'/></VRTDataset>";
    EXPECT_TRUE(GDALImageLayer(folder.write("d.vrt", description)).open().isOk());
    EXPECT_FALSE(GDALImageLayer(folder.write("d.tif", description)).open().isOk());
}

TEST(Map, ReadsOnlyAnEmptyMapElement)
{
    const TempFolder folder;
    EXPECT_TRUE(Map::read(folder.write("a", "<?xml version='1.0'?>\n<map name='x'> </map>")));
    for (const char* other : {"", "<kml/>", "<map>", "<map><image/></map>", "<map/><map/>"})
        EXPECT_FALSE(Map::read(folder.write("a", other))) << other;
}

} // namespace

#include "vector/BuildingExtractionService.h"

#include "TestFiles.h"
#include "raster/RasterFootprint.h"
#include "vector/ConstraintDxfWriter.h"
#include "vector/MadeUpVillage.h"

#include <gmock/gmock.h>
#include <ogrsf_frmts.h>

#include <random>

using namespace JqDomain;
using JqAlgorithm::Polyline;
using testing::EndsWith;

namespace {

/// The lines of a DXF file as GDAL reads them.
std::vector<Polyline> ReadDxf(const std::string& path)
{
    JqGdal::InitializeGdalOnce();
    const GDALDatasetUniquePtr dxf(GDALDataset::Open(path.c_str(), GDAL_OF_VECTOR));
    Require(dxf, "unreadable");
    std::vector<Polyline> lines;
    for (const auto& entity : *dxf->GetLayer(0)) {
        Polyline& line = lines.emplace_back();
        for (const OGRPoint& point : *entity->GetGeometryRef()->toLineString())
            line.push_back({point.getX(), point.getY(), point.getZ()});
    }
    return lines;
}

class BuildingExtraction : public testing::Test {
protected:
    BuildingExtractionResult Run(JqShared::CancelCallback canceled = {})
    {
        dsm.Write(request.dsmPath);
        return DeVozService::BuildingExtractionService::Extract(
            request, [&](const auto& report) { percents.push_back(report.percent); }, canceled);
    }

    JqTest::TempFolder folder;
    JqTest::TestRaster dsm = JqTest::VillageDsm();
    BuildingExtractionRequest request{.dsmPath = folder.utf8Path("dsm.tif"),
                                      .outputDxfPath = folder.utf8Path("村.dxf")};
    std::vector<int> percents;
};

} // namespace

TEST_F(BuildingExtraction, FindsTheVillageAndWritesItsDrawing)
{
    const auto result = Run();
    ASSERT_EQ(
        result.message,
        "建筑物提取完成，共检测到 3 栋建筑物、2 段围墙；未找到同目录 dom.tif，已使用 DSM 几何模式");
    EXPECT_EQ(percents, (std::vector{1, 5, 25, 35, 45, 55, 70, 85, 100}));
    const struct {
        unsigned corners;
        double area, height;
    } truth[] = {{4, 192.56, 6}, {6, 291.3, 9}, {4, 199.0, 12.65}};
    const auto drawn = ReadDxf(request.outputDxfPath);
    ASSERT_EQ(drawn.size(), 5u);
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(result.buildings[i].outline.size(), truth[i].corners + 1);
        EXPECT_NEAR(result.buildings[i].area, truth[i].area, 0.05);
        EXPECT_NEAR(result.buildings[i].topHeight, truth[i].height, 0.005);
        EXPECT_LT(JqAlgorithm::DirectedHausdorff(drawn[i], result.buildings[i].outline), 1e-6);
    }
    EXPECT_LT(JqAlgorithm::DistanceToPolyline({500010.125, 4399989.875}, drawn[0]), 1e-6);
    EXPECT_NEAR(JqAlgorithm::PlaneDistance(drawn[3][0], drawn[3][1]), 19, 0.6);
    EXPECT_NEAR(JqAlgorithm::PlaneDistance(drawn[4][0], drawn[4][1]), 19.25, 0.01);
}

TEST_F(BuildingExtraction, NoiseASlopeAndHolesChangeLittle)
{
    std::mt19937 random;
    dsm.noData = -9999.9;
    dsm.value = [&, clean = dsm.value](int x, int y, int) {
        return x > 380
                   ? -9999.9
                   : clean(x, y, 0) + x * 0.25 * 0.02 + std::normal_distribution(0.0, 0.03)(random);
    };
    const auto result = Run();
    ASSERT_EQ(result.buildingCount, 3) << result.message;
    for (int i = 0; const double area : {192.56, 291.3, 199.0})
        EXPECT_NEAR(result.buildings[i++].area, area, 0.5);
}

TEST_F(BuildingExtraction, ATurnedSurfaceGivesTheSameObjectsInTheirPlaces)
{
    constexpr double pixel = 0.25; // a corner between two pixels may fall on either
    const GeoTransform upright = dsm.geoTransform;
    const Polyline frame{
        {500005, 4399995}, {500040, 4399995}, {500040, 4399975}, {500005, 4399975}};
    for (const bool whole : {true, false}) {
        dsm.geoTransform = upright;
        request.polygon = whole ? Polyline() : frame;
        const auto expected = Run();
        ASSERT_EQ(expected.buildingCount, whole ? 3 : 1);
        for (const double degrees : {2.3, 35.0, 90.0, 200.0}) {
            SCOPED_TRACE(degrees);
            dsm.geoTransform = JqTest::TurnedGrid(500000, 4400000, 0.25, degrees);
            dsm.geoTransform[5] *= 1.00001; // as a move to another meridian leaves it
            const auto turned = [&](Polyline line) {
                for (CoordinatePoint& p : line) {
                    const auto [column, row] = JqAlgorithm::PixelAt(upright, p.x, p.y);
                    const auto [x, y] = ApplyGeoTransform(dsm.geoTransform, column, row);
                    p = {x, y};
                }
                return line;
            };
            request.polygon = whole ? Polyline() : turned(frame);
            const auto result = Run();
            ASSERT_EQ(result.message, expected.message);
            for (int i = 0; i < expected.buildingCount; ++i)
                EXPECT_LT(JqAlgorithm::DirectedHausdorff(result.buildings[i].outline,
                                                         turned(expected.buildings[i].outline)),
                          pixel);
            for (int i = 0; i < expected.wallCount; ++i)
                EXPECT_LT(JqAlgorithm::DirectedHausdorff(
                              Polyline{result.walls[i].start, result.walls[i].end},
                              turned({expected.walls[i].start, expected.walls[i].end})),
                          pixel);
        }
    }
}

TEST_F(BuildingExtraction, HolesWithoutANoDataValueAreLeftOutAndMentioned)
{
    dsm.value = [clean = dsm.value](int x, int y, int) {
        return x < 8 || x > 390 || (x > 150 && x < 170 && y > 200) ? -9999 : clean(x, y, 0);
    };
    dsm.noData = -9999;
    const auto tagged = Run();
    EXPECT_EQ(tagged.heightsNote, "");
    dsm.noData.reset();
    const auto untagged = Run();
    EXPECT_EQ(untagged.heightsNote, "文件没有标明无数据值，低于 -1000 m 的高程按无数据处理");
    EXPECT_EQ(untagged.message, tagged.message);
    ASSERT_EQ(untagged.buildingCount, 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(untagged.buildings[i].outline, tagged.buildings[i].outline);
}

TEST_F(BuildingExtraction, SlopesHaveNoFalseObjectsInTheWholeNorInAPart)
{
    using Ground = std::function<double(double x, double y, double slope)>;
    const std::pair<const char*, Ground> grounds[] = {
        {"even", [](double x, double y, double slope) { return slope * (0.8 * x + 0.6 * y); }},
        {"hill, the wall on its top",
         [](double x, double y, double slope) {
             return slope * 40 * std::exp(-(std::pow(x + 25, 2) + std::pow(y - 15, 2)) / 1250);
         }},
        {"terraced dome",
         [](double x, double y, double slope) {
             return -slope * 6 * std::floor((x * x + y * y) / 2 / 100 / 6);
         }},
        {"hollow",
         [](double x, double y, double slope) { return slope * (x * x + y * y) / 2 / 100; }},
        {"terraced", [](double x, double y,
                        double slope) { return slope * 6 * std::floor((0.6 * x - 0.8 * y) / 6); }},
    };
    for (const auto& [name, ground] : grounds) {
        for (const double slope : {0.05, 0.15}) {
            dsm.value = [&](int column, int row, int) {
                const double x = (column + 0.5) / 4 - 50, y = (row + 0.5) / 4 - 40;
                for (const auto& [east, south] : {std::pair{-25, -20}, {28, -15}, {5, 20}})
                    if (JqTest::InTurnedBox(x, y, east, south, 12, 9, 25))
                        return 105 + ground(east, south, slope);
                const double wall = JqTest::InTurnedBox(x, y, -25, 15, 18, 0.6, 65) ? 2 : 0;
                return 100 + wall + ground(x, y, slope);
            };
            for (const bool whole : {true, false}) {
                SCOPED_TRACE(testing::Message() << name << slope << whole);
                request.polygon.clear();
                if (!whole)
                    request.polygon = {
                        {500014, 4399990}, {500088, 4399990}, {500088, 4399930}, {500014, 4399930}};
                const auto result = Run();
                EXPECT_EQ(result.buildingCount, 3);
                EXPECT_EQ(result.wallCount, 1);
            }
        }
    }
}

TEST_F(BuildingExtraction, AHouseThatTheEdgeCutsIsFound)
{
    dsm.value = [](int x, int y, int) { return x > 350 && y > 290 ? 106 : 100; };
    EXPECT_EQ(Run().buildingCount, 1);
    dsm.value = [](int x, int y, int) { return x > 80 && x < 320 && y < 40 ? 112 : 100; };
    EXPECT_EQ(Run().buildingCount, 1);
}

TEST_F(BuildingExtraction, SoftEdgesAreNoWallsAndAWallReachesItsHouse)
{
    // From the first house eastwards, 1.8 m high.
    const auto height = [](double x, double y) {
        return x > 30 && x < 45 && y > 14 && y < 14.5 ? 1.8 : JqTest::VillageHeight(x, y);
    };
    dsm.value = [&](int column, int row, int) {
        double sum = 0, weights = 0;
        for (int v = -4; v <= 4; ++v) {
            for (int u = -4; u <= 4; ++u) {
                const double weight = std::exp(-(u * u + v * v) / (2 * 1.5 * 1.5));
                sum += weight * height((column + u + 0.5) / 4, (row + v + 0.5) / 4);
                weights += weight;
            }
        }
        return 100 + sum / weights;
    };
    const auto result = Run();
    ASSERT_EQ(result.wallCount, 3) << result.message;
    double nearest = 1e9;
    for (const auto& wall : result.walls)
        for (const auto& end : {wall.start, wall.end})
            nearest = std::min(nearest, std::hypot(end.x - 500030, end.y - 4399985.75));
    EXPECT_LT(nearest, 0.5);
}

TEST_F(BuildingExtraction, APolygonLimitsTheRunAndTheOrthophotoIsNoted)
{
    JqTest::TestRaster dom{.width = 400, .height = 320, .geoTransform = dsm.geoTransform};
    dom.Write(folder.utf8Path("DOM.TIF"));
    request.polygon = {{500002, 4399998}, {500040, 4399998}, {500040, 4399975}, {500002, 4399972}};
    EXPECT_EQ(
        Run().message,
        "建筑物提取完成，共检测到 1 栋建筑物、0 段围墙；已使用同目录 DOM 对小面积纹理杂乱目标复核");
    dom.width = 399;
    dom.Write(folder.utf8Path("DOM.TIF"));
    EXPECT_THAT(Run().message,
                EndsWith("同目录 DOM 与 DSM 的尺寸或网格不一致，已使用 DSM 几何模式"));
}

TEST_F(BuildingExtraction, BadInputGetsItsMessage)
{
    const struct {
        Polyline polygon;
        const char* message;
    } cases[] = {
        {{{0, 0}, {1, 1}}, "建筑物提取多边形至少需要 3 个点"},
        {{{0, 0}, {1, 1}, {NAN, 2}}, "建筑物提取多边形包含无效坐标"},
        {{{0, 0}, {1, 1}, {2, 2}}, "建筑物提取多边形面积无效"},
        {{{0, 0}, {1e300, 1}, {1, 2}}, "框选范围与 DSM 有效范围不相交或范围过小"},
        {{{499000, 4399001}, {500001, 4400999}, {499000, 4400999}},
         "提取多边形内没有可处理的 DSM 像元"},
    };
    for (const auto& c : cases) {
        request.polygon = c.polygon;
        EXPECT_EQ(Run().message, c.message);
    }
    dsm.epsg = 4490;
    request.polygon.clear();
    EXPECT_TRUE(Run().success) << "its numbers are metres";
    dsm.geoTransform = {117, 1e-6, 0, 39, 0, -1e-6};
    EXPECT_EQ(Run().message, "DSM 必须具有有效的投影坐标");
}

TEST_F(BuildingExtraction, CancelAndAFullDiskKeepTheOldDrawing)
{
    folder.write("村.dxf", "earlier");
    const auto canceled = Run([&] { return percents.size() == 2; });
    EXPECT_TRUE(canceled.canceled);
    EXPECT_EQ(canceled.message, "建筑物提取已取消");
    EXPECT_EQ(percents.back(), 5);
    {
        const JqTest::FullDisk disk(500);
        const auto full = DeVozService::BuildingExtractionService::Extract(request, {}, {});
        EXPECT_EQ(full.message, "DXF 文件写入失败：" + request.outputDxfPath);
    }
    EXPECT_EQ(folder.read("村.dxf"), "earlier");
}

TEST(ConstraintDxf, LinesReadBackWithTheirHeights)
{
    const JqTest::TempFolder folder;
    const Polyline open{{39500000.125, 3400000.5, -3}, {39500010, 3400000, 7.25}};
    const Polyline ring{{0, 0, 1}, {5, 0, 1}, {5, 5, 2}, {0, 0, 1}};
    ASSERT_TRUE(
        DeVozIO::WriteConstraintLinesDxf({open, {{1, 1, 1}}, ring}, folder.utf8Path("a.dxf")));
    EXPECT_EQ(ReadDxf(folder.utf8Path("a.dxf")), (std::vector{open, ring}));
    EXPECT_EQ(folder.read("a.dxf").count("VERTEX\r\n"), 5);
}

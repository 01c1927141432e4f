#include "TerrainConversionFixture.h"
#include "coordinates/MemoryT47ParameterFileRepository.h"
#include "raster/ElevationCoding.h"
#include "terrain/TerrainPackageFile.h"
#include "terrain/TerrainTileGrid.h"

#include <QFile>

using namespace DeVozIO;
using namespace JqDomain;
using namespace testing;
using Stage = TerrainConversionStage;

namespace {

/// Of a position in pixels from the raster's corner. Bilinear sampling reproduces it exactly.
double Slope(double x, double y)
{
    return 100 + 0.5 * x - 0.25 * y + x * y / 4096;
}

class TilePackageConversionTest : public TerrainConversionFixture {
protected:
    TilePackageConversionTest()
    {
        request.dataType = TerrainDataType::Int16Scaled;
        request.compression = TerrainCompression::Zstd;
        request.fineEncoding = true;
        request.projectionTransformMode = ProjectionTransformMode::StandardProjection;
        raster.value = [](int x, int y, int) { return Slope(x + 0.5, y + 0.5); };
    }

    /// Compares every height of every level with the slope, placed by PROJ alone; `origin` is the
    /// raster's corner in the system `epsg`.
    void ExpectSlope(int epsg, RasterPoint origin)
    {
        const auto result = Convert();
        ASSERT_TRUE(result.success) << result.message;
        OGRSpatialReference degrees, source;
        degrees.importFromEPSG(4326);
        source.importFromEPSG(epsg);
        for (auto* system : {&degrees, &source})
            system->SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
        const std::unique_ptr<OGRCoordinateTransformation> toSource(
            OGRCreateCoordinateTransformation(&degrees, &source));

        const TerrainPackageFile package(request.targetPath);
        const int last = request.tileSampleCount - 1;
        std::map<int, double> heightsByLevel;
        for (const TerrainTileRecord& tile : package.Info().tiles) {
            const GeoBounds bounds = JqAlgorithm::TileGeographicBounds(tile.key());
            const auto heights = package.ReadHeights(tile).value();
            for (int i = 0; i < std::ssize(heights); ++i) {
                double x = std::lerp(bounds.minX, bounds.maxX, double(i % (last + 1)) / last);
                double y = std::lerp(bounds.minY, bounds.maxY, double(i / (last + 1)) / last);
                ASSERT_TRUE(toSource->Transform(1, &x, &y));
                x = (x - origin.x) / raster.geoTransform[1];
                y = (y - origin.y) / raster.geoTransform[5];
                const double margin = std::min({x, y, raster.width - x, raster.height - y});
                if (heights[i] == NoDataHeight) {
                    ASSERT_LT(margin, 1) << "a hole at level " << tile.level;
                    continue;
                }
                ++heightsByLevel[tile.level];
                ASSERT_GE(margin, -1.001);
                if (margin > 0.5) {
                    ASSERT_NEAR(heights[i], Slope(x, y), std::abs(tile.scale) + 2e-4) << tile.level;
                }
            }
        }
        // No tile is missing: each level has about a quarter of the heights of the next.
        EXPECT_GT(heightsByLevel[result.maxLod], raster.width * raster.height / 6);
        for (int level = result.maxLod; level > result.maxLod - 4; --level)
            EXPECT_NEAR(heightsByLevel[level - 1] / heightsByLevel[level], 0.25, 0.03) << level;
    }
};

} // namespace

TEST_F(TilePackageConversionTest, HolesWithoutANoDataValueAreLeftOutAndMentionedOnce)
{
    raster.value = [](int x, int y, int) {
        return x < 201 || y > 477 ? -9999 : 4000 + Slope(x + 0.5, y + 0.5);
    };
    for (const char* profile :
         {GlobalGeodeticProfile, PlanarDisplayProfile, PlanarLosslessProfile}) {
        request.targetProfile = profile;
        int mentioned = 0;
        const auto convert = [&] {
            raster.Write(request.sourceTifPath);
            const auto result = Convert([&](int, auto, const std::string& message, int, int) {
                mentioned += message == UntaggedHolesNote;
            });
            EXPECT_TRUE(result.success) << result.message;
            return folder.read("测区.jdem");
        };
        raster.noData = -9999;
        const auto tagged = convert();
        EXPECT_EQ(mentioned, 0);
        raster.noData.reset();
        EXPECT_TRUE(convert() == tagged) << profile;
        EXPECT_EQ(mentioned, 1);
    }
}

TEST_F(TilePackageConversionTest, AProjectedSourceKeepsItsHeightsAndPlace)
{
    raster.width = 1500; // several runs of tiles
    raster.height = 1300;
    raster.options = {"TILED=YES", "COMPRESS=LZW"};
    raster.Write(request.sourceTifPath);
    ExpectSlope(4548, {560000, 3400000});
    EXPECT_EQ(folder.files(), (QStringList{"测区.jdem", "测区.tif", "测区_conversion_report.txt"}));
}

TEST_F(TilePackageConversionTest, ThePrjBesideASourceDeclaresItsSystemToo)
{
    for (const int wrong : {0, 4490}) {
        raster.epsg = wrong;
        raster.Write(request.sourceTifPath);
        folder.write("测区.prj", "EPSG:4548");
        ExpectSlope(4548, {560000, 3400000});
    }
}

TEST_F(TilePackageConversionTest, AGeographicSourceIsScaledButNotReprojected)
{
    raster.epsg = 4490;
    raster.geoTransform = {116.3, 0.0001, 0, 30.2, 0, -0.0001};
    raster.value = [](int x, int y, int) { return (Slope(x + 0.5, y + 0.5) - 50) * 4; };
    {
        const auto dataset = raster.Write(request.sourceTifPath);
        dataset->GetRasterBand(1)->SetScale(0.25);
        dataset->GetRasterBand(1)->SetOffset(50);
    }
    request.projectionTransformMode = ProjectionTransformMode::T47Parameters;
    request.dataType = TerrainDataType::Float32;
    request.compression = TerrainCompression::None;
    request.tileSampleCount = 17;
    ExpectSlope(4326, {116.3, 30.2});
}

TEST_F(TilePackageConversionTest, ASiteGridIsPlacedByItsT47File)
{
    raster.epsg = 0;
    raster.geoTransform = {560000 - 3000, 2, 0, 3400000 + 1000, 0, -2};
    raster.Write(request.sourceTifPath);
    EXPECT_EQ(Convert().message,
              "源 tif 元数据不完整，无法继续转换: 未可靠识别坐标系；当前无法执行标准投影转换");
    request.projectionTransformMode = ProjectionTransformMode::T47Parameters;
    EXPECT_THAT(Convert().message, StartsWith("T47 参数文件路径为空, 耗时="));

    request.t47ParameterFilePath = folder.utf8Path("site.t47");
    auto set = MakeFourParameterSet({.CX = 1000, .CY = -3000});
    set.centralMeridianText = "117:00:00.00000E";
    ASSERT_TRUE(JqIO::MemoryT47ParameterFileRepository::Save(
                    {.path = request.t47ParameterFilePath, .parameters = set})
                    .success);
    ExpectSlope(4548, {560000, 3400000});
}

TEST_F(TilePackageConversionTest, NoDataNeverBecomesAHeight)
{
    raster.type = GDT_Float64;
    for (const double noData : {-9999.9, -3.4e38, double(NAN)}) {
        raster.noData = noData;
        raster.value = [=](int x, int, int) { return x < 350 ? noData : 12.5; };
        raster.Write(request.sourceTifPath);
        ASSERT_TRUE(Convert().success) << noData;
        const TerrainPackageFile package(request.targetPath);
        for (const TerrainTileRecord& tile : package.Info().tiles)
            ASSERT_THAT(package.ReadHeights(tile).value(), Each(AnyOf(12.5f, NoDataHeight)));
        EXPECT_FALSE(package.Info().tiles.back().flat()) << "a plateau";
    }
}

TEST_F(TilePackageConversionTest, ReportsItsStagesInOrder)
{
    raster.Write(request.sourceTifPath);
    std::vector<int> percents;
    const auto result = Convert([&](int percent, auto&&...) { percents.push_back(percent); });
    ASSERT_TRUE(result.success && result.reportWritten && !result.skeletonOnly);
    EXPECT_TRUE(std::ranges::is_sorted(percents));
    EXPECT_EQ(percents.back(), 100);
    EXPECT_EQ(result.maxLod, 18); // 2 m are 0.0000209° of longitude here
    EXPECT_EQ(result.sourceInspection.recommendedMaxLod, 18);
    EXPECT_EQ(result.targetFileSizeBytes, std::uint64_t(folder.read("测区.jdem").size()));
    ASSERT_EQ(result.stageResults.size(), 7u);
    for (int i = 0; i < 7; ++i)
        EXPECT_TRUE(result.stageResults[i].stage == Stage(i) && result.stageResults[i].completed);
}

TEST_F(TilePackageConversionTest, CancelFullDiskAndDamageKeepTheOldPackage)
{
    raster.Write(request.sourceTifPath);
    PutOldTarget();
    for (int stage = 0; stage <= int(Stage::PackageWriting); ++stage) {
        const auto result = CancelIn(Stage(stage));
        EXPECT_FALSE(result.success || result.reportWritten) << stage;
        ExpectOldTargetAndNoLitter();
    }
    {
        const JqTest::FullDisk disk(100000);
        EXPECT_EQ(Convert().message, "临时文件写入失败");
    }
    QFile::resize(folder.path("测区.tif"), 800000);
    const auto result = Convert();
    EXPECT_EQ(result.message, "源 tif 波段读取失败");
    EXPECT_TRUE(result.reportWritten);
    ExpectOldTargetAndNoLitter();
}

TEST_F(TilePackageConversionTest, RefusesWhatItCannotDo)
{
    raster.Write(request.sourceTifPath);
    PutOldTarget();
    using Request = TifToJqtConversionRequest;
    const Request good = request;
    const std::pair<void (*)(Request&), const char*> cases[] = {
        {[](Request& r) { r.targetPath += ".tif"; }, "高程包输出文件必须使用 .jdem 后缀。"},
        {[](Request& r) { r.sourceTifPath.clear(); }, "源 tif 文件路径为空"},
        {[](Request& r) { r.overwriteExisting = false; }, "目标 jqt 文件已存在"},
        {[](Request& r) { r.sourceTifPath = r.targetPath; }, "目标 jqt 文件已存在"},
        {[](Request& r) { r.dataType = TerrainDataType::Float32; }, "当前 jqt 压缩写包仅接通"},
        {[](Request& r) { r.compression = TerrainCompression(4); }, "当前 jqt 已接通"},
        {[](Request& r) { r.tileSampleCount = 65; }, "jqt 采样尺寸不受支持"},
        {[](Request& r) { r.projectionTransformMode = {}; }, "源 tif 元数据不完整"},
        {[](Request& r) { r.maxLod = 31; }, "目标地理范围无法映射到最高层瓦片范围"},
        {[](Request& r) { r.maxLod = 5; }, "源 tif 在目标范围内没有有效高程"},
    };
    for (const auto& [change, message] : cases) {
        change(request = good);
        const auto result = Convert();
        EXPECT_FALSE(result.success);
        EXPECT_THAT(result.message, StartsWith(message));
    }
    ExpectOldTargetAndNoLitter();
}

TEST_F(TilePackageConversionTest, InspectionNamesWhatItFindsAndMisses)
{
    const auto inspect = [&] {
        return LocalTerrainPackageConverter::InspectSourceTif(request.sourceTifPath);
    };
    EXPECT_FALSE(inspect().fileExists);
    folder.write("测区.tif", "no raster");
    folder.write("测区.tfw", "1\n0\n\n-1\n5\n6\n7\n");
    EXPECT_THAT(inspect().metadataIssue,
                MatchesRegex("GDAL 无法打开源 tif: .*；Qt 未能读取 tif 尺寸: .*；未可靠识别坐标系；"
                             "未读取到可用于计算范围的 GeoTransform/tfw"));

    raster.Write(request.sourceTifPath);
    auto source = inspect();
    EXPECT_EQ(source.coordinateSystem,
              "投影坐标(CGCS2000 / 3-degree Gauss-Kruger CM 117E), EPSG:4548, projectionKind="
              "standard, projectionMethod=Transverse_Mercator, centralMeridian=117");
    EXPECT_THAT(source.geoTransform, ElementsAre(2, 0, 0, -2, 560001, 3399999));
    EXPECT_EQ(source.recommendedMaxLod, -1);

    raster.epsg = 4326;
    raster.geoTransform = {116, 0.001, 0, 31, 0, -0.001};
    raster.Write(request.sourceTifPath);
    folder.write("测区.tfw", "0.0001\n0\n0\n-0.0001\n5\n6\n7\n");
    source = inspect();
    EXPECT_EQ(source.recommendedMaxLod, 15);
    EXPECT_THAT(source.sourceSummary,
                HasSubstr("tfw=ok, rasterSize=700x600, extent=116,30.4,116.7,31"));
}

#include "TerrainConversionFixture.h"

using namespace JqDomain;
using namespace testing;
using Stage = TerrainConversionStage;

namespace {

class PlanarDsmTest : public TerrainConversionFixture {};

double PixelOf(GDALRasterBand* band, int x, int y)
{
    double value = 0;
    EXPECT_EQ(band->RasterIO(GF_Read, x, y, 1, 1, &value, 1, 1, GDT_Float64, 0, 0, nullptr),
              CE_None);
    return value;
}

} // namespace

TEST_F(PlanarDsmTest, TheLosslessProfileKeepsPixelsAndASystemFromBesideTheFile)
{
    request.targetProfile = PlanarLosslessProfile;
    raster.epsg = 0;
    raster.noData = NAN;
    raster.value = [](int x, int y, int) { return x == 5 ? NAN : x + y / 8.0; };
    raster.Write(request.sourceTifPath);
    OGRSpatialReference system;
    system.importFromProj4("+proj=tmerc +lon_0=117.25 +x_0=500000 +ellps=GRS80");
    JqGdal::OpenRaster(request.sourceTifPath)->SetSpatialRef(&system);
    ASSERT_TRUE(folder.files().contains("测区.tif.aux.xml"));
    folder.write("测区.jdem.aux.xml", "<PAMDataset><SRS>EPSG:4326</SRS></PAMDataset>");

    const auto result = Convert();
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_EQ(result.maxLod, 2);
    const auto written = JqGdal::OpenRaster(request.targetPath);
    GDALRasterBand* band = written->GetRasterBand(1);
    EXPECT_EQ(written->GetSpatialRef()->GetProjParm("central_meridian"), 117.25);
    EXPECT_STREQ(written->GetMetadataItem("JQT_SOURCE_DATA_TYPE"), "Float32");
    EXPECT_STREQ(written->GetMetadataItem("PREDICTOR", "IMAGE_STRUCTURE"), "3");
    EXPECT_EQ(PixelOf(band, 699, 599), 699 + 599 / 8.0);
    ASSERT_EQ(band->GetOverviewCount(), 2);
    EXPECT_EQ(PixelOf(band->GetOverview(1), 170, 140), 681.5 + 561.5 / 8);
    EXPECT_THAT(folder.files().filter("tmp"), IsEmpty());
}

TEST_F(PlanarDsmTest, TheDisplayProfileAveragesToCentimetres)
{
    request.targetProfile = PlanarDisplayProfile;
    raster.type = GDT_Int16;
    raster.value = [](int x, int y, int) { return x < 10 ? -9999 : 3 * x + y; };
    {
        const auto source = raster.Write(request.sourceTifPath);
        source->GetRasterBand(1)->SetScale(0.1);
        source->GetRasterBand(1)->SetOffset(20);
    }
    const auto result = Convert();
    ASSERT_THAT(result.message, HasSubstr("主层=350x300，高程量化步长=0.01 米，内部概览数=1"));
    const auto written = JqGdal::OpenRaster(request.targetPath);
    GDALRasterBand* band = written->GetRasterBand(1);
    EXPECT_EQ(PixelOf(band, 4, 7), -32768);
    for (const auto& [x, y] : {std::pair(5, 0), {100, 256}, {349, 299}})
        EXPECT_NEAR(PixelOf(band, x, y) * band->GetScale() + band->GetOffset(),
                    20 + 0.1 * (3 * (2 * x + 0.5) + 2 * y + 0.5), 0.0051);
    EXPECT_STREQ(written->GetSpatialRef()->GetAuthorityCode(nullptr), "4548");

    raster = {.width = 5, .height = 3, .bands = 1, .type = GDT_Float64, .epsg = 0};
    raster.value = [](int x, int, int) { return x * 6553.4 / 4; };
    raster.Write(request.sourceTifPath);
    ASSERT_THAT(Convert().message, HasSubstr("主层=3x2，高程量化步长=0.1 米，内部概览数=0"));
    std::array<double, 6> placement;
    JqGdal::OpenRaster(request.targetPath)->GetGeoTransform(placement.data());
    EXPECT_THAT(placement, ElementsAre(500000, DoubleEq(2.5 / 3), 0, 3400000, 0, -0.75));
}

TEST_F(PlanarDsmTest, CancelAndFullDiskKeepTheOldFile)
{
    raster.Write(request.sourceTifPath);
    for (const char* profile : {PlanarLosslessProfile, PlanarDisplayProfile}) {
        SCOPED_TRACE(profile);
        request.targetProfile = profile;
        const std::uint64_t size = Convert().targetFileSizeBytes;
        ASSERT_GT(size, 10000u);
        PutOldTarget();
        for (const Stage stage :
             {Stage::SpatialReference, Stage::FinestLevelTiles, Stage::ParentLevels})
            EXPECT_THAT(CancelIn(stage).message, EndsWith("转换已取消"));
        for (const std::uint64_t room : {size / 100, size / 4, size * 9 / 10, size - 1}) {
            const JqTest::FullDisk disk(room);
            EXPECT_THAT(Convert().message, HasSubstr("转换失败")) << room << " of " << size;
        }
        ExpectOldTargetAndNoLitter();
    }
}

TEST_F(PlanarDsmTest, APictureIsNoSurface)
{
    raster.bands = 3;
    raster.Write(request.sourceTifPath);
    request.targetProfile = PlanarLosslessProfile;
    const auto result = Convert();
    EXPECT_EQ(result.message, "平面 DSM 无损转换失败：源文件必须是可读的单波段栅格");
    EXPECT_EQ(result.stageResults.back().stage, Stage::FinestLevelTiles);
    EXPECT_EQ(folder.files(), QStringList{"测区.tif"});
}

#include "raster/RasterPackageProcessor.h"

#include "TestFiles.h"
#include "raster/JdomPackageFile.h"
#include "raster/TestRaster.h"

#include <gmock/gmock.h>

#include <thread>

using namespace JqDomain;
using DeVozIO::RasterPackageProcessor;
using JqTest::TestRaster;

namespace {

using Colour = std::array<int, 3>;

/// Red grows to the east, green to the south.
double Ramps(int x, int y, int band)
{
    return band == 0 ? x / 5 : band == 1 ? y / 5 : 99;
}

class RasterPackage : public testing::Test {
protected:
    void ExpectColour(int level, int x, int y, const Colour& expected) const
    {
        JqRaster::JdomPackageFile package;
        JqRaster::RgbImage tile;
        package.OpenRead(request.target);
        package.ReadTileRgb(level, x / 512, y / 512, tile);
        for (int c = 0; c < 3; ++c)
            EXPECT_NEAR(tile.Row(y % 512)[x % 512 * 3 + c], expected[c], 4)
                << level << ": " << x << ", " << y;
    }

    JqTest::TempFolder folder;
    RasterPackageConversionRequest request{.source = folder.utf8Path("正射.tif"),
                                           .target = folder.utf8Path("out/正射.jdom"),
                                           .overwrite = true};
    TestRaster image{.width = 1101, .height = 1031, .value = Ramps};
    const RasterPackageProcessor processor;
};

} // namespace

TEST_F(RasterPackage, EveryLevelShowsTheImageInItsPlace)
{
    image.Write(request.source);
    std::vector<RasterPackageConversionProgress> reports;
    const auto caller = std::this_thread::get_id();
    const auto result = processor.Build(
        request, [&](const auto& report) { reports.push_back(report); },
        [&] { return std::this_thread::get_id() != caller; });
    ASSERT_TRUE(result.success) << result.message;
    EXPECT_EQ(result.message, "JQF V1 检查通过：1101 x 1031，12 层，23 个图块");
    EXPECT_EQ(result.sourceInfo.epsg, 4548);
    EXPECT_EQ(result.packageInfo.extent, (MapExtent{500000, 500550.5, 3399484.5, 3400000}));

    for (int level : {0, 1, 2})
        for (auto [x, y] : {std::pair{0, 0}, {700, 100}, {100, 700}, {1100, 1030}})
            ExpectColour(level, x >> level, y >> level, {x / 5, y / 5, 99});

    ASSERT_EQ(reports.size(), 23u + 3);
    for (unsigned tile = 1; tile <= 23; ++tile) {
        EXPECT_EQ(reports[tile].completedTileCount, tile);
        EXPECT_EQ(reports[tile].stage, tile <= 9 ? 1 : 2);
    }
    EXPECT_EQ(reports.back().percentage, 100);
}

TEST_F(RasterPackage, BytesDependNeitherOnThreadsNorOnTheSourcesBlocks)
{
    QByteArray first;
    for (const auto& options : std::vector<std::vector<const char*>>{
             {}, {"TILED=YES", "COMPRESS=LZW"}, {"BLOCKYSIZE=700", "INTERLEAVE=BAND"}}) {
        image.options = options;
        image.Write(request.source);
        for (unsigned threads : {1, 8}) {
            ASSERT_TRUE(RasterPackageProcessor(threads).Build(request, {}, {}).success);
            if (first.isEmpty())
                first = folder.read("out/正射.jdom");
            EXPECT_TRUE(folder.read("out/正射.jdom") == first) << threads;
        }
    }
}

TEST_F(RasterPackage, ColoursComeFromTablesRolesAndBitDepth)
{
    const auto expectPacked = [&](const Colour& colour) {
        ASSERT_TRUE(processor.Build(request, {}, {}).success);
        ExpectColour(0, 5, 5, colour);
    };
    const auto values = [](int, int, int band) { return 15.0 + 100 * band; };

    TestRaster{.bands = 1, .options = {"NBITS=4"}, .value = values}.Write(request.source);
    expectPacked({255, 255, 255});

    GDALColorTable table;
    const GDALColorEntry orange{250, 120, 10, 255};
    table.SetColorEntry(15, &orange);
    TestRaster{.bands = 1, .value = values}
        .Write(request.source)
        ->GetRasterBand(1)
        ->SetColorTable(&table);
    expectPacked({250, 120, 10});

    {
        const auto bgr = TestRaster{.bands = 4, .value = values}.Write(request.source);
        bgr->GetRasterBand(1)->SetColorInterpretation(GCI_BlueBand);
        bgr->GetRasterBand(3)->SetColorInterpretation(GCI_RedBand);
    }
    expectPacked({215, 115, 15});
}

TEST_F(RasterPackage, ARotationThatNobodySeesIsLeftOut)
{
    // A second of arc, as the fit of a site leaves it.
    constexpr double turn = 4.85e-6;
    TestRaster{.width = 2000,
               .height = 1000,
               .geoTransform = {500000, 0.1, -0.1 * turn, 3400000, -0.1 * turn, -0.1}}
        .Write(request.source);
    const auto result = processor.Build(request, {}, {});
    ASSERT_TRUE(result.success) << result.message;
    const auto info = processor.InspectSource(request.source);
    const auto centre = JqDomain::ApplyGeoTransform(info.geoTransform, 1000, 500);
    EXPECT_NEAR(centre.x, 500100 - 500 * 0.1 * turn, 1e-6);
    EXPECT_NEAR(centre.y, 3399950 - 1000 * 0.1 * turn, 1e-6);
    EXPECT_TRUE(JqDomain::IsNorthUp(info.geoTransform));
}

TEST_F(RasterPackage, RefusesWhatItCannotPack)
{
    const char* rotated = "JDOM V1 暂不支持带旋转项的仿射影像，请先正射重投影";
    const struct {
        TestRaster source;
        int quality;
        const char* message;
    } cases[] = {
        {{.type = GDT_UInt16}, 92, "JDOM V1 当前仅支持 8 位源影像"},
        {{.geoTransform = {0, 1, 0.02, 0, 0.02, -1}}, 92, rotated},
        {{.geoTransform = {5, 2, 0, 5, 0, 2}}, 92, rotated},
        {{.geoTransform = {INFINITY, 1, 0, 0, 0, -1}}, 92, "源影像缺少有效仿射地理变换"},
        {{}, 49, "JPEG 质量必须在 50 到 100 之间"},
    };
    for (const auto& c : cases) {
        c.source.Write(request.source);
        request.quality = c.quality;
        EXPECT_EQ(processor.Build(request, {}, {}).message, c.message);
        EXPECT_EQ(folder.files(), QStringList{"正射.tif"});
    }
}

TEST_F(RasterPackage, CancelAFullDiskAndACutSourceKeepTheEarlierPackage)
{
    image.Write(request.source);
    folder.write("out/正射.jdom", "earlier");

    int level = 0;
    const auto canceled = processor.Build(
        request, [&](const auto& report) { level = report.activeLevel; },
        [&] { return level == 1; });
    EXPECT_TRUE(canceled.canceled && !canceled.success);
    EXPECT_EQ(canceled.message, "转换已取消，未提交临时 JDOM");
    {
        const JqTest::FullDisk disk(20000);
        EXPECT_EQ(processor.Build(request, {}, {}).message, "写入 JDOM JPEG 图块失败");
    }
    QFile::resize(folder.path("正射.tif"), 2000000);
    const auto cut = processor.Build(request, {}, {});
    EXPECT_FALSE(cut.success || cut.canceled);
    EXPECT_THAT(cut.message, testing::StartsWith("读取源影像 RGB 图块失败："));

    EXPECT_EQ(folder.files(), (QStringList{"out/正射.jdom", "正射.tif"}));
    EXPECT_EQ(folder.read("out/正射.jdom"), "earlier");
}

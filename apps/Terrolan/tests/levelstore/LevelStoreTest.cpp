#include "ErrorOf.h"
#include "TestFiles.h"
#include "levelstore/PictureReader.h"
#include "raster/TestRaster.h"

#include <QDateTime>
#include <QDir>
#include <gmock/gmock.h>

using namespace Terrolan;
using JqTest::TestRaster;
using testing::ElementsAre;

namespace {

constexpr std::int64_t MiB = 1 << 20;

class LevelStoreTest : public testing::Test {
protected:
    /// Too wide to do without overviews; its left half is masked out.
    std::string writeWideRaster(const QString& name = "wide.tif") const
    {
        const std::string path = folder.utf8Path(name);
        const auto dataset = TestRaster{
            .width = 8200, .height = 64, .value = [](int, int, int) {
                return 90;
            }}.Write(path);
        dataset->CreateMaskBand(GMF_PER_DATASET);
        std::uint8_t halves[] = {0, 255};
        EXPECT_EQ(dataset->GetRasterBand(1)->GetMaskBand()->RasterIO(GF_Write, 0, 0, 8200, 64,
                                                                     halves, 2, 1, GDT_Byte, 0, 0),
                  CE_None);
        return path;
    }

    static OverviewCachePaths cacheOf(const std::string& path)
    {
        return ResolveOverviewCachePaths(ReadSourceFileSignature(path));
    }

    JqTest::TempFolder folder;
    std::string error;
};

TEST(NoDataTest, KnowsTheValuesThatDoNotSurviveAFloat)
{
    const struct {
        float sample;
        double noData;
        bool expected;
    } cases[] = {
        {NAN, -9999, true},         {-INFINITY, -1.797e308, true},
        {-9999.9f, -9999.9, true},  {2147483648.f, 2147483647, true},
        {-9999.8f, -9999.9, false}, {12, NAN, false},
        {12, -INFINITY, false},     {0, -9999, false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ElevationCoding(true, c.noData).isNoData(c.sample), c.expected)
            << c.sample << ' ' << c.noData;
    EXPECT_FALSE(IsValidElevationSample(0, {}));
    EXPECT_TRUE(IsValidElevationSample(0, {.scale = 0.01, .offset = 50}));
}

TEST(RasterMemoryTest, BudgetsFollowThePhysicalMemory)
{
    for (const auto& [physical, budget, gdal] :
         {std::array{0, 512, 512}, {16384, 1536, 768}, {65536, 4096, 1024}}) {
        EXPECT_EQ(ComputeRasterMemoryBudget(physical * MiB), budget * MiB);
        EXPECT_EQ(RecommendedGdalCacheBytes(budget * MiB), gdal * MiB);
    }
}

TEST(RasterBlockCacheTest, DropsWhatWasUsedLongestAgo)
{
    RasterBlockCache cache(25);
    const auto put = [&](const char* store, int bytes) {
        cache.insert({store, {}}, std::make_shared<RasterBlock>(
                                      RasterBlock{.data = std::vector<std::uint8_t>(bytes)}));
    };
    const auto has = [&](const char* store) { return cache.find({store, {}}) != nullptr; };
    put("a", 10);
    put("b", 10);
    EXPECT_TRUE(has("a"));
    put("c", 10);
    put("huge", 26);
    EXPECT_THAT((std::array{has("a"), has("b"), has("c"), has("huge")}),
                ElementsAre(true, false, true, false));
    cache.purge("c");
    put("d", 15);
    EXPECT_THAT((std::array{has("a"), has("c"), has("d")}), ElementsAre(true, false, true));
}

TEST_F(LevelStoreTest, OneStoreServesEachStateOfAFile)
{
    const std::string path = folder.utf8Path("影像.TIF");
    TestRaster{}.Write(path);
    const auto store = RasterLevelStore::Open(path);
    ASSERT_TRUE(store);
    EXPECT_EQ(RasterLevelStore::Open(folder.utf8Path("./影像.TIF")), store);
    TestRaster{.width = 80}.Write(path);
    EXPECT_NE(RasterLevelStore::Open(path), store);

    EXPECT_EQ(ErrorOf([&] { RasterLevelStore::Open(folder.utf8Path("a.png")); }), "不是 TIFF 文件");
    EXPECT_THAT(ErrorOf([&] { RasterLevelStore::Open(folder.utf8Path("x.tif")); }),
                testing::HasSubstr("x.tif"));
}

TEST_F(LevelStoreTest, ReadsAreCachedCancelledAndChecked)
{
    const std::string path = folder.utf8Path("a.tif");
    TestRaster{.value = [](int x, int y, int band) { return x + y + 100 * band; }}.Write(path);
    const auto store = RasterLevelStore::Open(path);
    const LevelRead read{-1, {10, 20, 2, 2}, 2, 2};
    const RasterBlockPtr block = store->ReadWindow(2, read);
    EXPECT_THAT(block->data, ElementsAre(130, 131, 131, 132));
    EXPECT_EQ(store->ReadWindow(2, read), block);
    EXPECT_THAT(store->ReadMaskWindow(1, read)->data, testing::Each(255));

    const LevelRead nothing{-1, {0, 0, 2, 2}, 0, 2};
    EXPECT_EQ(ErrorOf([&] { store->ReadWindow(1, nothing); }), "影像读取范围为空");
    EXPECT_EQ(ErrorOf([&] { store->ReadWindow(4, read); }), "RasterIO 失败");
    const std::atomic<bool> cancel = true;
    EXPECT_EQ(ErrorOf([&] { store->ReadWindow(2, read, &cancel); }), "读取已取消");
}

TEST_F(LevelStoreTest, StripsLeaveNoSeams)
{
    // As floats this makes three strips, whose borders lie inside source rows.
    const std::string path = folder.utf8Path("a.tif");
    TestRaster{.width = 1000,
               .height = 3001,
               .type = GDT_UInt16,
               .value = [](int, int y, int band) { return 10 * y + band; }}
        .Write(path);
    const auto store = RasterLevelStore::Open(path);
    for (const auto resampling : {GRIORA_NearestNeighbour, GRIORA_Average, GRIORA_Bilinear}) {
        const auto bands =
            store->ReadBands({1, 2, 3}, {-1, {0, 0, 1000, 3001}, 1, 700, GDT_Float32, resampling});
        for (int row = 1; row < 699; ++row)
            ASSERT_NEAR(bands[2]->samples<float>()[row], 10 * ((row + 0.5) * 3001 / 700 - 0.5) + 2,
                        6)
                << "row " << row << ", resampling " << resampling;
    }
}

TEST_F(LevelStoreTest, AScannedMapShrinksByItsColoursAndNotByTheirNumbers)
{
    GDALColorTable palette;
    for (const auto& [number, grey] : {std::pair{0, short(250)}, {1, 10}, {2, 0}, {3, 125}}) {
        const GDALColorEntry entry{grey, grey, grey, 255};
        palette.SetColorEntry(number, &entry);
    }
    const std::string path = folder.utf8Path("map.tif");
    const auto map =
        TestRaster{.bands = 1, .value = [](int x, int, int) { return x % 2 ? 0 : 2; }}.Write(path);
    map->GetRasterBand(1)->SetColorTable(&palette);
    map->FlushCache();
    std::vector<osg::Vec4ub> texels(32 * 32);
    ReadPicture(*RasterLevelStore::Open(path), DeVozIO::ChoosePictureColours(*map),
                {.window = {0, 0, 64, 64}, .width = 32, .height = 32}, texels);
    EXPECT_THAT(texels, testing::Each(osg::Vec4ub(125, 125, 125, 255)));
}

TEST_F(LevelStoreTest, TheOverviewCacheGivesLevelsWithTheSourcesMask)
{
    const std::string path = writeWideRaster();
    EXPECT_FALSE(IsDisplayPyramidReady(path));
    const QStringList sourceFiles = folder.files();
    int percent = 0;
    ASSERT_TRUE(BuildDisplayPyramid(
        path, [&](int now) { percent = now; }, {}, &error))
        << error;
    EXPECT_EQ(percent, 100);
    EXPECT_EQ(folder.files(), sourceFiles);
    EXPECT_TRUE(IsDisplayPyramidReady(path));

    const auto store = RasterLevelStore::Open(path);
    EXPECT_THAT(store->OverviewSizes(1), ElementsAre(QSize(2050, 16), QSize(1025, 8), QSize(513, 4),
                                                     QSize(257, 2), QSize(129, 1)));
    const LevelRead read{2, {0, 0, 513, 4}, 4, 1};
    EXPECT_EQ(store->ReadWindow(1, read)->data.back(), 90);
    for (const LevelRead& each : {read, LevelRead{-1, {0, 0, 8200, 64}, 4, 1}})
        EXPECT_THAT(store->ReadMaskWindow(1, each)->data, ElementsAre(0, 0, 255, 255));
}

TEST_F(LevelStoreTest, HolesThatAFileDoesNotMarkStayOutOfTheLevels)
{
    const std::string path = folder.utf8Path("dsm.tif");
    TestRaster{.width = 8200,
               .bands = 1,
               .type = GDT_Float32,
               .value = [](int x, int, int) { return x < 4001 ? -9999 : 600; }}
        .Write(path);
    ASSERT_TRUE(BuildDisplayPyramid(path, {}, {}, &error)) << error;
    const auto level =
        RasterLevelStore::Open(path)->ReadWindow(1, {0, {0, 0, 2050, 16}, 2050, 16, GDT_Float32});
    EXPECT_THAT(level->samples<float>(), testing::Each(testing::AnyOf(-9999, 600)));
}

TEST_F(LevelStoreTest, ACacheEntryServesOnlyItsOwnUnchangedSource)
{
    const std::string path = writeWideRaster();
    const auto build = [&] { return BuildDisplayPyramid(path, {}, {}); };
    ASSERT_TRUE(build());
    EXPECT_NE(cacheOf(writeWideRaster("WIDE.tif")).vrtPath, cacheOf(path).vrtPath);

    QFile::remove(cacheOf(path).ovrPath);
    EXPECT_FALSE(IsDisplayPyramidReady(path));
    ASSERT_TRUE(build());
    EXPECT_TRUE(IsDisplayPyramidReady(path));

    QFile source(QString::fromStdString(path));
    ASSERT_TRUE(source.open(QIODevice::ReadWrite));
    source.setFileTime(QDateTime::currentDateTime().addSecs(-60), QFile::FileModificationTime);
    EXPECT_FALSE(IsDisplayPyramidReady(path));
}

TEST_F(LevelStoreTest, AStoppedBuildLeavesNothing)
{
    const std::string path = writeWideRaster();
    QDir cache(cacheOf(path).directory);
    cache.removeRecursively();
    int reports = 0;
    EXPECT_FALSE(BuildDisplayPyramid(
        path, [&](int) { ++reports; }, [&] { return reports >= 2; }, &error));
    EXPECT_EQ(error, "DOM 显示金字塔构建已取消");
    EXPECT_THAT(cache.entryList(QDir::Files), testing::IsEmpty());
    {
        const JqTest::FullDisk full(100);
        EXPECT_FALSE(BuildDisplayPyramid(path, {}, {}, &error));
    }
    EXPECT_TRUE(QDir(cache.path()).isEmpty());

    EXPECT_FALSE(BuildDisplayPyramid(folder.utf8Path("c.tif"), {}, {}, &error));
    EXPECT_EQ(error, "源 TIFF 不存在或不可读");
}

TEST_F(LevelStoreTest, OwnOverviewsMustReachOneSixteenth)
{
    for (int factor : {8, 16}) {
        const std::string path = folder.utf8Path(QString("by%1.tif").arg(factor));
        TestRaster{.width = 8193, .height = 32, .bands = 1}.Write(path)->BuildOverviews(
            "NEAREST", 1, &factor, 0, nullptr, nullptr, nullptr);
        EXPECT_EQ(IsDisplayPyramidReady(path), factor == 16);
    }
}

} // namespace

#include "CloudChecks.h"
#include "pointcloud/JlasReader.h"
#include "pointcloud/LasSources.h"

#include <QDir>

#include <filesystem>
#include <thread>

using namespace CloudChecks;
using namespace DeVozIO;
using JqTest::WriteCloud;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

class JlasBuild : public PackageTest {
protected:
    PointCloudPackageBuildResult Build(std::vector<std::string> sources) const
    {
        return Processor::EnsurePackage(Request(std::move(sources)), {}, {});
    }
    QStringList Entries() const
    {
        return QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }
};

TEST_F(JlasBuild, HoldsEveryPointOnceWithItsFieldsAndEveryFourthOnTheNextLevel)
{
    const std::vector sources = {folder.utf8Path("a.laz"), folder.utf8Path("A.las"), source};
    CloudPoints all;
    const auto add = [&](std::uint16_t index, const JqTest::TestCloud& cloud, int format) {
        for (auto point : WriteCloud(sources[index], cloud, {format, 4547})) {
            point.sourceIndex = index;
            all.push_back(point);
        }
    };
    add(0, {.count = 230'001, .shuffled = true}, 7);
    add(1, {.count = 30'002, .east = East + 80, .width = 10, .height = 10, .seed = 2}, 0);
    add(2, {.count = 5000, .north = North - 30, .seed = 3}, 3);
    JqTest::SetHeaderExtent(source, {East, East + 10, North, North + 10}); // leaves points outside

    std::vector<int> percents;
    const auto caller = std::this_thread::get_id();
    const auto result = Processor::EnsurePackage(Request(sources),
                                                 [&](const auto& progress) {
                                                     EXPECT_EQ(std::this_thread::get_id(), caller);
                                                     percents.push_back(progress.percent);
                                                 },
                                                 {});
    ASSERT_EQ(result.message, "JLAS 构建完成：合并 3 个 LAS/LAZ，写入 265003 个点、4 层金字塔。"
                              "4941 个点位于文件头范围之外。");
    EXPECT_TRUE(std::ranges::is_sorted(percents));
    EXPECT_EQ(percents.back(), 100);
    EXPECT_TRUE(result.success && !result.reused && result.info.hasRgb && result.info.hasGpsTime);
    EXPECT_EQ(Las::SpatialReference(result.info.coordinateReference).HorizontalEpsgCode(), 4547);
    EXPECT_EQ(Entries().size(), 4);

    for (const JlasLevelRecord& level : result.info.levels) {
        CloudPoints expected;
        for (std::size_t i = 0; i < all.size(); i += std::size_t(1) << 2 * level.level)
            expected.push_back(all[i]);
        EXPECT_EQ(level.pointCount, expected.size());
        EXPECT_TRUE(Sorted(Query(Everything(level.level)).points) == Sorted(expected))
            << level.level;
    }

    const auto index = ReadJlasPackage(package).index;
    EXPECT_TRUE(std::ranges::is_sorted(index, {}, [](const JlasIndexEntry& e) {
        return std::tie(e.level, e.tileY, e.tileX, e.chunk);
    }));
    EXPECT_EQ(std::ranges::max(index, {}, &JlasIndexEntry::pointCount).pointCount, 10'000u);
    const auto& info = result.info;
    const int columns = info.levels[0].tileCountX, rows = info.levels[0].tileCountY;
    ASSERT_EQ(std::ssize(info.finestTiles), columns * rows);
    for (const JlasTileSummary& tile : info.finestTiles) {
        const auto inside = Where(all, [&](const auto& p) {
            const int x = (p.x - info.minX) / ((info.maxX - info.minX) / columns);
            const int y = (p.y - info.minY) / ((info.maxY - info.minY) / rows);
            return std::clamp(x, 0, columns - 1) == int(tile.tileX) &&
                   std::clamp(y, 0, rows - 1) == int(tile.tileY);
        });
        const auto [low, high] = std::ranges::minmax(inside, {}, &PointCloudPackagePoint::z);
        EXPECT_EQ(std::tuple(tile.pointCount, tile.minZ, tile.maxZ),
                  std::tuple(inside.size(), low.z, high.z));
    }
}

TEST_F(JlasBuild, ReusesOnlyASoundPackageOfUnchangedSources)
{
    const std::string second = folder.utf8Path("b.las");
    WriteCloud(source, {.count = 50});
    WriteCloud(second, {.count = 60});
    folder.write("测区.JLAS", "no package");
    const auto isReused = [&](std::vector<std::string> sources) {
        const auto result = Build(sources);
        EXPECT_TRUE(result.success) << result.message;
        return result.reused;
    };
    EXPECT_FALSE(isReused({source, second}));
    EXPECT_TRUE(isReused({" " + source, second}));
    EXPECT_FALSE(isReused({second, source}));

    using namespace std::filesystem;
    last_write_time(second, last_write_time(second) - std::chrono::seconds(1));
    EXPECT_FALSE(isReused({second, source}));
    Patch(package, ReadJlasPackage(package).header.indexOffset, std::uint32_t(99));
    EXPECT_FALSE(isReused({second, source}));
    EXPECT_EQ(Query(Everything()).points.size(), 110u);

    EXPECT_FALSE(isReused({source}));
    EXPECT_EQ(Query(Everything()).points.size(), 50u) << "blocks of the old package were served";
}

TEST_F(JlasBuild, CancelAndAFullDiskKeepTheOldPackage)
{
    Pack({.count = 100});
    const QByteArray old = folder.read("测区.JLAS");
    WriteCloud(source, {.count = 40'000});
    const auto expectUntouched = [&] {
        EXPECT_EQ(folder.read("测区.JLAS"), old);
        EXPECT_EQ(Entries().size(), 2);
    };

    for (const int stopAt : {1, 5, 71, 97}) {
        int percent = 0;
        const auto result = Processor::EnsurePackage(
            Request({source}), [&](const auto& p) { percent = p.percent; },
            [&] { return percent >= stopAt; });
        EXPECT_TRUE(result.canceled && !result.success);
        EXPECT_EQ(result.message, "JLAS 点云集合包构建已取消。");
        expectUntouched();
    }

    // The smaller cloud stays in the buffers, so that the disk fills up under the package itself.
    for (const auto& [count, message] : {std::pair(40'000u, "写入 JLAS 临时空间块失败："),
                                         std::pair(5000u, "JLAS 压缩空间块写入失败。")}) {
        WriteCloud(source, {.count = count});
        const JqTest::FullDisk full(50'000);
        EXPECT_THAT(Build({source}).message, StartsWith(message));
        expectUntouched();
    }
}

// Each would fit alone. The cloud is a hole in its file, which takes no room.
TEST_F(JlasBuild, TemporaryFileAndPackageMustFitOnTheDiskTogether)
{
    constexpr std::uint64_t recordLength = 30; // of format 6
    WriteCloud(source, {.count = 1}, {.format = 6});
    const auto free = std::filesystem::space(folder.utf8Path()).available;
    const std::uint64_t count = free / 100;
    Patch(source, 247, count);
    std::filesystem::resize_file(source,
                                 std::filesystem::file_size(source) + (count - 1) * recordLength);
    bool started = false;
    const auto result = Processor::EnsurePackage(
        Request({source}),
        [&](const auto& p) { started = p.stage == PointCloudPackageProgress::Tiling; },
        [&] { return started; });
    EXPECT_EQ(result.message, "磁盘空间不足，无法写入 JLAS。位置：" + folder.utf8Path());
}

TEST_F(JlasBuild, SaysWhatIsWrongWithTheSources)
{
    const auto made = [&](const char* name, std::uint64_t count, int epsg = 0) {
        WriteCloud(folder.utf8Path(name), {.count = count}, {.epsg = epsg});
        return folder.utf8Path(name);
    };
    const std::string plain = made("plain.las", 10), empty = made("empty.las", 0);
    const std::string zone38 = made("38.las", 10, 4547), zone39 = made("39.las", 10, 4548);
    const std::string mismatch = "多个点云源文件的坐标参考不一致：";
    const struct {
        std::vector<std::string> sources;
        std::string message;
    } cases[] = {
        {{}, "请至少选择一个 LAS/LAZ 点云源文件。"},
        {std::vector(65'536, plain), "单个 JLAS 的源文件数量不能超过 65535 个。"},
        {{plain, source}, "点云源文件不存在或为空：" + source},
        {{empty}, "多个点云源文件中没有可写入 JLAS 的点。"},
        {{zone38, zone38, zone39}, mismatch + zone39},
        {{zone38, plain}, mismatch + plain},
    };
    for (const auto& [sources, message] : cases)
        EXPECT_EQ(Build(sources).message, message);
    EXPECT_EQ(Processor::EnsurePackage({{plain}, source}, {}, {}).message,
              "JLAS 输出文件必须使用 .jlas扩展名。");

    for (const char* name : {"cut.las", "cut.laz"}) {
        const std::string cut = made(name, 5000);
        std::filesystem::resize_file(cut, std::filesystem::file_size(cut) / 2);
        int stage = 0;
        const auto result = Processor::EnsurePackage(Request({plain, cut}),
                                                     [&](const auto& p) { stage = p.stage; }, {});
        EXPECT_THAT(result.message, HasSubstr(cut));
        EXPECT_EQ(stage, PointCloudPackageProgress::CheckingSources);
    }
    EXPECT_FALSE(std::filesystem::exists(package));

    EXPECT_GE(Build({empty, plain}).info.minX, East) << "the empty file widened the extent";
}

TEST_F(JlasBuild, AnAbsurdExtentLosesNoPoint)
{
    const CloudPoints all = WriteCloud(source, {.count = 50});
    JqTest::SetHeaderExtent(source, {-8e307, 8e307, 0, 0});
    ASSERT_TRUE(Build({source}).success);
    EXPECT_TRUE(Sorted(Query(Everything()).points) == Sorted(all));

    JqTest::SetHeaderExtent(source, {0, INFINITY, 0, NAN});
    EXPECT_EQ(Build({source}).message, "LAS 文件头已损坏：" + source);
}

TEST(PackedScanAngle, RoundsAwayFromZeroAndSaturates)
{
    for (const auto& [degrees, packed] :
         {std::pair(0.125, 13), {-0.125, -13}, {400, 32767}, {-400, -32768}})
        EXPECT_EQ(PackedScanAngle(degrees), packed);
}

} // namespace

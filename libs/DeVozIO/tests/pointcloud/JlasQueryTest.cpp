#include "CloudChecks.h"
#include "pointcloud/DirectLasLodStore.h"

using namespace CloudChecks;
using JqTest::WriteCloud;

namespace {

class JlasQuery : public PackageTest {
protected:
    PointCloudPackageQueryRequest View(int level, std::uint64_t budget) const
    {
        auto request = Everything(level);
        request.maxPoints = budget;
        request.useViewFrustum = true;
        request.viewProjection = Camera::matrix;
        return request;
    }

    const CloudPoints all = Pack({.count = 160'000, .shuffled = true});
};

TEST_F(JlasQuery, ARangeAgreesWithBruteForceAndIncludesItsEdges)
{
    const auto& corner = all[7];
    PointCloudPackageQueryRequest request{
        package, corner.x - 20, corner.x, corner.y, corner.y + 15, 3, 1};
    request.finestLevelOnly = true;
    const auto result = Query(request);
    EXPECT_TRUE(Sorted(result.points) == Sorted(Where(all, [&](const auto& p) {
                    return p.x >= corner.x - 20 && p.x <= corner.x && p.y >= corner.y &&
                           p.y <= corner.y + 15;
                })));
    EXPECT_LT(result.inspectedPoints, all.size() / 3);
    EXPECT_GT(result.skippedBlocks, 10u);

    request.maxX = NAN;
    EXPECT_EQ(Query(request).message, "JLAS 查询范围无效。");
    EXPECT_EQ(Query(Everything(9)).message, "JLAS 查询层级超出有效范围。");
}

TEST_F(JlasQuery, TheBudgetChoosesTheLevelAndThenAStride)
{
    const struct {
        int level;
        std::uint64_t budget;
        double width;
        int chosen;
        std::size_t count;
    } cases[] = {
        {-1, 160'000, 100, 0, 160'000},
        {-1, 159'999, 100, 1, 40'000},
        {0, 64'000, 100, 0, 53'334},
        {-1, 45'000, 25, 0, Where(all, [](const auto& p) { return p.x <= East + 25; }).size()},
    };
    for (const auto& [level, budget, width, chosen, count] : cases) {
        const auto result = Query({package, East, East + width, North, North + 100, level, budget});
        EXPECT_EQ(std::pair(result.level, result.points.size()), std::pair(chosen, count))
            << budget;
    }
    auto tiny = Everything(-1);
    tiny.maxPoints = 10;
    const auto coarsest = Query(tiny);
    EXPECT_EQ(coarsest.level + 1, std::ssize(Processor::InspectPackage(package).levels));
    EXPECT_EQ(coarsest.points.size(), 10u);
}

TEST_F(JlasQuery, AViewAgreesWithBruteForceAndStopsAtItsBudget)
{
    const CloudPoints seen = Sorted(Where(all, Camera::Sees));
    ASSERT_GT(seen.size(), 20'000u);
    for (const int level : {0, -1}) {
        const auto result = Query(View(level, seen.size()));
        EXPECT_TRUE(result.success && !result.truncated);
        EXPECT_TRUE(Sorted(result.points) == seen);
        EXPECT_LT(result.inspectedPoints, all.size());
    }
    const auto cut = Query(View(0, seen.size() - 1));
    EXPECT_TRUE(cut.success && cut.truncated);
    EXPECT_EQ(cut.points.size(), seen.size() - 1);

    const auto sample = Query(View(-1, 5000));
    EXPECT_EQ(sample.level, 0);
    EXPECT_THAT(sample.points.size(), testing::AllOf(testing::Gt(1000u), testing::Le(5000u)));
    EXPECT_TRUE(IsSubset(sample.points, seen));
    EXPECT_TRUE(Query(View(-1, 5000)).points == sample.points);
}

TEST_F(JlasQuery, CancelKeepsThePointsOfALevelButNoScreenSample)
{
    for (const int level : {0, -1}) {
        bool stop = false;
        const auto result = Processor::Query(
            View(level, 1'000'000), [&](const auto& p) { stop = p.percent >= 50; },
            [&] { return stop; });
        EXPECT_TRUE(result.canceled && !result.success);
        EXPECT_EQ(result.message, "JLAS 空间查询已取消。");
        EXPECT_EQ(result.points.empty(), level < 0);
    }
}

TEST_F(JlasQuery, ADiagonalProfileAgreesWithBruteForceAndReadsOnlyItsBlocks)
{
    const PointCloudProfileRequest line{East + 97, North + 2, East + 1, North + 99, 0.35, package};
    const auto result = Processor::ExtractProfile(line, {}, {});
    ExpectProfileOf(all, line, result);
    EXPECT_LT(result.inspectedPoints, all.size() * 2 / 3);
    EXPECT_THAT(result.message, testing::EndsWith("总宽度 0.35 米，未进行抽稀。"));

    const auto stopped = Processor::ExtractProfile(line, {}, [] { return true; });
    EXPECT_TRUE(stopped.canceled);
    EXPECT_EQ(stopped.message, "点云断面查询已取消。");
}

using LasProfile = PackageTest;

TEST_F(LasProfile, TellsFilesBesideTheBandAndNumbersThemAllAsGiven)
{
    const std::vector files = {source, folder.utf8Path("far.las"), folder.utf8Path("c.laz")};
    CloudPoints all = WriteCloud(files[0], {.count = 9000});
    WriteCloud(files[1], {.east = East + 5000});
    for (auto point :
         WriteCloud(files[2], {.count = 7000, .east = East + 60, .seed = 2}, {.format = 6})) {
        point.sourceIndex = 2;
        all.push_back(point);
    }
    PointCloudProfileRequest line{East + 10, North + 20, East + 140, North + 75, 2, " ", files};
    const auto result = Processor::ExtractProfile(line, {}, {});
    ExpectProfileOf(all, line, result);
    EXPECT_EQ(result.skippedSources, 1u);
    EXPECT_EQ(result.inspectedPoints, 17'000u);

    line.lasFiles = {files[1]};
    EXPECT_EQ(Processor::ExtractProfile(line, {}, {}).message,
              "断面带没有与任何 LAS/LAZ 点云相交。");
    line.packagePath = package;
    const auto both = Processor::ExtractProfile(line, {}, {});
    EXPECT_EQ(both.message, "断面查询必须且只能指定一个 JLAS 或一组 LAS/LAZ。");
    EXPECT_EQ(std::pair(both.endX, both.totalWidth), std::pair(line.endX, 2.0));
}

// Headers that were never brought up to date.
TEST_F(LasProfile, IsTheSameFromPackageFileAndMemoryWhateverTheHeaderStates)
{
    const CloudPoints all = WriteCloud(source, {.count = 30'000});
    PointCloudProfileRequest line{East, North, East + 100, North + 100, 2};
    for (const MapExtent& stated : {MapExtent{East, East + 50, North, North + 100}, MapExtent{},
                                    MapExtent{0, East + 100, 0, North + 100}}) {
        JqTest::SetHeaderExtent(source, stated);
        const auto outside = std::to_string(
            Where(all, [&](const auto& p) { return !stated.Contains(p.x, p.y); }).size());
        const auto built = Processor::EnsurePackage(Request({source}), {}, {});
        DeVozIO::DirectLasLodStore store({source});
        ASSERT_TRUE(built.success && store.Build({}, {}, nullptr)) << built.message;
        if (outside != "0") {
            EXPECT_THAT(built.message, testing::HasSubstr(outside + " 个点位于文件头范围之外"));
            EXPECT_THAT(store.Message(), testing::HasSubstr(outside + " 个点位于文件头范围之外"));
        }
        EXPECT_EQ(built.info.Bounds(), store.Bounds());
        EXPECT_EQ(store.QueryOverview(all.size()).points.size(), all.size());

        ExpectProfileOf(all, line, store.ExtractProfile(line));
        line.lasFiles = {source};
        ExpectProfileOf(all, line, Processor::ExtractProfile(line, {}, {}));
        line.lasFiles.clear(), line.packagePath = package;
        ExpectProfileOf(all, line, Processor::ExtractProfile(line, {}, {}));
        line.packagePath.clear();
    }
}

} // namespace

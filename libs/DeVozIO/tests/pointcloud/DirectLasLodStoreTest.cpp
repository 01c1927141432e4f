#include "pointcloud/DirectLasLodStore.h"
#include "CloudChecks.h"

#include <filesystem>

using namespace CloudChecks;
using DeVozIO::DirectLasLodStore;
using JqTest::WriteCloud;

namespace {

class DirectLas : public testing::Test {
protected:
    /// Returns the points with the fields that the store keeps.
    CloudPoints Write(const auto& cloud)
    {
        CloudPoints points = WriteCloud(source, cloud);
        for (auto& p : points) {
            p.gpsTime = p.pointSourceId = p.scanAngle = p.numberOfReturns = 0;
            p.hasGpsTime = false;
        }
        return points;
    }

    CloudPoints Load(const auto& cloud)
    {
        const CloudPoints points = Write(cloud);
        EXPECT_EQ(BuildError(), "");
        return points;
    }

    std::string BuildError(JqShared::CancelCallback canceled = {})
    {
        std::string message;
        const bool built = store.Build({}, canceled, &message);
        EXPECT_EQ(built, message.empty());
        EXPECT_EQ(store.IsLoaded(), message.empty());
        return message;
    }

    CloudPoints Visited(const MapExtent& range, const PointCloudBoxFilter& filter = {}) const
    {
        CloudPoints points;
        store.VisitPointsInRange(
            range, [&](const auto& p) { points.push_back(p); }, filter);
        return Sorted(points);
    }

    JqTest::TempFolder folder;
    const std::string source = folder.utf8Path("测区.LAZ");
    DirectLasLodStore store{{source}};
};

using JqTest::TestCloud;

TEST_F(DirectLas, RangesAgreeWithBruteForceOnBothSidesOfZero)
{
    const auto all = Load(TestCloud{.count = 40'000, .east = -60, .north = -30, .shuffled = true});
    EXPECT_EQ(store.Message(), "已直接加载 1 个 LAS/LAZ，共 40000 个有效点。");
    EXPECT_TRUE(Sorted(store.QueryOverview(100'000).points) == Sorted(all));

    const auto inside = Sorted(Where(
        all, [](const auto& p) { return p.x >= -21.3 && p.x <= 9 && p.y >= -7.7 && p.y <= 500; }));
    EXPECT_TRUE(Sorted(store.QueryRange({-21.3, 9, -7.7, 500, 40'000}).points) == inside);
    EXPECT_TRUE(Visited({-21.3, 9, -7.7, 500}) == inside);
    EXPECT_TRUE(Visited({-21.3, 9, -7.7, 500}, [](const auto& box) { return box.minX < 0; }) ==
                Where(inside, [](const auto& p) { return p.x < 0; }));
    EXPECT_TRUE(Visited({all[5].x, all[5].x, all[5].y, all[5].y}) == CloudPoints{all[5]});

    const auto thin = store.QueryRange({-21.3, 9, -7.7, 500, 500});
    const auto dense = store.QueryRange({-21.3, 9, -7.7, 500, 2000});
    EXPECT_EQ(thin.matched, inside.size());
    EXPECT_THAT(thin.points.size(), testing::AllOf(testing::Gt(430u), testing::Le(500u)));
    EXPECT_TRUE(IsSubset(thin.points, dense.points) && IsSubset(dense.points, inside));

    EXPECT_EQ(store.QueryRange({1, 1, 0, 5, 10}).message, "查询范围无效。");
    EXPECT_EQ(store.QueryRange({0, 1, 0, 5, 0}).message, "查询点数上限必须大于 0。");
    EXPECT_TRUE(store.QueryRange({900, 901, 0, 5, 10}).success);
}

TEST_F(DirectLas, ViewAndProfileAgreeWithBruteForce)
{
    const auto all = Load(TestCloud{.count = 40'000});
    const auto view = store.QueryRange({0, 1e9, 0, 1e9, 40'000, true, Camera::matrix});
    EXPECT_TRUE(Sorted(view.points) == Sorted(Where(all, Camera::Sees)));
    EXPECT_EQ(view.matched, view.points.size());

    const PointCloudProfileRequest line{East - 9, North + 3, East + 81, North + 90, 0.5};
    const auto profile = store.ExtractProfile(line, {}, {});
    ExpectProfileOf(all, line, profile);
    EXPECT_LT(profile.inspectedPoints, all.size() / 10);
    EXPECT_GT(profile.skippedBlocks, 1000u);

    int polls = 0;
    const auto stopped = store.ExtractProfile({East, North + 50, East + 99, North + 50, 90}, {},
                                              [&] { return ++polls > 3; });
    EXPECT_TRUE(stopped.canceled && !stopped.success && stopped.points.empty());
    EXPECT_EQ(store.ExtractProfile({0, 0, 1, 1}, {}, {}).skippedSources, 1u);
}

TEST_F(DirectLas, BatchesHoldEveryPointAndNeverMixBlocks)
{
    CloudPoints points(70'000, {.x = 1, .y = 1});
    points.insert(points.end(),
                  {{.x = 31, .y = 31}, {.x = 33, .y = 1}, {.x = -1, .y = 1}, {.x = -32, .y = 1}});
    Load(points);
    std::vector<std::size_t> sizes;
    store.VisitPointBlocks([&](const auto& batch) { sizes.push_back(batch.size()); });
    EXPECT_THAT(sizes, testing::ElementsAre(2, 35'000, 35'000, 1, 1));
}

TEST_F(DirectLas, BatchesLieSideBySide)
{
    for (const double side : {20, 4}) { // the second with cells denser than a batch
        Load(TestCloud{.count = 400'000, .width = side, .height = side});
        double area = 0;
        store.VisitPointBlocks([&](const auto& batch) {
            PointCloudBounds box = PointCloudBounds::Empty();
            for (const auto& point : batch)
                box.Include(point.x, point.y, point.z);
            area += (box.maxX - box.minX) * (box.maxY - box.minY);
        });
        EXPECT_LE(area, side * side * 1.001);
    }
}

TEST_F(DirectLas, AnExtentStatedBeforeRoundingHoldsTheOutermostPoints)
{
    const MapExtent exact{East + 0.0004, East + 9.9996, North + 0.0004, North + 9.9996};
    Write(CloudPoints{{.x = exact.minX, .y = exact.minY}, {.x = exact.maxX, .y = exact.maxY}});
    JqTest::SetHeaderExtent(source, exact);
    ASSERT_EQ(BuildError(), "");
    EXPECT_EQ(store.PointsOutsideHeaders(), 0u);
}

TEST_F(DirectLas, ColoursThatNobodyFilledInAreNone)
{
    CloudPoints points(100);
    Load(points);
    EXPECT_TRUE(store.IsColourEmpty() && !store.AllHaveColour());
    points.back().blue = 1;
    Load(points);
    EXPECT_TRUE(!store.IsColourEmpty() && store.AllHaveColour());
}

// The points are a hole in the file.
TEST_F(DirectLas, ACloudThatNeedsMoreMemoryThanThereIsGetsTheWayOut)
{
    store.SetSources({folder.utf8Path("huge.las")});
    WriteCloud(folder.utf8Path("huge.las"), {.count = 1}, {.format = 6});
    const std::uint64_t count = 1ull << 35;
    Patch(folder.utf8Path("huge.las"), 247, count);
    std::filesystem::resize_file(folder.utf8Path("huge.las"), 400 + 30 * count);
    EXPECT_THAT(BuildError(), testing::AllOf(testing::StartsWith("内存不足："),
                                             testing::HasSubstr("点云分层转换")));
}

TEST_F(DirectLas, AnAbsurdExtentCostsNothing)
{
    const auto all = Write(TestCloud{});
    JqTest::SetHeaderExtent(source, {-8e307, 8e307, -8e307, 8e307});
    ASSERT_EQ(BuildError(), "");
    EXPECT_EQ(store.CellSize(), 200);
    EXPECT_EQ(store.QueryOverview(5000).points.size(), all.size());
    EXPECT_EQ(Visited(store.Bounds().Range()).size(), all.size());
    EXPECT_TRUE(store.ExtractProfile({0, 0, 1e15, 1e15}, {}, {}).success);
}

TEST_F(DirectLas, ReportsProgressAndIsEmptyAfterAnyFailure)
{
    Write(TestCloud{.count = 500'000});
    std::vector<int> percents;
    EXPECT_TRUE(
        store.Build([&](int percent, const auto&) { percents.push_back(percent); }, {}, nullptr));
    EXPECT_THAT(percents, testing::ElementsAre(1, 45, 90, 100));

    int polls = 0;
    EXPECT_EQ(BuildError([&] { return ++polls > 2; }), "直接点云加载已取消。");
    EXPECT_EQ(store.PointCount(), 0u);
    EXPECT_EQ(store.Bounds(), PointCloudBounds());
    EXPECT_EQ(store.QueryOverview(10).message, "点云内存索引尚未建立。");

    Write(CloudPoints{{.x = 1e13}});
    EXPECT_EQ(BuildError(), "点云坐标超出显示网格索引范围。");
    Write(CloudPoints{});
    EXPECT_EQ(BuildError(), "点云没有点记录：" + source);
    store.SetSources({"/a/../b.txt"});
    EXPECT_EQ(BuildError(), "只能直接加载 LAS/LAZ：/b.txt");
    store.SetSources({});
    EXPECT_EQ(BuildError(), "请先设置至少一个 LAS/LAZ 文件。");
}

} // namespace

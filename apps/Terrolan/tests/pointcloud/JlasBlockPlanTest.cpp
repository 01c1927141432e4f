#include "pointcloud/JlasBlockPlan.h"

#include <gtest/gtest.h>
#include <osg/Matrixd>

using namespace Terrolan;
using namespace JqDomain;

namespace {

/// Square tiles from (0, 0) on, with levels that keep every 1st, 4th, 16th … point.
PointCloudPackageInfo tiles(int side, std::uint64_t pointsEach, double tileSize = 100)
{
    PointCloudPackageInfo info;
    info.maxX = info.maxY = side * tileSize;
    for (int level = 0; level < 6; ++level)
        info.levels.push_back({level, side, side, std::uint64_t(1) << 2 * level});
    for (unsigned y = 0; y < unsigned(side); ++y)
        for (unsigned x = 0; x < unsigned(side); ++x)
            info.finestTiles.push_back({x, y, pointsEach, 0, 10});
    return info;
}

void look(JlasBlockPlan& plan, const osg::Matrixd& camera, int pixels, double scale = 1)
{
    PointCloudViewProjection matrix;
    std::copy_n(camera.ptr(), 16, matrix.begin());
    plan.select(matrix, pixels, pixels, scale);
}

osg::Matrixd fromAbove(double west, double south, double size)
{
    return osg::Matrixd::ortho(west, west + size, south, south + size, -1e8, 1e8);
}

/// Loads as a stream would. False when that doesn't end.
bool settle(JlasBlockPlan& plan, std::uint64_t pointsEach)
{
    plan.apply();
    for (int loads = 0; loads <= plan.blockCount(); ++loads) {
        const auto next = plan.missing(1);
        if (next.empty())
            return true;
        plan.addLoaded(next[0], pointsEach >> 2 * next[0].level);
        plan.apply();
    }
    return false;
}

TEST(JlasBlockPlan, NeighboursLeaveNoGapAndDontOverlap)
{
    PointCloudPackageInfo info = tiles(7, 1);
    info.minX = 38'500'000.123, info.maxX = 38'501'234.567;
    const JlasBlockPlan plan(info);
    for (int x = 0; x < 6; ++x)
        EXPECT_EQ(std::nextafter(plan.bounds(x).maxX, HUGE_VAL), plan.bounds(x + 1).minX);
    EXPECT_EQ(plan.bounds(0).minX, info.minX);
    EXPECT_EQ(plan.bounds(6).maxX, info.maxX);
}

TEST(JlasBlockPlan, TheLevelFollowsTheAreaOnTheScreen)
{
    // A block that fills the screen has a budget of two points a pixel.
    const struct {
        int pixels;
        double scale;
        double budget;
        int level;
    } cases[] = {{1000, 1, 1'500'000, 0}, {400, 1, 320'000, 1}, {400, 2, 1'280'000, 0},
                 {400, 0.1, 320'000, 1},  {200, 1, 80'000, 2},  {5, 1, 1024, 5}};
    for (const auto& [pixels, scale, budget, level] : cases) {
        JlasBlockPlan plan(tiles(1, 400'000));
        look(plan, fromAbove(0, 0, 100), pixels, scale);
        EXPECT_NEAR(plan.selection().at(0).budget, budget, 0.01);
        EXPECT_EQ(plan.selection().at(0).key.level, level) << pixels;
    }
}

TEST(JlasBlockPlan, TheCentreLoadsFirstTheMarginLastAndCoarser)
{
    JlasBlockPlan plan(tiles(9, 1000));
    look(plan, fromAbove(305, 305, 290), 1000);
    ASSERT_EQ(plan.selection().size(), 25u);
    EXPECT_EQ(plan.selection()[0].key.block, 40);
    for (std::size_t i = 0; i < 25; ++i)
        EXPECT_EQ(plan.selection()[i].key.level, i < 9 ? 0 : 1) << i;
}

TEST(JlasBlockPlan, BlocksBehindTheCameraAreLeftOut)
{
    JlasBlockPlan plan(tiles(3, 1000));
    look(plan,
         osg::Matrixd::lookAt(osg::Vec3d(150, 150, 5), {150, 300, 5}, {0, 0, 1}) *
             osg::Matrixd::perspective(30, 1, 1, 1e8),
         100);
    for (const auto& wish : plan.selection())
        EXPECT_GE(wish.key.block, 3);
    const auto around =
        std::ranges::find(plan.selection(), JlasBlockKey{4, 0}, &JlasBlockPlan::Wish::key);
    ASSERT_NE(around, plan.selection().end());
    EXPECT_NEAR(around->budget, 2.8 * 2.8 * 100 * 100 / 2, 1e-6);
}

TEST(JlasBlockPlan, ASmallZoomKeepsTheLevelAndAnOldLevelStaysUntilTheNewOneIsThere)
{
    JlasBlockPlan plan(tiles(1, 400'000));
    look(plan, fromAbove(0, 0, 100), 440); // budget 387,200
    ASSERT_TRUE(settle(plan, 400'000));
    look(plan, fromAbove(0, 0, 100), 452);
    EXPECT_TRUE(plan.missing(1).empty());

    look(plan, fromAbove(0, 0, 100), 600);
    plan.apply();
    EXPECT_EQ(plan.shownLevel(0), 1);
    ASSERT_TRUE(settle(plan, 400'000));
    EXPECT_EQ(plan.shownLevel(0), 0);

    look(plan, fromAbove(5000, 0, 100), 600);
    plan.apply();
    EXPECT_EQ(plan.shownLevel(0), std::nullopt);
}

TEST(JlasBlockPlan, LoadingEndsWithEveryWishShownAfterEachPanOfALargeScreen)
{
    constexpr std::uint64_t points = 250'000;
    JlasBlockPlan plan(tiles(30, points));
    for (int pan = 0; pan < 40; ++pan) {
        look(plan, fromAbove(500 + pan * 170 % 1500, 700 + pan * 230 % 900, 500 + pan % 3 * 200),
             2000, 2);
        ASSERT_TRUE(settle(plan, points)) << pan;
        EXPECT_LE(plan.cacheBytes(), 384u << 20);
        for (const auto& wish : plan.selection())
            ASSERT_EQ(plan.shownLevel(wish.key.block), wish.key.level) << pan;
    }
}

/// Points as a scanner at (x, y) spreads them over level ground, all within 49 m.
std::vector<PointCloudPackagePoint> scan(double x, double y, int count)
{
    constexpr double height = 1.7;
    std::vector<PointCloudPackagePoint> points;
    for (int i = 0; i < count; ++i) {
        const double sine = 0.035 + 0.965 * (i + 0.5) / count, turn = 2.399963 * i;
        const double range = height * std::sqrt(1 / (sine * sine) - 1);
        points.push_back({.x = x + range * std::cos(turn), .y = y + range * std::sin(turn)});
    }
    return points;
}

TEST(JlasBlockPlan, AroundAScannerAViewDownToTheSinglePointGetsTheFinestLevel)
{
    constexpr std::uint64_t total = 20'000'000;
    const auto sample = scan(50, 50, 80'000);
    JlasBlockPlan plan(tiles(1, total), sample);
    EXPECT_GE(plan.blockCount(), 40);
    for (const auto& point : sample) {
        int holders = 0;
        for (int i = 0; i < plan.blockCount(); ++i)
            holders += plan.bounds(i).Range().Contains(point.x, point.y);
        ASSERT_EQ(holders, 1) << point.x << ' ' << point.y;
    }

    look(plan, fromAbove(55, 49, 2), 900);
    for (const auto& wish : plan.selection())
        if (wish.priority < 100) {
            EXPECT_EQ(wish.key.level, 0);
        }
    look(plan, fromAbove(0, 0, 100), 900);
    EXPECT_EQ(std::ssize(plan.selection()), plan.blockCount());
    EXPECT_LT(std::ranges::count(plan.selection(), 0, [](auto& wish) { return wish.key.level; }),
              plan.blockCount() / 2);
}

TEST(JlasBlockPlan, NoSeamShowsAroundAScanner)
{
    constexpr double total = 20'000'000, tileSize = 22, middle = 55, pixelsPerMetre = 8;
    const auto sample = scan(middle, middle, 80'000);
    PointCloudPackageInfo info = tiles(5, 0, tileSize);
    for (const auto& point : sample)
        info.finestTiles[int(point.y / tileSize) * 5 + int(point.x / tileSize)].pointCount +=
            std::uint64_t(total) / sample.size();
    JlasBlockPlan plan(info, sample);
    look(plan, fromAbove(0, 0, 110), int(110 * pixelsPerMetre));

    /// How much of the ground is covered by points of 2 × 2 pixels.
    const auto coverage = [&](double x, double y) {
        const auto wish = std::ranges::find_if(plan.selection(), [&](const auto& candidate) {
            return plan.bounds(candidate.key.block).Range().Contains(x, y);
        });
        const double distance = std::hypot(x - middle, y - middle, 1.7);
        const double perSquareMetre = total * 1.7 / (2 * M_PI * 0.965 * std::pow(distance, 3));
        const double shown = perSquareMetre / double(1 << 2 * wish->key.level);
        return 1 - std::exp(-4 * shown / (pixelsPerMetre * pixelsPerMetre));
    };
    for (const double edge : {22., 44., 66., 88.})
        for (double along = 25; along < 85; along += 0.5) {
            EXPECT_NEAR(coverage(edge - 0.01, along), coverage(edge + 0.01, along), 0.25)
                << edge << ' ' << along;
            EXPECT_NEAR(coverage(along, edge - 0.01), coverage(along, edge + 0.01), 0.25)
                << along << ' ' << edge;
        }
}

TEST(JlasBlockPlan, ZeroStepsAndTileCountsCountAsOne)
{
    PointCloudPackageInfo info = tiles(1, 5000);
    info.levels = {{}};
    JlasBlockPlan plan(info);
    look(plan, fromAbove(0, 0, 100), 10);
    EXPECT_EQ(plan.missing(9), (std::vector<JlasBlockKey>{{0, 0}}));
}

} // namespace

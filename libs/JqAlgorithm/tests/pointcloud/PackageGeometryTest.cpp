#include "ErrorOf.h"
#include "pointcloud/PackageLevelPlan.h"
#include "pointcloud/ProfileBand.h"
#include "pointcloud/ScreenAreaSampler.h"

#include <gtest/gtest.h>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

TEST(PackageLevelPlan, HalvesTheGridUpToOneSmallTile)
{
    const struct {
        std::uint64_t points;
        MapExtent extent;
        int columns, rows;
        std::size_t levels;
    } cases[] = {
        {1000, {0, 10, 0, 10}, 1, 1, 1},         {1000, {0, 40, 0, 10}, 2, 1, 2},
        {500'000, {0, 10, 0, 10}, 2, 1, 3},      {5'000'000'000, {0, 10'000, 0, 1}, 8192, 2, 14},
        {1000, {0, 1e300, 0, 1}, 16'384, 1, 15}, {1000, {-1e308, 1e308, -1e308, 1e308}, 1, 1, 1},
    };
    for (const auto& [points, extent, columns, rows, count] : cases) {
        const auto levels = PlanPackageLevels(points, extent, {});
        EXPECT_EQ(std::tuple(levels[0].tileCountX, levels[0].tileCountY, levels.size()),
                  std::tuple(columns, rows, count));
        EXPECT_EQ(levels.back().tileCountX * levels.back().tileCountY, 1);
        EXPECT_EQ(levels[0].ColumnOf(-1e308), 0);
        EXPECT_EQ(levels[0].ColumnOf(1e308), columns - 1);
    }
}

TEST(ProfileBand, IncludesItsEdgesAndRefusesWhatIsNoBand)
{
    const ProfileBand band = NormalizeProfileRequest({10, 5, 10, 25, 2});
    EXPECT_TRUE(band.Contains(9, 5) && band.Contains(11, 25));
    EXPECT_FALSE(band.Contains(10, 25.001) || band.Contains(10, 4.999) || band.Contains(11.001, 9));

    const char* badWidth = "断面总宽度必须在 0.01 至 100 米之间。";
    const std::pair<PointCloudProfileRequest, const char*> cases[] = {
        {{0, 0, 1, 1, 0.01}, ""},
        {{0, 0, 1, 1, 100}, ""},
        {{0, 0, 1, 1, 0.009}, badWidth},
        {{0, 0, 1, 1, NAN}, badWidth},
        {{INFINITY, 0, 1, 1, 0}, "断面起点或终点坐标无效。"},
        {{0, 0, 0.005, 0, 1}, "断面起点和终点距离过近。"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(ErrorOf([&] { NormalizeProfileRequest(test.first); }), test.second);
}

TEST(ScreenAreaSampler, FillsTheBudgetEvenlyAndTheFocusFourTimesAsDensely)
{
    ScreenAreaSampler sampler({.maxPoints = 30'000, .focusNdcX = 0.75, .focusNdcY = -0.5});
    std::uint64_t number = 0;
    for (double y = -1.499; y < 1.5; y += 0.004)
        for (double x = -1.499; x < 1.5; x += x < 0 ? 0.002 : 0.004) // the left half is denser
            sampler.Offer(x, y, ScreenAreaSampler::KeyOf(160, number++), {.x = x, .y = y});
    const auto points = sampler.Points();
    EXPECT_EQ(points.size(), 30'000u);
    const auto around = [&](double x, double y) {
        return double(std::ranges::count_if(points, [&](const auto& p) {
            return std::abs(p.x - x) < 0.25 && std::abs(p.y - y) < 0.25;
        }));
    };
    EXPECT_NEAR(around(-0.75, 0.5) / around(0.75, 0.5), 1, 0.1);
    EXPECT_NEAR(around(0.75, -0.5) / around(0.75, 0.5), 4, 0.4);
}

} // namespace

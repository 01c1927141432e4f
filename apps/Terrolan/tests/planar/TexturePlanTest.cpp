#include "planar/TexturePlan.h"

#include <gmock/gmock.h>

using namespace Terrolan;
using JqDomain::PixelWindow;

namespace {

/// Pixels of 1 m from (0, 0) to the south-east.
RasterLevels pyramid(int side, int count)
{
    RasterLevels levels;
    for (int i = 0; i < count; ++i)
        levels.push_back({i, side >> i, side >> i, 0, 0, double(1 << i), -double(1 << i)});
    return levels;
}

MapViewport viewOf(const PixelWindow& metres, double resolution)
{
    return {{double(metres.x), double(metres.x + metres.width), -double(metres.y + metres.height),
             -double(metres.y)},
            int(metres.width / resolution),
            int(metres.height / resolution)};
}

TEST(TexturePlanTest, AWindowHasAlignedMarginsAndFitsTheTexture)
{
    const auto small =
        PlanWindowTexture(pyramid(1000, 1), viewOf({300, 600, 400, 100}, 1), 4096, false);
    EXPECT_EQ(small->window, (PixelWindow{0, 512, 1000, 256}));
    const auto large =
        PlanWindowTexture(pyramid(9000, 1), viewOf({0, 0, 9000, 2400}, 10), 4096, false);
    EXPECT_EQ(large->window, (PixelWindow{0, 0, 9000, 3072}));
    EXPECT_EQ(std::pair(large->width, large->height), std::pair(2250, 768));
    EXPECT_FALSE(PlanWindowTexture(pyramid(1000, 1), viewOf({1000, 0, 50, 50}, 1), 4096, false));
}

TEST(TexturePlanTest, TheLevelSuitsTheScreenAndTheTextureLimit)
{
    const RasterLevels levels = pyramid(16384, 5);
    for (const auto& [resolution, level] : {std::pair{0.5, 0}, {1.5, 0}, {1.7, 1}, {100.0, 4}})
        EXPECT_EQ(PlanTileTexture(levels, viewOf({0, 0, 1000, 1000}, resolution), 512)->level.index,
                  level);
    EXPECT_EQ(PlanTileTexture(levels, viewOf({100, 0, 4096, 500}, 1), 512)->level.index, 1);

    const TexturePlan coarse = PlanCoarseTexture(levels, 1500);
    EXPECT_EQ(std::pair(coarse.level.index, coarse.width), std::pair(3, 1500));
}

TEST(TexturePlanTest, PanningInsideTheMarginReadsNothing)
{
    const RasterLevels levels = pyramid(16384, 3);
    const auto plan = [&](const MapViewport& view) {
        return *PlanWindowTexture(levels, view, 4096, false);
    };
    const TexturePlan shown = plan(viewOf({2000, 2000, 800, 800}, 1));
    const struct {
        MapViewport view;
        bool needless;
    } cases[] = {
        {viewOf({2150, 2000, 800, 800}, 1), true},
        {viewOf({2400, 2000, 800, 800}, 1), false},
        {viewOf({2100, 2100, 80, 80}, 0.1), true}, // there are no finer pixels
    };
    for (const auto& c : cases)
        EXPECT_EQ(shown.makesNeedless(plan(c.view), c.view), c.needless) << c.view.extent.minX;
}

} // namespace

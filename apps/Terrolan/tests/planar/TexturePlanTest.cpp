#include "planar/TexturePlan.h"

#include <QSize>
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

TEST(TexturePlanTest, AWindowHasAlignedMarginsWhereTheTextureHasRoom)
{
    const auto small = PlanWindowTexture(pyramid(1000, 1), viewOf({300, 600, 400, 100}, 1));
    EXPECT_EQ(small->window, (PixelWindow{0, 512, 1000, 256}));
    EXPECT_FALSE(PlanWindowTexture(pyramid(1000, 1), viewOf({1000, 0, 50, 50}, 1)));
    const auto vast = PlanWindowTexture(pyramid(30000, 1), viewOf({9000, 9000, 8000, 4000}, 1));
    EXPECT_EQ(vast->window, (PixelWindow{8960, 8960, 8192, 4096}));
}

TEST(TexturePlanTest, ALargeMonitorGetsEveryPixelThatItCanShow)
{
    for (const QSize screen : {QSize(1000, 600), {1920, 1080}, {2560, 1440}, {3840, 2160}}) {
        for (const double pixelsOnScreen : {1.0, 1.1, 1.4, 1.59, 1.8}) {
            const PixelWindow seen{5000, 5000, int(screen.width() * pixelsOnScreen),
                                   int(screen.height() * pixelsOnScreen)};
            const MapViewport view = viewOf(seen, pixelsOnScreen);
            const auto window = PlanWindowTexture(pyramid(30000, 1), view);
            EXPECT_EQ(window->width, window->window.width) << screen.width() << pixelsOnScreen;
            EXPECT_TRUE(window->covers(view.extent));
            const auto tiles = PlanTileTexture(pyramid(30000, 5), view, 512);
            EXPECT_EQ(tiles->level.index, pixelsOnScreen < 1.6 ? 0 : 1) << screen.width();
        }
    }
    // What no screen shows is averaged, by the exact factor.
    const auto far = PlanWindowTexture(pyramid(9000, 1), viewOf({0, 0, 9000, 2400}, 10));
    EXPECT_EQ(std::pair(far->width, far->height), std::pair(1125, 384));
}

TEST(TexturePlanTest, TheLevelSuitsTheScreenAndTheTextureLimit)
{
    const RasterLevels levels = pyramid(16384, 5);
    for (const auto& [resolution, level] : {std::pair{0.5, 0}, {1.5, 0}, {1.7, 1}, {100.0, 4}})
        EXPECT_EQ(PlanTileTexture(levels, viewOf({0, 0, 1000, 1000}, resolution), 512)->level.index,
                  level);
    EXPECT_EQ(PlanTileTexture(levels, viewOf({100, 0, 8192, 500}, 1), 512)->level.index, 1);

    const TexturePlan coarse = PlanCoarseTexture(levels, 1500);
    EXPECT_EQ(std::pair(coarse.level.index, coarse.width), std::pair(3, 1500));
}

TEST(TexturePlanTest, OnlyWhatIsNewOrSharperIsRead)
{
    const RasterLevels levels = pyramid(16384, 1);
    const auto plan = [&](const MapViewport& view) { return *PlanWindowTexture(levels, view); };
    const TexturePlan close = plan(viewOf({2000, 2000, 800, 800}, 1));
    const TexturePlan distant = plan(viewOf({2000, 2000, 3200, 3200}, 2.2));
    const TexturePlan whole = PlanCoarseTexture(levels, 1024);
    const struct {
        const TexturePlan& shown;
        MapViewport view;
        bool needless;
    } cases[] = {
        {close, viewOf({2150, 2000, 800, 800}, 1), true},
        {close, viewOf({2400, 2000, 800, 800}, 1), false},
        {close, viewOf({2100, 2100, 80, 80}, 0.1), true}, // there are no finer pixels
        {distant, viewOf({2400, 2400, 2000, 2000}, 1.4), false},
        {whole, viewOf({0, 0, 16384, 16384}, 16), true},
        {whole, viewOf({0, 0, 16384, 16384}, 13), false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.shown.makesNeedless(plan(c.view), c.view), c.needless) << c.view.extent.minX;
}

} // namespace

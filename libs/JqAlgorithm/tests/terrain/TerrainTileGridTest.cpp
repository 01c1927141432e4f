#include "terrain/TerrainTileGrid.h"

#include <gtest/gtest.h>

using namespace JqAlgorithm;
using namespace JqDomain;

TEST(TerrainTileGrid, RecommendsTheLevelThatThePixelsFill)
{
    const struct {
        double pixel;
        int samples, level;
    } cases[] = {{0.0001, 33, 15}, {0.0001, 17, 16}, {1 / 3600.0, 33, 14}, {1, 33, 2},
                 {30, 33, 0},      {0, 33, -1},      {NAN, 33, -1},        {1, 1, -1}};
    for (const auto& c : cases)
        EXPECT_EQ(RecommendMaxLod(c.pixel, c.samples), c.level) << c.pixel;
    EXPECT_EQ(RecommendMaxLodForExtent({116, 116.12, 30, 30.09}, 10000, 9000, 33), 18);
}

TEST(TerrainTileGrid, ARangeEndsWithTheExtent)
{
    EXPECT_EQ(FinestTileRange({90, 135, 0, 45}, 3), (TileRange{12, 13, 2, 3}));
    EXPECT_EQ(FinestTileRange({-180, 180, -90, 90}, 30), (TileRange{0, 2147483647, 0, 1073741823}));
    EXPECT_FALSE(FinestTileRange({90, 135, 0, 45}, 31));
}

TEST(TerrainTileGrid, AFootprintKeepsTheTilesThatItTouches)
{
    const RasterPoint diamond[] = {{0, 10}, {10, 0}, {0, -10}, {-10, 0}};
    EXPECT_TRUE(TileIntersectsFootprint({1, 2, 1, 2}, diamond));       // inside
    EXPECT_TRUE(TileIntersectsFootprint({-20, 20, -20, 20}, diamond)); // around it
    EXPECT_TRUE(TileIntersectsFootprint({-20, 20, 3, 4}, diamond));    // only edges cross
    EXPECT_TRUE(TileIntersectsFootprint({5, 8, 5, 8}, diamond));       // a corner on an edge
    EXPECT_FALSE(TileIntersectsFootprint({6, 8, 6, 8}, diamond));
}

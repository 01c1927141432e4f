#include "vector/RasterMorphology.h"

#include "vector/GroundFilter.h"

#include <gtest/gtest.h>

#include <random>

using namespace JqAlgorithm;

namespace {

MaskGrid Drawn(const std::vector<std::string>& rows)
{
    MaskGrid mask(rows[0].size(), rows.size());
    mask.ForEach({}, [&](int x, int y, int i) { mask[i] = rows[y][x] == '#'; });
    return mask;
}

/// As published, every cell in every pass, but for cells with two neighbours.
void ThinPlainly(MaskGrid& m)
{
    for (int phase = 0, idle = 0; idle < 2; phase ^= 1) {
        const MaskGrid s = m;
        for (int y = 1; y < m.height - 1; ++y) {
            for (int x = 1; x < m.width - 1; ++x) {
                const int p[] = {s(x, y - 1),     s(x + 1, y - 1), s(x + 1, y),
                                 s(x + 1, y + 1), s(x, y + 1),     s(x - 1, y + 1),
                                 s(x - 1, y),     s(x - 1, y - 1), s(x, y - 1)};
                int a = 0, b = 0;
                for (int i = 0; i < 8; ++i)
                    a += p[i] < p[i + 1], b += p[i];
                const int held = phase ? p[0] * p[2] * p[6] + p[0] * p[4] * p[6]
                                       : p[0] * p[2] * p[4] + p[2] * p[4] * p[6];
                if (b >= 3 && b <= 6 && a == 1 && !held)
                    m(x, y) = 0;
            }
        }
        idle = m.cells == s.cells ? idle + 1 : 0;
    }
}

} // namespace

TEST(RasterMorphology, MinFilterEqualsAScanOfTheClippedWindow)
{
    std::mt19937 random;
    HeightGrid source(37, 19);
    std::ranges::generate(source.cells, [&] { return random() % 1000; });
    for (const int radius : {1, 2, 7, 18, 30, 500}) {
        HeightGrid filtered = source;
        MinFilter(filtered, radius);
        source.ForEach({}, [&](int x, int y, int index) {
            float lowest = source[index];
            source.ForEach({}, [&](int u, int v, int other) {
                if (std::max(std::abs(u - x), std::abs(v - y)) <= radius)
                    lowest = std::min(lowest, source[other]);
            });
            ASSERT_EQ(filtered[index], lowest) << radius << ": " << x << ", " << y;
        });
    }
}

TEST(RasterMorphology, ComponentsAreNumberedByTheirFirstCells)
{
    const MaskGrid mask = Drawn({"#.#.#.", "#...#.", "#####.", ".....#"});
    const LabelRuns four = LabelComponents(mask, Neighbours::Four);
    EXPECT_EQ(four.count, 3);
    EXPECT_EQ((std::array{four.At(4, 0), four.At(2, 0), four.At(5, 3)}), (std::array{1, 2, 3}));
    EXPECT_EQ(LabelComponents(mask, Neighbours::Eight).count, 2);
}

TEST(RasterMorphology, ThinningTheRimEqualsThinningEverything)
{
    std::mt19937 random;
    for (const unsigned holes : {2, 5, 40, 300}) {
        MaskGrid mask(61, 47);
        std::ranges::generate(mask.cells, [&] { return random() % holes != 0; });
        MaskGrid expected = mask;
        ThinPlainly(expected);
        ThinZhangSuen(mask);
        EXPECT_EQ(mask.cells, expected.cells) << holes;
    }
}

TEST(GroundFilter, GapsTakeTheNearestHeight)
{
    HeightGrid heights(6, 1);
    heights.cells = {NAN, 1, NAN, NAN, NAN, 2};
    EXPECT_FALSE(FillDsmGaps(heights, Drawn({"......"})));
    EXPECT_TRUE(FillDsmGaps(heights, Drawn({".#...#"})));
    EXPECT_EQ(heights.cells, (std::vector<float>{1, 1, 1, 1, 2, 2}));
}

TEST(GroundFilter, StripsGiveTheSameHeightsAsTheWhole)
{
    std::mt19937 random;
    HeightGrid surface(60, 400);
    surface.ForEach({}, [&](int x, int y, int i) {
        surface[i] = 100 + 0.1 * y + (x / 12 + y / 17) % 3 * 4 + random() % 100 * 0.001;
    });
    const auto level = [&](int cellsAtOnce) {
        std::vector<int> strips;
        HeightGrid heights = surface;
        LevelGround(heights, {.maxRadius = 10, .cellsAtOnce = cellsAtOnce}, 0.5,
                    [&](int firstRow, const HeightGrid& above) {
                        strips.push_back(above.height);
                        // What the caller sees around the strip is the surface still.
                        for (int y = std::max(0, firstRow - 10);
                             y < std::min(400, firstRow + above.height + 10); ++y)
                            ASSERT_EQ(heights(30, y), surface(30, y)) << firstRow;
                    });
        return std::pair(heights.cells, strips);
    };
    const auto [whole, one] = level(60 * 400);
    EXPECT_EQ(one, std::vector{400});
    const auto [pieces, strips] = level(60 * 90);
    EXPECT_EQ(strips, (std::vector{90, 90, 90, 90, 40}));
    EXPECT_EQ(pieces, whole);
}

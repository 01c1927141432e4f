#include "vector/BuildingExtraction.h"

#include "vector/OutlineRegularization.h"

#include <gtest/gtest.h>

#include <random>

using namespace JqAlgorithm;

namespace {

/// 30 × 30 m in pixels of 0.1 m, far from the origin; `height` gets metres from the centre.
SurfaceBlock Site(const std::function<double(double, double)>& height)
{
    SurfaceBlock block{.heights{300, 300},
                       .valid{300, 300, 1},
                       .pixelSize = 0.1,
                       .place{39500000, 0.1, 0, 3400030, 0, -0.1}};
    block.heights.ForEach({}, [&](int x, int y, int i) {
        block.heights[i] = 50 + height((x - 149.5) / 10, (y - 149.5) / 10);
    });
    return block;
}

ExtractedObjects Extract(const SurfaceBlock& block)
{
    return ExtractBuildingsFromDsm(block, {});
}

} // namespace

TEST(BuildingExtraction, AWallIsFoundInOnePieceInEveryDirection)
{
    for (int degrees = 0; degrees < 180; degrees += 9) {
        const double c = std::cos(degrees * M_PI / 180), s = std::sin(degrees * M_PI / 180);
        const double halfWidth = degrees % 2 ? 0.45 : 0.15;
        const auto found = Extract(Site([&](double x, double y) {
            const double along = x * c + y * s, across = y * c - x * s - 0.05;
            return std::abs(along) < 10 && std::abs(across) < halfWidth ? 2 : 0;
        }));
        ASSERT_EQ(found.walls.size(), 1u) << degrees;
        // Thinning eats into the ends of an oblique strip.
        EXPECT_NEAR(PlaneDistance(found.walls[0].start, found.walls[0].end), 19.5, 0.6) << degrees;
    }
}

TEST(BuildingExtraction, AnEnclosureGivesItsFourSides)
{
    const auto found = Extract(Site([](double x, double y) {
        return std::abs(std::max(std::abs(x), std::abs(y)) - 10.05) < 0.15 ? 2 : 0;
    }));
    EXPECT_EQ(found.walls.size(), 4u);
}

TEST(BuildingExtraction, AWallReachesItsHouseInEveryDirection)
{
    for (int degrees = 0; degrees < 90; degrees += 10) {
        const double c = std::cos(degrees * M_PI / 180), s = std::sin(degrees * M_PI / 180);
        const auto found = Extract(Site([&](double x, double y) {
            const double along = x * c + y * s, across = std::abs(y * c - x * s);
            if (std::abs(along + 5) < 4 && across < 3)
                return 6;
            return along > -5 && along < 10 && across < 0.2 ? 2 : 0;
        }));
        ASSERT_EQ(found.walls.size(), 1u) << degrees;
        // The house's wall is a metre from the site's centre.
        const auto& [start, end, height] = found.walls[0];
        EXPECT_NEAR(PlaneDistance(start, end), 11, 0.5) << degrees;
    }
}

TEST(BuildingExtraction, AWoodOfSoftCrownsHasNoWalls)
{
    std::mt19937 random;
    std::vector<std::array<double, 3>> trees(40);
    for (auto& [x, y, height] : trees)
        x = random() % 300 / 10. - 15, y = random() % 300 / 10. - 15, height = 6 + random() % 10;
    const auto found = Extract(Site([&](double x, double y) {
        double top = 0;
        for (const auto& [east, south, height] : trees)
            top = std::max(
                top, height * std::exp(-(std::pow(x - east, 2) + std::pow(y - south, 2)) / 3));
        return top;
    }));
    EXPECT_EQ(found.walls.size(), 0u);
}

TEST(BuildingExtraction, HousesJoinedByAPassageFallApart)
{
    const auto found = Extract(Site([](double x, double y) {
        return std::abs(x) < 12 && std::abs(y) < (std::abs(x) > 3 ? 4 : 0.5) ? 6 : 0;
    }));
    EXPECT_EQ(found.buildings.size(), 2u);
}

TEST(BuildingExtraction, AClutteredPictureDropsOnlySmallObjects)
{
    for (const auto& [halfSide, kept] : {std::pair{3.2, 0u}, {4.0, 1u}}) {
        SurfaceBlock block = Site([half = halfSide](double x, double y) {
            return std::max(std::abs(x), std::abs(y)) < half ? 5 : 0;
        });
        EXPECT_EQ(Extract(block).buildings.size(), 1u);
        std::mt19937 random;
        block.texture = {300, 300};
        std::ranges::generate(block.texture.cells, [&] { return random() % 256; });
        EXPECT_EQ(Extract(block).buildings.size(), kept);
    }
}

TEST(OutlineRegularization, ACutCornerBecomesTheStepOfTheContourAndACircleStays)
{
    const Polyline contour{{0, 0},   {20, 0}, {20, 5}, {19.8, 5}, {15, 5},
                           {15, 10}, {5, 10}, {5, 15}, {0, 15},   {0, 0}};
    const Polyline simplified{{0, 0},  {20, 0}, {20, 5}, {15, 10},
                              {5, 10}, {5, 15}, {0, 15}, {0, 0}};
    const Polyline squared = RegularizeOutline(simplified, contour);
    EXPECT_EQ(squared.size(), 9u);
    EXPECT_NEAR(SignedPolygonArea(squared), 200, 1e-9);

    Polyline circle;
    for (int i = 0; i <= 12; ++i)
        circle.push_back({5 * std::cos(i * M_PI / 6), 5 * std::sin(i * M_PI / 6)});
    EXPECT_EQ(RegularizeOutline(circle, circle), circle);
}

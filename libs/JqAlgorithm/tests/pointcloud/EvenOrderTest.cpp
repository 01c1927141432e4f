#include "pointcloud/EvenOrder.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>
#include <set>

using namespace JqDomain;

TEST(EvenOrder, ItsFirstPointsCoverTheGroundHoweverDenseOnePartIs)
{
    // 100 x 100 points on 100 x 100 m, and ten times as many within a metre.
    std::vector<PointCloudPackagePoint> points;
    for (int i = 0; i < 10'000; ++i)
        points.push_back({.x = 4e7 + i % 100, .y = 4e6 + i / 100, .z = 5 * std::sin(i)});
    for (int i = 0; i < 100'000; ++i)
        points.push_back({.x = 4e7 + 50 + i % 317 / 317.0, .y = 4e6 + 50 + i / 317 / 317.0});

    const auto order = JqAlgorithm::EvenOrder(points, 1);
    EXPECT_EQ(std::set(order.begin(), order.end()).size(), points.size());
    std::set<std::pair<int, int>> covered; // squares of 10 m
    for (int i = 0; i < 1000; ++i)
        covered.insert({int(points[order[i]].x - 4e7) / 10, int(points[order[i]].y - 4e6) / 10});
    EXPECT_EQ(covered.size(), 100);
}

TEST(EvenOrder, FromAboveTreesTakeNoPointsFromTheClearing)
{
    std::vector<PointCloudPackagePoint> ground, forest;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> metres(0, 100);
    for (int i = 0; i < 60'000; ++i) {
        const double x = metres(random), y = metres(random);
        ground.push_back({.x = x, .y = y, .z = 5 * std::sin(x / 40)});
        forest.push_back({.x = x, .y = y, .z = x < 30 ? 0 : metres(random) / 4});
    }
    const auto groundOrder = JqAlgorithm::EvenOrder(ground, 1);
    EXPECT_NEAR(JqAlgorithm::CrowdingFromAbove(ground, groundOrder), 1, 0.05);

    const auto order = JqAlgorithm::EvenOrder(forest, 1);
    const double count = 20'000 * JqAlgorithm::CrowdingFromAbove(forest, order);
    std::set<std::pair<int, int>> covered; // by dots of 2 x 2 m
    for (int i = 0; i < count; ++i)
        for (const int right : {0, 1})
            for (const int up : {0, 1})
                covered.insert({int(forest[order[i]].x) + right, int(forest[order[i]].y) + up});
    EXPECT_GT(covered.size(), 0.99 * 101 * 101);
}

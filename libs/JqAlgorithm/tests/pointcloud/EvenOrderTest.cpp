#include "pointcloud/EvenOrder.h"

#include <gmock/gmock.h>

#include <cmath>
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

#include "projected/PointHeightIndex.h"

#include <gtest/gtest.h>

#include <random>

using Terrolan::PointHeightIndex;

TEST(PointHeightIndex, AgreesWithLookingAtEveryPoint)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<float> metres(-100, 100);
    const osg::ref_ptr points = new osg::Vec3Array;
    points->push_back({NAN, 0, 0});
    for (int i = 0; i < 2000; ++i)
        points->push_back({metres(random), metres(random) / 3, metres(random)});
    const osg::Vec3d origin(39500000, 4400000, 50);
    const PointHeightIndex index(points, origin);

    for (int i = 0; i < 1000; ++i) {
        const osg::Vec2d place(1.2 * metres(random), metres(random) / 2);
        const double radius = std::abs(metres(random)) / 5;
        std::optional<double> expected;
        double nearest = radius;
        for (const osg::Vec3& point : *points) {
            if (const double d = (osg::Vec2d(point.x(), point.y()) - place).length();
                d <= nearest) {
                nearest = d;
                expected = point.z() + origin.z();
            }
        }
        ASSERT_EQ(index.heightNear(origin.x() + place.x(), origin.y() + place.y(), radius),
                  expected);
    }
    for (const double radius : {0.0, -5.0, double(NAN)})
        EXPECT_FALSE(index.heightNear(origin.x(), origin.y(), radius));
}

TEST(PointHeightIndex, ACloudCountsOnASurfaceOnlyWhereItLiesAboveAllAround)
{
    // A roof of 20 x 20 m in the middle of level ground, and one point in about a square metre.
    std::mt19937 random(3);
    std::uniform_real_distribution<float> metres(-50, 50);
    const osg::ref_ptr points = new osg::Vec3Array;
    for (int i = 0; i < 10000; ++i) {
        const float x = metres(random), y = metres(random);
        points->push_back({x, y, std::max(std::abs(x), std::abs(y)) < 10 ? 8.0f : 0.0f});
    }
    const PointHeightIndex index(points, {});
    for (float along = -9; along <= 9; along += 0.1f) {
        EXPECT_EQ(index.heightOver(along, 10.9, 0.1), 0.1) << "beside the wall";
        EXPECT_EQ(index.heightOver(along / 2, along / 2, 0.1), 8) << "on the roof";
        EXPECT_EQ(index.heightOver(along, 51, -5), -5) << "beside the cloud";
    }
    EXPECT_EQ(index.heightOver(30, 30, std::nullopt), 0);
    EXPECT_FALSE(index.heightOver(54, 0, std::nullopt));
}

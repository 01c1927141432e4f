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

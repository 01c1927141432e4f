#include "pointcloud/PointCloudBulk.h"
#include "pointcloud/TestCloud.h"

#include <gtest/gtest.h>

using namespace JqTest;

namespace {

struct ShownCloud : Terrolan::PointDisplayArrays {
    explicit ShownCloud(const TestCloud& cloud)
    {
        auto all = JqDomain::PointCloudBounds::Empty();
        for (std::uint64_t i = 0; i < cloud.count; ++i)
            all.Include(cloud.Point(i).x, cloud.Point(i).y, cloud.Point(i).z);
        describeCloud(all, true);
        Terrolan::DisplayPoints points;
        for (std::uint64_t i = 0; i < cloud.count; ++i)
            points.add(cloud.Point(i), displayOrigin());
        setOverview(std::move(points));
    }
};

} // namespace

TEST(PointCloudBulk, IsTheWholeCloudWhenNoPointIsStray)
{
    for (const std::uint64_t count : {3, 150, 5000, 20'000})
        for (std::uint64_t seed = 1; seed <= 5; ++seed) {
            const ShownCloud cloud({.count = count, .width = 1000, .height = 500, .seed = seed});
            EXPECT_EQ(Terrolan::BulkOf(cloud), cloud.bounds()) << count;
        }
}

TEST(PointCloudBulk, LeavesOutStrayPointsInPlaceAndHeight)
{
    std::vector<osg::Vec3d> points;
    for (int i = 0; i < 10'000; ++i)
        points.emplace_back(500'000 + i % 100, 3'400'000 + i / 100, 600 + i % 7);
    const JqDomain::PointCloudBounds bulk{500'000, 500'099, 3'400'000, 3'400'099, 600, 606};
    auto all = bulk;
    for (const osg::Vec3d& stray : {osg::Vec3d(), {500'050, 3'400'050, -8000}}) {
        all.Include(stray.x(), stray.y(), stray.z());
        EXPECT_EQ(Terrolan::BulkOf(points, all), bulk); // a sample need not have it
        points.push_back(stray);
        EXPECT_EQ(Terrolan::BulkOf(points, all), bulk);
    }
}

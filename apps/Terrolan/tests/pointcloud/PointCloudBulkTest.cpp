#include "pointcloud/PointCloudBulk.h"
#include "pointcloud/TestCloud.h"

#include <gtest/gtest.h>

using namespace JqTest;

namespace {

struct ShownCloud : Terrolan::PointDisplayArrays {
    explicit ShownCloud(const TestCloud& cloud)
    {
        const double east = cloud.east + cloud.width, north = cloud.north + cloud.height;
        describeCloud({cloud.east, east, cloud.north, north, 0, 100}, true);
        Terrolan::DisplayPoints points;
        for (std::uint64_t i = 0; i < cloud.count; ++i)
            points.add(cloud.Point(i), displayOrigin());
        setViewPoints(std::move(points));
        promoteViewToOverview();
    }
};

} // namespace

TEST(PointCloudBulk, IsTheWholeCloudWhenNoPointIsStray)
{
    for (const std::uint64_t count : {3, 150, 5000, 20'000})
        for (std::uint64_t seed = 1; seed <= 5; ++seed) {
            const ShownCloud cloud({.count = count, .width = 1000, .height = 500, .seed = seed});
            EXPECT_EQ(Terrolan::BulkOf(cloud).Range(), cloud.bounds().Range()) << count;
        }
}

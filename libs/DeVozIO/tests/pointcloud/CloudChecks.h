#pragma once

#include "TestFiles.h"
#include "pointcloud/PointCloudPackageProcessor.h"
#include "pointcloud/TestCloud.h"

#include <gmock/gmock.h>

#include <tuple>

// Brute-force answers, and what the tests of packages and of the store share.
namespace CloudChecks {

using namespace JqDomain;
using JqTest::CloudPoints;

inline constexpr double East = JqTest::TestCloud().east;
inline constexpr double North = JqTest::TestCloud().north;

inline CloudPoints Sorted(CloudPoints points)
{
    std::ranges::sort(points, {}, [](const auto& p) { return std::tie(p.x, p.y, p.z, p.gpsTime); });
    return points;
}

inline CloudPoints Where(CloudPoints points, const auto& holds)
{
    std::erase_if(points, std::not_fn(holds));
    return points;
}

inline bool IsSubset(const CloudPoints& some, const CloudPoints& all)
{
    const auto place = [](const auto& p) { return std::tie(p.x, p.y, p.z); };
    return std::ranges::includes(Sorted(all), Sorted(some), {}, place, place);
}

/// Stands 40 m inside the south edge at a height of 60 m and looks north, so that part of the cloud
/// lies behind it.
struct Camera {
    static constexpr double x = East + 50.00037, y = North + 40.00013, z = 60;
    static constexpr PointCloudViewProjection matrix = {2, 0, 0, 0, 0,      0,      0, 1,
                                                        0, 3, 0, 0, -2 * x, -3 * z, 0, -y};
    static bool Sees(const PointCloudPackagePoint& p)
    {
        const double reach = 1.5 * (p.y - y);
        return reach > 0 && std::abs(2 * (p.x - x)) <= reach && std::abs(3 * (p.z - z)) <= reach;
    }
};

inline void ExpectProfileOf(const CloudPoints& all, const PointCloudProfileRequest& line,
                            const PointCloudProfileResult& result)
{
    ASSERT_TRUE(result.success) << result.message;
    const double angle = std::atan2(line.endY - line.startY, line.endX - line.startX);
    const double length = std::hypot(line.endY - line.startY, line.endX - line.startX);
    std::vector<PointCloudProfilePoint> expected;
    for (const auto& p : all) {
        const double turn = std::atan2(p.y - line.startY, p.x - line.startX) - angle;
        const double radius = std::hypot(p.y - line.startY, p.x - line.startX);
        const double along = radius * std::cos(turn);
        if (along >= 0 && along <= length &&
            std::abs(radius * std::sin(turn)) <= line.totalWidth / 2)
            expected.push_back({along, p.z, p.red, p.green, p.blue, p.intensity, p.sourceIndex,
                                p.classification, p.returnNumber});
    }
    auto found = result.points;
    for (auto* points : {&expected, &found})
        std::ranges::sort(*points, {},
                          [](const auto& p) { return std::tie(p.z, p.intensity, p.distance); });
    ASSERT_GT(expected.size(), 20u);
    ASSERT_EQ(found.size(), expected.size());
    EXPECT_EQ(result.keptPoints, expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) {
        ASSERT_NEAR(found[i].distance, expected[i].distance, 1e-9);
        found[i].distance = expected[i].distance;
    }
    EXPECT_TRUE(found == expected);
}

template <class Value>
void Patch(const std::string& path, std::uint64_t offset, const Value& value)
{
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(offset).write(reinterpret_cast<const char*>(&value), sizeof value);
}

class PackageTest : public testing::Test {
protected:
    using Processor = DeVozIO::PointCloudPackageProcessor;

    /// With the smallest limits, so that a small cloud has many blocks.
    PointCloudPackageBuildRequest Request(std::vector<std::string> sources) const
    {
        return {std::move(sources), package, "", 1, 1, 1};
    }

    CloudPoints Pack(const auto& cloud)
    {
        const CloudPoints points = JqTest::WriteCloud(source, cloud);
        const auto result = Processor::EnsurePackage(Request({source}), {}, {});
        EXPECT_TRUE(result.success) << result.message;
        return points;
    }

    CloudPoints Pack(const JqTest::TestCloud& cloud) { return Pack<JqTest::TestCloud>(cloud); }

    PointCloudPackageQueryRequest Everything(int level = 0) const
    {
        return {package, -1e9, 1e9, -1e9, 1e9, level, 0};
    }

    PointCloudPackageQueryResult Query(const PointCloudPackageQueryRequest& request) const
    {
        return Processor::Query(request, {}, {});
    }

    JqTest::TempFolder folder;
    const std::string source = folder.utf8Path("测区.las");
    const std::string package = folder.utf8Path("测区.JLAS");
};

} // namespace CloudChecks

#include "levelling/ReverseLevelingAlgorithm.h"

#include "levelling/Dl502Sections.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

void ExpectPlausible(const Dl502Reading& first, const Dl502Reading& second)
{
    EXPECT_EQ(first.pointName, second.pointName);
    EXPECT_NEAR(first.staffReading, 1.05, 0.7506);
    EXPECT_NEAR(first.staffReading, second.staffReading, 0.00051);
    EXPECT_GE(first.sightDistance, 3);
}

} // namespace

TEST(ReverseLeveling, BothRunsAddUpToTheSegment)
{
    const struct {
        double height, distance;
        std::size_t stations;
    } cases[] = {{0, 100, 3}, {20, 100, 15}, {-3.5, 500, 9}, {-40, 300, 28}};
    for (const auto& [height, distance, count] : cases) {
        for (std::uint32_t seed = 0; seed < 200 && !HasFailure(); ++seed) {
            SCOPED_TRACE(testing::Message() << height << " m, seed " << seed);
            const LevelingSegment segment[] = {{"A", "B", height, distance}};
            const auto stations = ReverseLevelingAlgorithm::GenerateStations(segment, seed);
            ASSERT_EQ(stations.size(), 2 * count);
            for (const Dl502Station& station : stations) {
                ExpectPlausible(station.back1, station.back2);
                ExpectPlausible(station.fore1, station.fore2);
            }
            EXPECT_EQ(CountPairedStations(stations), stations.size());

            const auto [sections, warnings] = SumRoundTripSections(stations, true);
            EXPECT_THAT(warnings, testing::IsEmpty());
            ASSERT_EQ(sections.size(), 1u);
            EXPECT_EQ(sections[0].endPoint, "B");
            // The scatter adds up where it is one-sided: at the ends of the staff.
            EXPECT_NEAR(sections[0].forward.heightDifference, height, 0.0006 * count);
            EXPECT_NEAR(sections[0].backward.heightDifference, height, 0.0014 * count);
            EXPECT_GT(sections[0].forward.length, 0.99 * distance);
        }
    }
}

TEST(ReverseLeveling, NamesTheFirstSegmentThatCannotBeUsed)
{
    const std::pair<LevelingSegment, const char*> cases[] = {
        {{"B", "C", -1, 10}, ""},
        {{"", "C", NAN, 10}, "第 2 行起点或终点名为空"},
        {{"B", "C,D", 1, 10}, "第 2 行点名不能含有逗号或换行"},
        {{"B", "C", NAN, 0}, "第 2 行高差无效"},
        {{"B", "C", 1, 0}, "第 2 行距离无效"},
        {{"B", "C", 1, 1e30}, "第 2 行高差或距离过大"},
    };
    for (const auto& [segment, message] : cases) {
        const LevelingSegment segments[] = {{"A", "B", 0, 100}, segment};
        EXPECT_EQ(ReverseLevelingAlgorithm::CheckSegments(segments), message);
    }
}

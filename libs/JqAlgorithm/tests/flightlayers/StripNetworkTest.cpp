#include "flightlayers/StripRigidNetwork.h"

#include "ErrorOf.h"
#include "flightlayers/AnalysisBudget.h"
#include "flightlayers/StripIdentification.h"
#include "flightlayers/TrackSegments.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;
using testing::HasSubstr;

namespace {

using Error = std::function<double(int strip, EastNorth place)>;

/// A row of strips 100 m apart, each sharing `cells` cells with the next.
FlightLayerFoldConstraintMap Chain(int strips, int cells, const Error& error)
{
    FlightLayerFoldConstraintMap constraints;
    for (int strip = 0; strip + 1 < strips; ++strip) {
        for (int i = 0; i < cells; ++i) {
            const EastNorth place{100.0 * strip + i % 8 * 5, i / 8 * 20.0};
            const double distance = error(strip, place) - error(strip + 1, place);
            constraints[{strip, strip + 1}].push_back({place, {distance, distance, distance}});
        }
    }
    return constraints;
}

JqDomain::FlightLayerRigidNetwork Solve(const FlightLayerFoldConstraintMap& constraints)
{
    return SolveStripRigidNetwork(constraints, {{0}, {1}, {2}, {3}, {4}});
}

double Steps(int strip, EastNorth)
{
    return 0.3 * strip;
}

Track Line(double start, double east, int count)
{
    Track track;
    for (int i = 0; i < count; ++i)
        track.push_back({start + 0.05 * i, {east + 0.5 * i, 0}});
    return track;
}

} // namespace

TEST(StripNetwork, TiltsAreTakenOutDespiteBlunders)
{
    const Error tilted = [](int strip, EastNorth place) {
        return (strip % 2 ? 1 : -1) * (0.05 + 0.0005 * place.north);
    };
    auto constraints = Chain(4, 200, tilted);
    for (int i = 0; i < 200; i += 40)
        constraints[{1, 2}][i].values[0] = 0.95;
    const auto network = Solve(constraints);
    ASSERT_TRUE(network.accepted) << network.state;
    for (const double north : {0, 480})
        EXPECT_NEAR(StripCorrectionForPoint(network, 1, 120, north).value(),
                    -tilted(1, {120, north}), 0.005);
    EXPECT_FALSE(StripCorrectionForPoint(network, 4, 0, 0));
    EXPECT_FALSE(StripCorrectionForPoint(network, -1, 0, 0));
}

TEST(StripNetwork, ACorrectionThatIsNotSafeIsWithheld)
{
    auto worseOnC = Chain(4, 100, Steps);
    for (auto& cell : worseOnC[{1, 2}])
        cell.values[2] = 0;
    const std::pair<FlightLayerFoldConstraintMap, const char*> cases[] = {
        {Chain(4, 9, Steps), "未形成至少 3 条航带"},
        {Chain(3, 100, Steps), "共同可靠约束不足"},
        {Chain(4, 100, [](int strip, EastNorth) { return 0.15 * strip; }), "分层不足 20 处"},
        {worseOnC, "米，退化。"},
    };
    for (const auto& [constraints, reason] : cases) {
        const auto network = Solve(constraints);
        EXPECT_THAT(network.state, HasSubstr(reason));
        EXPECT_FALSE(StripCorrectionForPoint(network, 0, 0, 0));
    }
}

TEST(StripNetwork, AStripThatCannotBeTiedInKeepsItsSeam)
{
    const Error steps = [](int strip, EastNorth) { return 0.3 * std::min(strip, 3); };
    for (const int cells : {9, 0}) {
        auto constraints = Chain(5, 100, steps);
        constraints[{3, 4}].resize(cells);
        const auto network = Solve(constraints);
        ASSERT_TRUE(network.accepted) << network.state;
        EXPECT_THAT(network.state, HasSubstr("航带 5 与其他航带重叠处的可用地面太少"));
        EXPECT_THAT(network.state, HasSubstr("航带 4 保持原高程"));
        for (const int strip : {0, 1, 2, 3})
            EXPECT_NEAR(StripCorrectionForPoint(network, strip, 0, 0).value(), 0.9 - 0.3 * strip,
                        0.001);
        EXPECT_FALSE(StripCorrectionForPoint(network, 4, 0, 0));
    }
}

TEST(StripIdentification, TheWayToTheGroundMayBeLongerThanAllStrips)
{
    Track track;
    const auto flyTo = [&](EastNorth to) {
        while (track.back().at.DistanceTo(to) > 0.5)
            track.push_back(
                {track.back().time + 0.05, track.back().at + (to - track.back().at).Unit() * 0.5});
    };
    track.push_back({0, {-900, -1200}});
    for (const EastNorth corner :
         {EastNorth{0, 0}, {0, 200}, {40, 200}, {40, 0}, {80, 0}, {80, 200}})
        flyTo(corner);
    const auto strips = IdentifyTrajectoryStrips({track}, {-30, 110, 0, 200});
    ASSERT_EQ(strips.size(), 3u);
    for (const auto& strip : strips)
        EXPECT_NEAR(strip.length, 200, 5);
    EXPECT_EQ(ErrorOf([&] {
                  std::ignore = IdentifyTrajectoryStrips({track}, {500, 700, 0, 200});
              }),
              "航迹不在点云上方，请核对点云的坐标系。已转到地方坐标系的点云，请改用转换前的。");
}

TEST(StripIdentification, ACloudsTimeTellsItsScale)
{
    constexpr double thisWeek = 2400 * 604800.0;
    for (const double time : {100000.5, thisWeek + 100000.5 - 1e9, thisWeek + 100000.5})
        EXPECT_NEAR(UnwrapGpsTime(time, 99000), 100000.5, 1e-6);
}

TEST(TrackSegments, FilesJoinOnlyWhereTheyContinueOrRepeat)
{
    const struct {
        Track later;
        std::size_t segments, firstLength;
    } cases[] = {{Line(5.3, 62, 10), 1, 111},
                 {Line(5.3, 75, 10), 2, 101},
                 {Line(2.51, 26, 100), 1, 151},
                 {Line(2.5, 31, 100), 2, 101}};
    for (const auto& [later, segments, firstLength] : cases) {
        const auto joined = StitchTrackSegments({{later, {1}}, {Line(0, 0, 101), {0}}});
        EXPECT_EQ(joined.size(), segments);
        EXPECT_EQ(joined[0].points.size(), firstLength);
    }
    Track holed = Line(0, 0, 100);
    holed.erase(holed.begin() + 20, holed.begin() + 60);
    EXPECT_EQ(SplitTrackAtTimeGaps(holed).segments.size(), 2u);
    EXPECT_EQ(InterpolateTrackPosition(0, holed), EastNorth());
    EXPECT_FALSE(InterpolateTrackPosition(2, holed));
}

TEST(AnalysisBudget, SamplingGivesWayAsMemoryRunsOut)
{
    constexpr std::uint64_t GiB = 1 << 30;
    JqDomain::FlightLayerAnalysisResult run{.resources{
        .totalPhysicalBytes = 16 * GiB, .availablePhysicalBytes = 10 * GiB, .hardwareThreads = 8}};
    run.budget = ComputeAnalysisBudget(run.resources, 1e9, 34);
    EXPECT_EQ(run.budget.summary,
              "自动预算 6963 MiB，分析抽样上限 3000000 点，并发上限 7；点记录长度 34 字节。");
    SamplingLimits limits;
    for (const auto& [percent, steps] : {std::pair{79, 0u}, {85, 1u}, {96, 3u}, {0, 3u}}) {
        limits.FollowMemory({.workingSetBytes = run.budget.taskBudgetBytes * percent / 100}, run,
                            100000);
        EXPECT_EQ(limits.StepsTaken(), steps);
    }
    EXPECT_THAT(ErrorOf([&] { limits.FollowMemory({}, run, 99999); }), HasSubstr("已有样本不足"));
}

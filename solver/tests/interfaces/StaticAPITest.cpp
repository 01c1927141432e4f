#include "interfaces/Session.h"
#include "stages/SolveProgress.h"

#include <gmock/gmock.h>

#include <climits>
#include <future>

namespace GnssSimulator {
namespace {

/// Four hours in two periods.
class ClassInterface : public testing::Test {
protected:
    ClassInterface()
    {
        api.InitSolveConfig(config);
        config.base = session.baseStation;
        config.rover = session.roverStation;
        config.periodLength = 2 * Hour;
    }
    ~ClassInterface() override { api.FreeStaticResult(result); }

    int Solve()
    {
        api.FreeStaticResult(result);
        result = {};
        return api.StaticSolveRun(config, session.baseView, session.roverView, navigation, result);
    }

    TimeStamp After(double seconds) const
    {
        return StampOf(session.sky.scenario().start + seconds);
    }

    std::span<const ResidualSample_t> Residuals(const SatelliteId_t& id) const
    {
        const ResidualSet_t& set = result.floatResiduals;
        for (const ResidualSeries_t& series : std::span(set.satellites, set.satelliteCount)) {
            if (series.satellite.system == id.system && series.satellite.prn == id.prn)
                return {series.samples, std::size_t(series.sampleCount)};
        }
        return {};
    }

    /// A GPS satellite that is no reference and is there from the start, for an hour at least.
    SatelliteId_t EarlyGpsSatellite() const
    {
        for (int prn = 1; prn <= 32; ++prn) {
            const auto samples = Residuals({Gps, prn});
            if (samples.size() > 120 && samples[0].time.seconds == After(0).seconds)
                return {Gps, prn};
        }
        return {};
    }

    Session session{{.duration = 4 * Hour, .systems = Gps | Bds}};
    StaticNav_t navigation = session.navigation.View();
    StaticAPI api;
    StaticConfig_t config;
    StaticResult_t result{};
};

TEST_F(ClassInterface, GivesAllThreeSolutionsWithResidualsAndPeriods)
{
    ASSERT_EQ(Solve(), STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_LT(session.ErrorOf(result.tripleDifference.solution), 0.1);
    EXPECT_LT(session.ErrorOf(result.floatSolution.solution), 0.02);
    EXPECT_LT(session.ErrorOf(result.fixedSolution.solution), 0.008);
    EXPECT_NEAR(result.tripleDifference.usageRatio, 1, 0.02);
    ASSERT_EQ(result.periodCount, 2);
    EXPECT_EQ(result.periods[1].start.seconds, After(2 * Hour + 30).seconds);
    EXPECT_EQ(result.periods[1].end.seconds, After(4 * Hour).seconds);
    EXPECT_EQ(result.periods[0].references[2].system, Bds);
    EXPECT_EQ(result.periods[0].references[1].system, 0);

    double squares = 0, count = 0;
    for (const auto& series :
         std::span(result.fixedResiduals.satellites, result.fixedResiduals.satelliteCount)) {
        for (const ResidualSample_t& sample : std::span(series.samples, series.sampleCount))
            squares += sample.value * sample.value;
        count += series.sampleCount;
    }
    EXPECT_NEAR(std::sqrt(squares / count) * 1e-4, result.fixedSolution.solution.rms, 2e-4);

    int total = 0, step = 0;
    EXPECT_EQ(api.GetSolveState(total, step), STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_EQ(step, total);

    session.roverView.epochCount = 0;
    EXPECT_EQ(Solve(), STATIC_NO_ROVER_DATA);
    EXPECT_EQ(result.floatSolution.solution.length + result.fixedSolution.solution.length, 0);
    EXPECT_EQ(result.periodCount + result.floatResiduals.satelliteCount, 0);
    EXPECT_EQ(api.GetSolveState(total, step), STATIC_NOT_SOLVED);
}

TEST_F(ClassInterface, AFeedGivesWhatTheArraysGive)
{
    ASSERT_EQ(Solve(), STATIC_L1_FIXED_SUCCEEDED);
    StaticResult_t fed{};
    ASSERT_EQ(api.StaticSolveRun(config, session.baseData.Feed(), session.roverData.Feed(),
                                 navigation, fed),
              STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_THAT(fed.fixedSolution.solution.baseline,
                testing::ElementsAreArray(result.fixedSolution.solution.baseline));
    api.FreeStaticResult(fed);
    EXPECT_EQ(api.StaticSolveRun(config, EpochFeed_t{}, session.roverData.Feed(), navigation, fed),
              STATIC_NO_BASE_DATA);
}

TEST_F(ClassInterface, LeavesOutWhatIsExcluded)
{
    Solve();
    const SatelliteId_t satellite = EarlyGpsSatellite();
    ExclusionWindow_t window{After(0), After(600), satellite};
    config.windows = &window;
    config.windowCount = 1;
    Solve();
    ASSERT_FALSE(Residuals(satellite).empty());
    EXPECT_EQ(Residuals(satellite)[0].time.seconds, After(630).seconds);

    config.excluded[184] = satellite;
    config.excludedCount = INT_MAX;
    config.windows = nullptr;
    EXPECT_EQ(Solve(), STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_TRUE(Residuals(satellite).empty());
}

TEST_F(ClassInterface, FollowsTheRulesForReferences)
{
    Solve();
    const auto gpsReference = [&](int period) { return result.periods[period].references[0].prn; };
    const int first = gpsReference(0), second = gpsReference(1);
    const SatelliteId_t other = EarlyGpsSatellite();

    SatelliteId_t barred[] = {{Gps, first}, {Gps, second}, {Gps, 5000}, {Bds, -1}};
    ReferenceWindow_t window{After(1), After(2 * Hour - 1), 4, barred, {}, {}, 0};
    config.periodRefs = &window;
    config.periodRefCount = 1;
    Solve();
    EXPECT_NE(gpsReference(0), first);
    EXPECT_EQ(gpsReference(1), second);

    window.references[0] = other;
    Solve();
    EXPECT_EQ(gpsReference(0), other.prn);

    config.globalRefs[0] = {Gps, first};
    Solve();
    EXPECT_EQ(gpsReference(0), first);

    config.globalRefs[0] = {Gps, 35}; // not in the sky: BDS is left alone
    EXPECT_EQ(Solve(), STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_EQ(gpsReference(0), 0);
    EXPECT_TRUE(Residuals(other).empty());
}

TEST_F(ClassInterface, BdsAloneWithB2IHasASecondReference)
{
    config.bdsOnly = 1;
    config.bdsB3Second = 0;
    config.modeRequest = 3;
    ASSERT_EQ(Solve(), STATIC_L1L2_FIXED_SUCCEEDED);
    EXPECT_THAT(config.useSystem, testing::ElementsAre(0, 0, 1, 0, 0));
    EXPECT_LE(result.periods[0].references[2].prn, 18);
    const int chosen = result.periods[0].bds3ReferencePrn;
    ASSERT_GT(chosen, 18);

    config.excluded[config.excludedCount++] = {Bds, chosen};
    Solve();
    EXPECT_NE(result.periods[0].bds3ReferencePrn, chosen);
    EXPECT_TRUE(Residuals({Bds, chosen}).empty());
}

TEST_F(ClassInterface, SolvesFromPreciseOrbitsAlone)
{
    config.usePreciseEphemeris = 1;
    EXPECT_EQ(Solve(), STATIC_NO_EPHEMERIS);
    Navigation precise = session.sky.Precise();
    navigation = precise.View();
    EXPECT_EQ(Solve(), STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_LT(session.ErrorOf(result.fixedSolution.solution), 0.008);
}

TEST_F(ClassInterface, AStopFromAnotherThreadEndsThisRunAndAllLaterOnes)
{
    auto running = std::async(std::launch::async, [&] {
        int code = 0;
        while ((code = Solve()) == STATIC_L1_FIXED_SUCCEEDED) {
        }
        return code;
    });
    for (int total = 0, step = 0;
         step == 0 && running.wait_for(std::chrono::seconds(0)) != std::future_status::ready;)
        api.GetSolveState(total, step);
    api.StopStaticSolve();
    EXPECT_EQ(running.get(), STATIC_NOT_SOLVED);
    EXPECT_EQ(result.periodCount, 0);
    EXPECT_EQ(Solve(), STATIC_NOT_SOLVED);
}

TEST(Progress, CountsTheStepsOfEitherCascade)
{
    const struct {
        int state, mode;
        mostrane::SolveProgress progress;
    } cases[] = {{0, 6, {0, 0}},    {12, 6, {1, 0}},   {20, 6, {2, 14}}, {30, 6, {5, 21}},
                 {71, 6, {12, 52}}, {73, 6, {20, 73}}, {12, 1, {1, 12}}, {21, 1, {3, 21}},
                 {41, 1, {5, 41}},  {71, 5, {20, 71}}, {84, 3, {15, 84}}};
    for (const auto& c : cases)
        EXPECT_EQ(mostrane::ProgressOf(c.state, c.mode), c.progress) << c.state << " " << c.mode;
}

} // namespace
} // namespace GnssSimulator

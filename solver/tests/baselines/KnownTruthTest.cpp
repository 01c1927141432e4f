#include "simulator/SimulatedSky.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

// Whole solutions of simulated sessions, through the exported functions.

namespace GnssSimulator {
namespace {

enum Mode { Automatic, L1, L2, L1L2, Ln, Lw, Lc };
constexpr int FixedCodes[] = {0, 81, 83, 85, 75, 71, 73};

struct Outcome {
    int state = 0;
    SolResult_t result{};
    std::vector<AmbiguityRow_t> rows;
    NorthEastUp error;

    int RowsOf(unsigned system, int leastPrn = 0) const
    {
        return int(std::ranges::count_if(
            rows, [&](const auto& row) { return row.system == system && row.prn >= leastPrn; }));
    }
};

/// Two hours on five kilometres unless a test changes it.
struct Survey {
    Scenario scenario{};
    Receiver base{.mark = Site::At(30.5, 114.3, 40),
                  .seed = 1,
                  .antennaHeight = 1.31,
                  .firstOffset = 0.066,
                  .secondOffset = 0.058};
    Receiver rover{.mark = base.mark.Neighbour({3000, 4000, 10}),
                   .seed = 2,
                   .antennaHeight = 1.75,
                   .firstOffset = 0.091,
                   .secondOffset = 0.120};
    void (*configure)(SolConfig_t&) = [](SolConfig_t&) {};

    Outcome Solve(Mode mode) const
    {
        const Sky sky(scenario);
        Observations baseData = sky.Observe(base), roverData = sky.Observe(rover);
        Navigation navigation = sky.Broadcast();
        SolConfig_t config = sky.Config();
        config.modeRequest = mode;
        configure(config);
        StationInfo_t baseStation = base.Station(), roverStation = rover.Station({2, -1, 3});
        const Static_Obs_t baseView = baseData.View(), roverView = roverData.View();
        const NavBodyData_Static_t navigationView = navigation.BodyView();
        const auto message = std::make_unique<Static_Message_t>();

        int status = 0;
        Outcome outcome;
        std::uint64_t* handle = InitStaticSolve(&config, &baseStation, &roverStation, &status);
        outcome.state = GetStaticSolveResult(&baseView, &roverView, &navigationView, nullptr,
                                             handle, &outcome.result, message.get());
        FreeStaticSolve(handle);
        outcome.rows.assign(message->rows, message->rows + message->rowCount);
        outcome.error = rover.mark.ErrorOf(outcome.result.roverPosition);
        return outcome;
    }
};

/// Solves, and expects the accuracy that the solver promises.
Outcome ExpectFix(const Survey& survey, Mode mode)
{
    SCOPED_TRACE("mode " + std::to_string(mode));
    const Outcome outcome = survey.Solve(mode);
    const bool noisy = mode == Lw || mode == Lc;
    EXPECT_EQ(outcome.state, FixedCodes[mode]);
    EXPECT_LT(outcome.error.Horizontal(), noisy ? 0.015 : 0.005);
    EXPECT_LT(std::abs(outcome.error.up), noisy ? 0.015 : 0.008);
    EXPECT_GT(outcome.result.ratio, 5);
    return outcome;
}

class EveryMode : public testing::TestWithParam<Mode> {};
INSTANTIATE_TEST_SUITE_P(, EveryMode, testing::Values(L1, L2, L1L2, Ln, Lw, Lc));

TEST_P(EveryMode, FixesFiveKilometresWithAllSystems)
{
    const Outcome outcome = ExpectFix({}, GetParam());
    for (const System system : {Gps, Glonass, Bds, Galileo, Qzss})
        EXPECT_GT(outcome.RowsOf(system), 0) << system;
}

TEST_P(EveryMode, FixesSeveralPeriods)
{
    const Outcome outcome =
        ExpectFix({.scenario = {.duration = 6 * Hour, .systems = Gps | Bds}}, GetParam());
    for (const int firstEpoch : {0, 241, 481})
        EXPECT_GT(std::ranges::count(outcome.rows, firstEpoch, &AmbiguityRow_t::firstEpoch), 10);
}

TEST_P(EveryMode, FixesThroughSlipsAndGaps)
{
    Survey survey{.scenario = {.systems = Gps | Bds | Galileo}};
    // Every satellite slips, the references too; the slips across a gap cannot be repaired.
    for (int prn = 1; prn <= 46; ++prn) {
        survey.rover.slips.push_back(
            {prn, GpsL1 | BdsB1I | GalileoE1, 600.0 + 120 * prn, 1.0 + prn});
        survey.base.slips.push_back({prn, GpsL2 | BdsB3I, 6500.0 - 90 * prn, -3});
        if (prn % 5 == 0) {
            survey.rover.outages.push_back({Gps, prn, 3000, 3600});
            survey.rover.slips.push_back({prn, GpsL1 | GpsL2, 3300, 123456});
        }
    }
    ExpectFix(survey, GetParam());
}

TEST_P(EveryMode, FixesAcrossTheEndOfTheWeek)
{
    Survey survey{.scenario = {.start = TimeOf(OriginWeek + 1, -2 * Hour), .duration = 4 * Hour}};
    survey.base.tagOffset = -0.0002;
    survey.rover.tagOffset = 0.0002;
    const Outcome outcome = ExpectFix(survey, GetParam());
    ASSERT_FALSE(outcome.rows.empty());
    EXPECT_EQ(outcome.rows.front().startWeek, OriginWeek);
    EXPECT_EQ(outcome.rows.back().endWeek, OriginWeek + 1);
    EXPECT_EQ(outcome.rows.back().endSecond, 2 * Hour);
}

TEST_P(EveryMode, FixesReceiversWithOnlyB1IAndB3I)
{
    Survey survey{.scenario = {.systems = Bds}};
    survey.base.signalMask = survey.rover.signalMask = BdsB1I | BdsB3I;
    survey.configure = [](SolConfig_t& config) { config.bdsFreq2 = 2; };
    const Outcome outcome = ExpectFix(survey, GetParam());
    EXPECT_GT(outcome.RowsOf(Bds, 19), 4);
}

TEST_P(EveryMode, FixesGlonassAsFirmlyAsGps)
{
    const Outcome outcome = ExpectFix({.scenario = {.systems = Gps | Glonass}}, GetParam());
    EXPECT_GE(outcome.RowsOf(Glonass), 3);
    for (const AmbiguityRow_t& row : outcome.rows)
        EXPECT_LT(row.rms[0], 3 * outcome.result.rms) << int(row.system) << " " << row.prn;
}

TEST(KnownTruth, BdsAloneFixesInBothOfItsGroups)
{
    Survey survey{.scenario = {.systems = Bds}};
    survey.configure = [](SolConfig_t& config) { config.bdsFreq2 = 2; };
    for (const Mode mode : {L1L2, Lc}) {
        const Outcome outcome = ExpectFix(survey, mode);
        EXPECT_GT(outcome.RowsOf(Bds, 19), 4);
        EXPECT_GT(outcome.RowsOf(Bds) - outcome.RowsOf(Bds, 19), 4);
    }
}

TEST(KnownTruth, TwentyFiveKilometresFixUnderDifferentWeather)
{
    Survey survey{.scenario = {.duration = 4 * Hour}};
    survey.rover.mark = survey.base.mark.Neighbour({-15000, 20000, 120});
    survey.configure = [](SolConfig_t& config) { config.modeRequest = Automatic; };
    ExpectFix(survey, Lc);

    survey.rover.extraWetDelay = 0.01; // some 3 cm of height unless it is estimated
    ExpectFix(survey, Lc);
    survey.configure = [](SolConfig_t& config) { config.twoStationZenithDelay = 0; };
    ExpectFix(survey, Lc);
}

TEST(KnownTruth, HeightsHoldInHumidAirAndInMountains)
{
    const struct {
        double rise, wetDelay;
        int mode;
    } cases[] = {{49, 0.3, L1}, {81, 0.3, Lc}, {1000, 0.25, Lc}, {1000, 0.1, Lc}};
    for (const auto& [rise, wetDelay, mode] : cases) {
        constexpr int Sessions = 3;
        const double july = TimeOf(OriginWeek + 22, 0);
        double squares = 0;
        for (int session = 0; session < Sessions; ++session) {
            Survey survey{.scenario = {.start = july + 27 * Hour * session,
                                       .systems = Gps | Bds | Galileo,
                                       .wetDelay = wetDelay}};
            survey.rover.mark = survey.base.mark.Neighbour({3000, 4000, rise});
            const Outcome outcome = survey.Solve(Automatic);
            EXPECT_EQ(outcome.state, FixedCodes[mode]);
            squares += outcome.error.up * outcome.error.up;
        }
        EXPECT_LT(std::sqrt(squares / Sessions), 0.005) << rise << ' ' << wetDelay;
    }
}

TEST(KnownTruth, AQuarterOfAnHourOfGpsFixesOnASlope)
{
    Survey survey{.scenario = {.duration = Hour / 4, .systems = Gps}};
    survey.rover.mark = survey.base.mark.Neighbour({3000, 4000, 120});
    int fixed = 0;
    for (int hour = 0; hour < 24; ++hour) {
        survey.scenario.start = TimeOf(OriginWeek, 2 * Day + hour * Hour);
        fixed += survey.Solve(Automatic).result.ratio > 2;
    }
    EXPECT_GE(fixed, 20);
}

TEST(KnownTruth, SingleFrequencyReceiversFixOnASlope)
{
    Survey survey{.scenario = {.systems = Gps | Bds}};
    survey.rover.mark = survey.base.mark.Neighbour({3000, 4000, 300});
    survey.rover.signalMask = FirstFrequencies;
    EXPECT_EQ(survey.Solve(Automatic).state, FixedCodes[L1]);
}

TEST(KnownTruth, AnHourWithoutSatellitesHasNoZenithDelay)
{
    Survey survey{.scenario = {.duration = 4 * Hour, .systems = Gps | Bds}};
    survey.rover.mark = survey.base.mark.Neighbour({-15000, 20000, 120});
    survey.rover.outages = {{AllSystems, 0, Hour - 100, 2 * Hour + 100}};
    ExpectFix(survey, Lc);
}

TEST(KnownTruth, SingleFrequencyStaysFloatOnLongBaselines)
{
    Survey survey{.scenario = {.systems = Gps}};
    survey.configure = [](SolConfig_t& config) { config.singleFreqArMaxBaseline = 4900; };
    EXPECT_EQ(survey.Solve(L1).state, STATIC_L1_FLOAT_SUCCEEDED);
    EXPECT_EQ(survey.Solve(L2).state, STATIC_L2_FLOAT_SUCCEEDED);
    EXPECT_EQ(survey.Solve(Ln).state, STATIC_LN_FIXED_SUCCEEDED);
}

TEST(KnownTruth, AFailedRatioTestStillFixesButEndsBeforeLc)
{
    Survey survey{.scenario = {.systems = Gps}};
    survey.configure = [](SolConfig_t& config) { config.ratioThreshold = 1e9; };
    EXPECT_EQ(survey.Solve(L1).state, STATIC_L1_FIXED_SUCCEEDED);
    const Outcome lc = survey.Solve(Lc);
    EXPECT_EQ(lc.state, STATIC_LW_FIXED_SUCCEEDED);
    EXPECT_EQ(lc.result.mode, 0);
}

/// By the class interface with its own settings.
std::pair<SolResult_t, FixVerdict_t> Judge(const Survey& survey)
{
    const Sky sky(survey.scenario);
    Observations baseData = sky.Observe(survey.base), roverData = sky.Observe(survey.rover);
    Navigation navigation = sky.Broadcast();
    StaticAPI solver;
    StaticConfig_t config;
    solver.InitSolveConfig(config);
    config.base = survey.base.Station();
    config.rover = survey.rover.Station({2, -1, 3});
    StaticResult_t result{};
    (void)solver.StaticSolveRun(config, baseData.View(), roverData.View(), navigation.View(),
                                result);
    const SolResult_t fixed = result.fixedSolution.solution;
    solver.FreeStaticResult(result);
    return {fixed, solver.GetFixVerdict()};
}

TEST(KnownTruth, AFixThatLeavesTheHeightOpenDoesNotCount)
{
    // Five satellites for ten minutes, whose integers pass with a height that is 26 cm wrong.
    Survey survey{.scenario = {.start = TimeOf(OriginWeek, 2 * Day + 38520),
                               .duration = 600,
                               .systems = Gps | Glonass},
                  .base = {.mark = Site::At(30.438401, 95.731639, 40), .seed = 100191}};
    survey.rover = {.mark = survey.base.mark.Neighbour({4998.9, 105.1, 10}),
                    .seed = 100192,
                    .glonassShift = 0.05};
    const auto [result, verdict] = Judge(survey);
    EXPECT_GT(result.positionSigma, 0.05);
    EXPECT_EQ(result.ratio, 1);
    EXPECT_EQ(verdict.doubt, STATIC_FIX_LOOSE);
    EXPECT_GT(verdict.ratio, 2);
}

TEST(KnownTruth, AFixInARoughIonosphereNeedsMoreThanTheUsualRatio)
{
    // Five minutes under a wave, whose integers pass at 2.45 though they are 4.5 m wrong.
    const Site mark = Site::At(28.1641055, 124.9803534, 40);
    Survey survey{.scenario = {.start = TimeOf(OriginWeek, 2 * Day + 45840),
                               .duration = 300,
                               .systems = Gps | Bds,
                               .wave = {.steepness = 7.113e-6,
                                        .towards = mark.north * 0.73658 - mark.east * 0.67635,
                                        .length = 238679,
                                        .period = 835}},
                  .base = {.mark = mark, .seed = 293}};
    survey.rover = {.mark = mark.Neighbour({2893.7, -4077.5, 10}), .seed = 294};
    const auto [result, verdict] = Judge(survey);
    EXPECT_EQ(result.ratio, 1);
    EXPECT_EQ(verdict.doubt, STATIC_FIX_IN_ROUGH_IONOSPHERE);
    EXPECT_GT(verdict.ratio, 2);
}

TEST(KnownTruth, AShortFixThatSomeSatellitesContradictNeedsMoreThanTheUsualRatio)
{
    // Small residuals and a ratio of 2.37, though the integers are 4 m wrong.
    const Site mark = Site::At(28.5846982435, 124.7855853052, 40);
    Survey survey{.scenario = {.start = TimeOf(OriginWeek, 2 * Day + 26910),
                               .duration = 300,
                               .systems = Gps,
                               .wave = {.steepness = 6.478762676e-6,
                                        .towards = mark.north * -0.5289561 + mark.east * 0.8486492,
                                        .length = 255208.13,
                                        .period = 1475.15280}},
                  .base = {.mark = mark, .seed = 140917}};
    survey.rover = {.mark = mark.Neighbour({-4810.6329, 1363.01544, 10}), .seed = 140918};
    const auto [result, verdict] = Judge(survey);
    EXPECT_LT(result.rms, 0.015);
    EXPECT_EQ(result.ratio, 1);
    EXPECT_EQ(verdict.doubt, STATIC_FIX_IN_ROUGH_IONOSPHERE);
    EXPECT_GT(verdict.ratio, 2);
}

TEST(KnownTruth, TooFewSatellitesGiveNoResult)
{
    const Outcome outcome = Survey{.scenario = {.systems = Qzss}}.Solve(L1);
    EXPECT_EQ(outcome.state, STATIC_L1_AMBIGUITY_ERROR);
    EXPECT_EQ(outcome.result.mode, 0);
}

TEST(KnownTruth, GlonassWithoutAmbiguitiesLeavesTheRestUnharmed)
{
    Survey survey{.scenario = {.systems = Gps | Glonass}};
    survey.rover.outages = {{Glonass, 0, 100, 2 * Hour}};
    EXPECT_EQ(ExpectFix(survey, L1L2).RowsOf(Glonass), 0);
}

TEST(KnownTruth, HalfCyclesOfOnePeriodReachTheLcSolution)
{
    // In the second period some satellites come back with half a cycle on the second frequency.
    Survey survey{.scenario = {.duration = 4 * Hour, .systems = Gps}};
    survey.rover.outages = {{Gps, 0, 2 * Hour + 1, 2 * Hour + 600}};
    for (int prn = 1; prn <= 32; prn += 2)
        survey.rover.slips.push_back({prn, GpsL2, 2 * Hour + 300, 0.5});
    const Outcome outcome = ExpectFix(survey, Lc);
    EXPECT_LT(outcome.result.rms, 0.015);
}

TEST_P(EveryMode, FindsTwoReceiversOnOneAntenna)
{
    Survey survey{.scenario = {.duration = Hour, .systems = Gps | Bds | Galileo}};
    survey.base.phaseNoise = 0;
    survey.rover = survey.base;
    survey.rover.seed = 2;
    const SolResult_t result = ExpectFix(survey, GetParam()).result;
    EXPECT_LT(result.length, 0.0001);
    EXPECT_EQ(std::pair(result.lengthSigma, result.relativePrecision), std::pair(0.0, 0.0));
}

TEST(KnownTruth, ShortSessionsBesideAWallAreFixedRightOrNotAtAll)
{
    const struct {
        NorthEastUp length;
        unsigned systems;
        double duration;
    } cases[] = {{{3000, 4000, 10}, Gps, 300}, {{9000, 12000, 10}, Gps | Bds | Galileo, 900}};
    for (const auto& [length, systems, duration] : cases) {
        int fixed = 0;
        for (int hour = 0; hour < 24; ++hour) {
            Survey survey{.scenario = {.start = TimeOf(OriginWeek, 2 * Day + hour * Hour),
                                       .duration = duration,
                                       .systems = systems}};
            survey.rover.mark = survey.base.mark.Neighbour(length);
            survey.rover.reflections = 0.007;
            const Outcome outcome = survey.Solve(Automatic);
            if (outcome.result.ratio < 2)
                continue;
            ++fixed;
            EXPECT_LT(std::hypot(outcome.error.Horizontal(), outcome.error.up), 0.1) << hour;
        }
        EXPECT_GT(fixed, 12);
    }
}

TEST(KnownTruth, GlonassReceiversOfTwoMakersFix)
{
    Survey survey{.scenario = {.duration = Hour / 2, .systems = Gps | Glonass}};
    for (const double shift : {-0.05, 0.02, 0.05}) {
        survey.rover.glonassShift = shift;
        ExpectFix(survey, L1);
    }
    // On its own GLONASS needs longer to find the shift.
    survey.scenario = {.systems = Glonass};
    ExpectFix(survey, L1);
}

TEST(KnownTruth, GpsAloneFixesFifteenKilometresInAnHour)
{
    Survey survey{.scenario = {.duration = Hour, .systems = Gps}};
    survey.rover.mark = survey.base.mark.Neighbour({9000, 12000, 10});
    for (const double start : {2.0, 8.0, 14.0, 20.0}) {
        survey.scenario.start = TimeOf(OriginWeek, start * Hour);
        ExpectFix(survey, Lc);
    }
}

TEST(KnownTruth, PrecisionIsNeitherOverstatedNorUnderstated)
{
    // With nothing but white noise the errors must scatter as the covariance says.
    constexpr int Sessions = 20;
    Survey survey{.scenario = {.duration = Hour / 2, .systems = Gps | Galileo, .ionosphere = 0}};
    survey.rover.mark = survey.base.mark.Neighbour({30, 40, 0});
    survey.rover.antennaHeight = survey.base.antennaHeight;
    double squares = 0;
    for (int session = 0; session < Sessions; ++session) {
        survey.rover.seed = 10 + session;
        const Outcome outcome = survey.Solve(L1L2);
        ASSERT_EQ(outcome.state, STATIC_L1L2_FIXED_SUCCEEDED);
        const double errors[] = {outcome.error.north, outcome.error.east, outcome.error.up};
        for (int axis = 0; axis < 3; ++axis)
            squares += errors[axis] * errors[axis] / outcome.result.neuCovariance[4 * axis];
    }
    EXPECT_NEAR(std::sqrt(squares / (3 * Sessions)), 1, 0.4);
}

TEST(KnownTruth, PrecisionBesideAWallDoesNotFollowTheInterval)
{
    constexpr int Sessions = 20;
    double variances[2] = {};
    for (const double interval : {5.0, 30.0}) {
        Survey survey{.scenario = {.duration = Hour / 2, .systems = Gps | Bds}};
        survey.rover.mark = survey.base.mark.Neighbour({30, 40, 0});
        survey.rover.reflections = 0.007;
        survey.base.interval = survey.rover.interval = interval;
        survey.configure = [](SolConfig_t& config) { config.interval = 1; };
        int within = 0;
        for (int session = 0; session < Sessions; ++session) {
            survey.rover.seed = 10 + session;
            const Outcome outcome = survey.Solve(L1);
            const double errors[] = {outcome.error.north, outcome.error.east, outcome.error.up};
            for (int axis = 0; axis < 3; ++axis) {
                const double variance = outcome.result.neuCovariance[4 * axis];
                within += std::abs(errors[axis]) < 1.96 * std::sqrt(variance);
                variances[interval == 30] += variance;
            }
        }
        EXPECT_GT(within, 3 * Sessions * 0.85) << interval;
    }
    EXPECT_GT(variances[0], variances[1] / 3) << "white noise would give a sixth";
}

} // namespace
} // namespace GnssSimulator

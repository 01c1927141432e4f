#include "interfaces/Session.h"

#include <gtest/gtest.h>

#include <climits>
#include <random>

namespace {

/// The allocation that brings this to 0 fails.
thread_local long allocationsLeft = -1;

} // namespace

void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return std::malloc(std::max<std::size_t>(size, 1));
}

void* operator new(std::size_t size)
{
    if (void* memory = --allocationsLeft == 0 ? nullptr : operator new(size, std::nothrow))
        return memory;
    throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete(void* memory) noexcept
{
    std::free(memory);
}

[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}

namespace GnssSimulator {
namespace {

void ForEachSatellite(Observations& data, void (*change)(SatelliteObs_t&))
{
    for (EpochObs_t& epoch : data.epochs)
        std::ranges::for_each(epoch.satellites, change);
}

SignalObs_t& FirstSignal(Session& session, int epoch, int satellite)
{
    return session.roverData.epochs[epoch].satellites[satellite].signalSlots[0];
}

TEST(DamagedInput, GivesAStateCodeAndNeverAnEarlierResult)
{
    const struct {
        const char* name;
        void (*damage)(Session&);
        int code;
    } cases[] = {
        {"both empty", [](Session& s) { s.baseView = s.roverView = {}; }, 2},
        {"negative epoch count", [](Session& s) { s.baseView.epochCount = -1; }, 2},
        {"null epochs", [](Session& s) { s.roverView.epochs = nullptr; }, 1},
        {"null records", [](Session& s) { s.navigationView.records = {}; }, 3},
        {"negative record counts",
         [](Session& s) { std::ranges::fill(s.navigationView.count, -5); }, 3},
        {"no times",
         [](Session& s) {
             for (auto& epoch : s.roverData.epochs)
                 epoch.time.fraction = NAN;
         },
         10},
        {"wild times",
         [](Session& s) {
             for (auto& epoch : s.baseData.epochs)
                 epoch.time.seconds = LLONG_MIN;
         },
         10},
        {"no phases",
         [](Session& s) {
             ForEachSatellite(s.roverData, [](auto& sat) {
                 for (auto& signal : sat.signalSlots)
                     signal.phase = NAN;
             });
         },
         13},
        {"wild PRNs",
         [](Session& s) { ForEachSatellite(s.baseData, [](auto& sat) { sat.prn = INT_MAX; }); },
         13},
        {"one epoch", [](Session& s) { s.roverView.epochCount = 1; }, 13},
    };
    Session sound;
    const Handle handle = sound.Open();
    for (const auto& c : cases) {
        ASSERT_EQ(sound.Solve(handle).code, STATIC_L1_FIXED_SUCCEEDED);
        Session session;
        c.damage(session);
        const Answer answer = session.Solve(handle);
        EXPECT_EQ(answer.code, c.code) << c.name;
        EXPECT_TRUE(answer.IsUntouched()) << c.name;
    }

    const auto* const nav = &sound.navigationView;
    const auto *const base = &sound.baseView, *const rover = &sound.roverView;
    EXPECT_EQ(GetStaticSolveResult(base, rover, nav, nav, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(GetStaticSolveResult(nullptr, rover, nav, nav, handle.get(), nullptr, nullptr), 2);
    EXPECT_EQ(GetStaticSolveResult(base, rover, nullptr, nullptr, handle.get(), nullptr, nullptr),
              3);
    EXPECT_EQ(GetStaticSolveResult(base, rover, nav, nav, handle.get(), nullptr, nullptr), 81);
    sound.baseStation.position[0] = NAN;
    EXPECT_EQ(sound.Solve().code, 0);
}

TEST(DamagedInput, LocalDamageCostsOnlyTheDamagedObservations)
{
    Session session;
    session.roverData.epochs[3].satelliteCount = UINT_MAX;
    session.roverData.epochs[4].satellites[0].signalCount = UINT_MAX;
    session.baseData.epochs[0].time.seconds = LLONG_MAX;
    session.baseData.epochs[25].time.fraction = NAN;
    FirstSignal(session, 1, 2).phase = 1e300;
    FirstSignal(session, 10, 3).phase = NAN;
    FirstSignal(session, 20, 4).range = INFINITY;
    FirstSignal(session, 30, 5).range = 1e300;
    FirstSignal(session, 40, 6).phase = -1e300;
    const Answer answer = session.Solve();
    EXPECT_EQ(answer.code, STATIC_L1_FIXED_SUCCEEDED);
    EXPECT_LT(session.ErrorOf(answer.result), 0.008);
    EXPECT_GT(answer.result.ratio, 10);
}

TEST(DamagedInput, WildSettingsAndBytesNeverGiveNumbersThatAreNone)
{
    constexpr double Wild[] = {NAN, INFINITY, -1e300, 1e300, -1, 0, 1e-9};
    constexpr int WildCounts[] = {INT_MIN, -1, 0, 1, 7, INT_MAX};
    std::mt19937 random(1);
    const auto any = [&](auto&& values) -> auto&
    {
        return values[random() % std::size(values)];
    };
    for (int round = 0; round < 120; ++round) {
        Session session({.duration = Hour / 4, .systems = Gps | Glonass | Bds});
        SolConfig_t& c = session.config;
        c.modeRequest = round % 7;
        double* const numbers[] = {
            &c.elevationMask, &c.interval,   &c.outlierFactor,
            &c.slipCeiling,   &c.phaseNoise, &c.ratioThreshold,
            &c.periodLength,  &c.pressure,   &session.roverStation.antennaHeight};
        int* const counts[] = {&c.minPeriodEpochs, &c.modeRequest, &c.tropoModel, &c.bdsFreq2,
                               &c.galileoFreq2};
        if (round % 2)
            *any(numbers) = any(Wild);
        if (round % 3)
            *any(counts) = any(WildCounts);
        const auto bytes = std::as_writable_bytes(std::span(session.roverData.epochs));
        for (int i = 0; i < 30 * round; ++i)
            any(bytes) = std::byte(random());

        const Answer answer = session.Solve();
        char text[256] = "";
        EXPECT_STRNE(GetStaticSolveState(answer.code, text), "") << round;
        EXPECT_TRUE(std::isfinite(answer.result.length + answer.result.positionSigma)) << round;
    }
}

TEST(OutOfMemory, EndsTheRunWithZeroWhereverItStrikes)
{
    Session session({.duration = Hour / 4, .systems = Gps | Bds});
    session.config.modeRequest = 6;
    const Handle handle = session.Open();
    const Answer sound = session.Solve(handle);
    ASSERT_EQ(sound.code, STATIC_LC_FIXED_SUCCEEDED);
    allocationsLeft = -1;
    session.Solve(handle);
    const long allocations = -1 - allocationsLeft;

    testing::internal::CaptureStdout();
    for (long failing = 1; failing <= allocations; failing += allocations / 150) {
        allocationsLeft = failing;
        const Answer answer = session.Solve(handle);
        allocationsLeft = -1;
        EXPECT_EQ(answer.code, STATIC_NOT_SOLVED) << failing;
        EXPECT_TRUE(answer.IsUntouched()) << failing;
    }
    EXPECT_NE(testing::internal::GetCapturedStdout().find(": malloc error n="), std::string::npos);
    EXPECT_TRUE(session.Solve(handle) == sound);
}

} // namespace
} // namespace GnssSimulator

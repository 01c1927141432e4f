#include "foundation/BroadcastStore.h"
#include "foundation/GNSSTime.h"
#include "foundation/PreciseStore.h"
#include "foundation/StaticEph.h"
#include "simulator/SimulatedSky.h"
#include "stages/NavigationLoader.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

namespace Sim = GnssSimulator;

Epoch At(double seconds)
{
    return Epoch::FromWeekSecond(2000, seconds);
}

KeplerNav Record(double toe, int health = 0)
{
    return {.referenceTime = At(toe), .satellite = 1, .health = health, .sqrtA = 5153, .toe = toe};
}

double SelectedToe(BroadcastStore<KeplerNav>& store, double seconds)
{
    const auto record = store.Select(1, At(seconds));
    return record ? record->toe : -1;
}

TEST(BroadcastStore, SelectsTheNearestHealthyRecord)
{
    BroadcastStore<KeplerNav> store(35, 48);
    for (const KeplerNav& record : {Record(27200), Record(20000), Record(23600, 1)})
        store.Add(record);
    // In this order a remembered choice would go stale; at 23600 the earlier insertion wins.
    const double cases[][2] = {{20000, 20000}, {23599, 20000}, {23600, 27200}, {23599.5, 20000},
                               {41600, 27200}, {41600.5, -1},  {5600, 20000},  {5599, -1}};
    for (const auto& [time, toe] : cases)
        EXPECT_EQ(SelectedToe(store, time), toe) << time;
    store.Add(Record(5000));
    EXPECT_EQ(SelectedToe(store, 5599), 5000);
    EXPECT_FALSE(store.Select(0, At(20000)) || store.Select(36, At(20000)));
}

TEST(BroadcastStore, ReplacesEqualTimesAndDropsTheFirstWhenFull)
{
    BroadcastStore<KeplerNav> store(35, 3);
    for (const KeplerNav& record : {Record(100), Record(200), Record(300), Record(200, 1)})
        store.Add(record);
    EXPECT_EQ(SelectedToe(store, 190), 100);
    store.Add(Record(400));
    EXPECT_EQ(SelectedToe(store, 190), 300);
}

TEST(BroadcastOrbits, RefuseDamagedRecords)
{
    const auto evaluates = [](SatelliteSystem system, auto change) {
        KeplerNav nav = Record(0);
        change(nav);
        return KeplerState(system, nav, At(60)).has_value();
    };
    const auto slowToConverge = [](KeplerNav& nav) {
        nav.e = 0.45, nav.m0 = 0.01, nav.sqrtA = 6000;
    };
    EXPECT_TRUE(evaluates(SystemGps, [](KeplerNav&) {}));
    EXPECT_FALSE(evaluates(SystemGps, [](KeplerNav& nav) { nav.sqrtA = 6493; }));
    EXPECT_FALSE(evaluates(SystemGps, slowToConverge));
    EXPECT_TRUE(evaluates(SystemGalileo, slowToConverge));
    EXPECT_FALSE(evaluates(SystemGalileo, [](KeplerNav& nav) { nav.m0 = NAN; }));
    EXPECT_FALSE(evaluates(SystemBds, [](KeplerNav& nav) { nav.satellite = 15; }));
    EXPECT_FALSE(GlonassState({.referenceTime = At(0)}, At(65)));
}

TEST(StaticEph, ReproducesTheSimulatedOrbitsAcrossTheEndOfTheWeek)
{
    const Sim::Sky sky({.start = Sim::TimeOf(2301, -Sim::Hour)});
    Sim::Navigation broadcast = sky.Broadcast(), precise = sky.Precise();
    LoadNavigation(broadcast.View(), false);
    LoadNavigation(precise.View(), true);

    for (const Sim::Satellite& satellite : sky.satellites()) {
        SCOPED_TRACE(testing::Message() << "system " << satellite.system << ", " << satellite.prn);
        const int sat = SatNo(satellite.system, satellite.prn);
        for (double elapsed = 5; elapsed < sky.scenario().duration; elapsed += 450) {
            const double time = sky.scenario().start + elapsed;
            const Epoch epoch = EpochFromTimeStamp(Sim::StampOf(time));
            const auto [x, y, z] = satellite.Position(time);
            for (const bool isPrecise : {false, true}) {
                if (isPrecise && satellite.system == Sim::Qzss)
                    continue;
                const auto state = StaticEph::SatPosClock(epoch, sat, isPrecise);
                ASSERT_TRUE(state);
                ASSERT_LT((state->position - XYZPosition(x, y, z)).Length(), 0.003) << isPrecise;
                const double relativity = isPrecise ? 0 : satellite.RelativisticClock(time);
                ASSERT_NEAR(state->clock, satellite.SteadyClock(time) + relativity, 1e-14);
                ASSERT_EQ(state->glonassChannel, satellite.channel);
            }
        }
    }
}

class PreciseSamples : public testing::Test {
protected:
    /// Newest first, which the store has to put right.
    void Fill(int firstSecond, int lastSecond)
    {
        for (int t = lastSecond; t >= firstSecond; t -= 900)
            store.Add(1, {At(t), {2e7 + 0.1 * t * t, 1, 2}, 1e-9 * t});
    }
    bool Covers(double seconds) const { return store.Interpolate(1, At(seconds)).has_value(); }

    PreciseStore store;
};

TEST_F(PreciseSamples, NeedFiveBeforeAndSixAfter)
{
    Fill(0, 18000);
    Fill(0, 18000);
    EXPECT_TRUE(Covers(3600) && Covers(13400));
    EXPECT_FALSE(Covers(3599) || Covers(13500));
    EXPECT_NEAR(store.Interpolate(1, At(4000))->position.X, 2.16e7, 1e-6);
    Fill(200000, 218000);
    EXPECT_FALSE(Covers(17000)) << "the samples of another day are no continuation";
}

TEST_F(PreciseSamples, AMissingOneSpoilsOnlyItsWindows)
{
    for (const PreciseSample& missing :
         {PreciseSample{At(900), {}, 1e-6}, PreciseSample{At(900), {2e7, 1, 2}, 0.999999999999}}) {
        Fill(0, 18000);
        store.Add(1, missing);
        EXPECT_FALSE(Covers(5399));
        EXPECT_TRUE(Covers(5400));
    }
}

} // namespace
} // namespace mostrane

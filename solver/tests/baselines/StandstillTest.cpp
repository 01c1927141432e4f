#include "simulator/SimulatedSky.h"

#include <gtest/gtest.h>

namespace GnssSimulator {
namespace {

/// Half an hour on three kilometres, at 30 s.
struct Session {
    Scenario scenario{.duration = Hour / 2, .systems = Gps | Bds};
    Receiver base{.mark = Site::At(30.5, 114.3, 40), .seed = 1};
    Receiver rover{.mark = base.mark.Neighbour({2000, 2200, 10}), .seed = 2};

    Standstill_t Solve() const
    {
        const Sky sky(scenario);
        Observations baseData = sky.Observe(base), roverData = sky.Observe(rover);
        Navigation navigation = sky.Broadcast();
        StaticAPI solver;
        StaticConfig_t config;
        solver.InitSolveConfig(config);
        config.base = base.Station();
        config.rover = rover.Station({2, -1, 3});
        StaticResult_t result{};
        (void)solver.StaticSolveRun(config, baseData.View(), roverData.View(), navigation.View(),
                                    result);
        solver.FreeStaticResult(result);
        return solver.GetStandstill();
    }

    double SecondsUntil(const TimeStamp& time) const
    {
        return double(time.seconds - StampOf(scenario.start).seconds);
    }
};

/// To the east at 1 m/s, or at once.
auto Moves(double after, double metres, bool atOnce = true)
{
    return [=](double elapsed) {
        const double way = atOnce ? metres : std::min(elapsed - after, metres);
        return NorthEastUp{.east = elapsed > after ? way : 0};
    };
}

auto IsSetUp(double after, double metresAway)
{
    return [=](double elapsed) {
        return NorthEastUp{.east = std::clamp(metresAway + after - elapsed, 0.0, metresAway)};
    };
}

/// For two minutes, in the second half of which it is carried back.
auto IsTakenAway(double after, double besideTheMark)
{
    return [=](double elapsed) {
        const double way = std::clamp(60 - std::abs(elapsed - after - 60), 0.0, 30.0);
        return NorthEastUp{.north = elapsed > after + 60 ? besideTheMark : 0, .east = way};
    };
}

void CountCyclesAnew(Receiver& receiver, double after)
{
    for (int prn = 1; prn <= 64; ++prn)
        for (int bit = 0; bit < 16; ++bit)
            receiver.slips.push_back({prn, 1u << bit, after, 1000.0 * prn + 77 * bit});
}

void TrackOnlyFirstFrequencies(Session& session)
{
    for (Receiver* receiver : {&session.base, &session.rover}) {
        receiver->signalMask = FirstFrequencies;
        receiver->codeNoise = 1.5;
    }
}

TEST(Standstill, AReceiverThatMovedIsFoundOut)
{
    const struct {
        const char* name;
        void (*change)(Session& session);
        double distance, lastAtRest, nextAtRest;
    } cases[] = {
        {"knocked", [](Session& s) { s.rover.path = Moves(615, 0.07); }, 0.07, 600, 630},
        {"knocked at once", [](Session& s) { s.rover.path = Moves(15, 0.3); }, 0.3, 0, 30},
        {"sunk, below few satellites",
         [](Session& s) {
             s.scenario.systems = Gps;
             s.scenario.start += 22.5 * Hour;
             s.base.maskDegrees = s.rover.maskDegrees = 20;
             s.rover.path = [](double elapsed) {
                 return NorthEastUp{.up = elapsed > 615 ? -0.08 : 0};
             };
         },
         0.08, 600, 630},
        {"the base", [](Session& s) { s.base.path = Moves(915, 0.5); }, 0.5, 900, 930},
        {"switched off and on elsewhere",
         [](Session& s) {
             s.rover.path = Moves(915, 1);
             s.rover.outages = {{.from = 915, .to = 1035}};
             CountCyclesAnew(s.rover, 915);
         },
         1, 900, 1050},
        {"carried while two steps lasted", [](Session& s) { s.rover.path = Moves(628, 4, false); },
         4, 600, 660},
        {"taken to the next mark", [](Session& s) { s.rover.path = Moves(615, 150, false); }, 150,
         600, 780},
        {"knocked, with one frequency",
         [](Session& s) {
             TrackOnlyFirstFrequencies(s);
             s.rover.path = Moves(915, 0.33);
         },
         0.33, 900, 930},
        {"knocked, with one frequency of six satellites: many ways are possible",
         [](Session& s) {
             TrackOnlyFirstFrequencies(s);
             s.scenario.systems = Gps;
             s.base.maskDegrees = s.rover.maskDegrees = 25;
             s.rover.path = Moves(915, 0.2);
         },
         0, 900, 930},
        {"knocked, with one frequency of few satellites: their ranges are metres off",
         [](Session& s) {
             TrackOnlyFirstFrequencies(s);
             s.scenario.systems = Gps;
             s.scenario.start += 4 * Hour;
             s.base.maskDegrees = s.rover.maskDegrees = 25;
             s.rover.path = Moves(915, 0.1);
         },
         0.1, 900, 930},
        {"taken away and put back beside its mark",
         [](Session& s) { s.rover.path = IsTakenAway(630, 0.1); }, 0, 630, 660},
    };
    for (const auto& [name, change, distance, lastAtRest, nextAtRest] : cases) {
        SCOPED_TRACE(name);
        Session session;
        change(session);
        const Standstill_t found = session.Solve();
        EXPECT_TRUE(found.hasMoved);
        EXPECT_NEAR(found.distance, distance, 0.01);
        EXPECT_EQ(session.SecondsUntil(found.lastAtRest), lastAtRest);
        EXPECT_EQ(session.SecondsUntil(found.nextAtRest), nextAtRest);
    }
}

TEST(Standstill, OneThatStoodStillIsNotSuspected)
{
    const struct {
        const char* name;
        void (*change)(Session& session);
    } cases[] = {
        {"calm", [](Session&) {}},
        {"a disturbed ionosphere",
         [](Session& s) {
             s.scenario.wave = {.steepness = 8e-6, .towards = s.base.mark.east, .period = 600};
         }},
        {"no observations for ten minutes beside a wall, and new phases",
         [](Session& s) {
             s.rover.reflections = 0.01;
             s.rover.outages = {{.from = 600, .to = 1200}};
             CountCyclesAnew(s.rover, 900);
         }},
        {"half a cycle on some satellites at once",
         [](Session& s) {
             for (int prn = 1; prn <= 64; prn += 6)
                 s.rover.slips.push_back({prn, AllSignals, 900, 0.5});
         }},
        {"touched for a moment",
         [](Session& s) {
             s.rover.path = [](double elapsed) {
                 return NorthEastUp{.up = elapsed == 900 ? 1. : 0};
             };
         }},
        {"wind that comes up",
         [](Session& s) {
             s.scenario.systems = Gps;
             s.scenario.start += 7 * Hour;
             s.rover.path = [](double elapsed) {
                 const double sway = elapsed < 600 ? 0 : 0.006;
                 return NorthEastUp{sway * std::sin(elapsed / 3.1), sway * std::sin(elapsed / 4.7)};
             };
         }},
        {"people who pass an antenna with one frequency",
         [](Session& s) {
             TrackOnlyFirstFrequencies(s);
             s.scenario.systems = Gps;
             for (int after = 285; after < 1800; after += 300)
                 for (int prn = 1; prn <= 32; ++prn)
                     for (const auto& [from, sign] : {std::pair(after, 1), {after + 30, -1}})
                         s.rover.slips.push_back(
                             {prn, AllSignals, double(from), prn % 2 ? 0.08 * sign : -0.08 * sign});
         }},
        {"taken away and put back on its mark",
         [](Session& s) { s.rover.path = IsTakenAway(630, 0); }},
        {"the same with one frequency",
         [](Session& s) {
             TrackOnlyFirstFrequencies(s);
             s.rover.path = IsTakenAway(630, 0);
         }},
        {"switched on at the car", [](Session& s) { s.rover.path = IsSetUp(90, 40); }},
        {"switched off at the car", [](Session& s) { s.rover.path = Moves(1665, 60, false); }},
    };
    for (const auto& [name, change] : cases) {
        Session session;
        change(session);
        const Standstill_t found = session.Solve();
        EXPECT_TRUE(found.isKnown) << name;
        EXPECT_FALSE(found.hasMoved) << name << ": " << found.distance;
    }
}

TEST(Standstill, TooFewDataDoNotTell)
{
    const struct {
        const char* name;
        void (*change)(Session& session);
    } cases[] = {
        {"three minutes", [](Session& s) { s.scenario.duration = 180; }},
        {"five satellites for most of the time",
         [](Session& s) {
             TrackOnlyFirstFrequencies(s);
             s.base.maskDegrees = s.rover.maskDegrees = 35;
             s.rover.outages = {{.systems = Bds, .from = 400, .to = 1800}};
         }},
    };
    for (const auto& [name, change] : cases) {
        Session session;
        change(session);
        session.rover.path = Moves(session.scenario.duration - 105, 0.3);
        const Standstill_t found = session.Solve();
        EXPECT_FALSE(found.isKnown) << name;
        EXPECT_FALSE(found.hasMoved) << name;
    }
}

} // namespace
} // namespace GnssSimulator

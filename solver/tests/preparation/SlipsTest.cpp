#include "simulator/SimulatedSky.h"
#include "stages/NavigationLoader.h"
#include "stages/ObservationLoader.h"

#include <gmock/gmock.h>

namespace mostrane {
namespace {

namespace Sim = GnssSimulator;
using Ranges = std::vector<std::pair<int, int>>;

/// A hundred epochs on a short baseline, brought as far as the references.
struct Prepared : StaticSolve {
    explicit Prepared(unsigned systems = Sim::Gps, double step = 30,
                      const Sim::NorthEastUp& error = {})
    {
        const Sim::Sky sky({.duration = 99 * step, .systems = systems});
        const Sim::Receiver base{.mark = Sim::Site::At(30.5, 114.3, 40), .interval = step};
        const Sim::Receiver rover{
            .mark = base.mark.Neighbour({300, 400, 5}), .seed = 2, .interval = step};
        truth = XYZPosition(rover.Station().position);
        basePosition = XYZPosition(base.Station().position);
        roverPosition = XYZPosition(rover.Station(error).position);
        config = {.interval = step, .modeRequest = ModeL1L2, .useSystem = {1, 1, 1, 1, 1}};
        LoadNavigation(sky.Broadcast().View(), false);
        LoadObservations(sky.Observe(base).epochs, sky.Observe(rover).epochs, *this);
        SelectMode();
        SplitPeriods();
        Preprocess();
    }

    /// One that is there throughout and is not the reference.
    int Steady(int slot = SlotGps) const
    {
        for (const PeriodSatInfo& info : periods[0].satLists[slot]) {
            if (info.epochCount == 100 && info.sat != periods[0].refSat[slot])
                return info.sat;
        }
        return 0;
    }

    void Shift(int sat, int first, int last, double cycles)
    {
        for (int index = first; index <= last; ++index)
            epochs[index][sat].phase[0] += cycles;
    }

    Ranges ArcsOf(int sat) const
    {
        Ranges arcs;
        for (const AmbiguityPara& arc : ambiguities) {
            if (arc.satellite == sat)
                arcs.emplace_back(arc.firstEpoch, arc.lastEpoch);
        }
        return arcs;
    }

    /// As if none of the satellites had been tracked.
    void Empty(int index)
    {
        for (SDSatellite& satellite : epochs[index].satellites())
            satellite.usable = false;
    }

    XYZPosition truth;
};

TEST(TripleDifference, FindsTheRoverFromAfarInSpiteOfSlips)
{
    Prepared solver(Sim::Gps | Sim::Glonass | Sim::Galileo, 30, {200, -300, 100});
    solver.Shift(solver.Steady(), 30, 99, 40);
    solver.Shift(solver.Steady(SlotGalileo), 60, 99, 1e7);
    ASSERT_EQ(solver.SolveTripleDifference(), STATIC_TRIPLE_DIFFERENCE_SUCCEEDED);
    EXPECT_LT((solver.roverPosition - solver.truth).Length(), 0.05);
    EXPECT_LT(solver.results.tdResult.rms, 0.008);
}

TEST(TripleDifference, FailsWithoutMovingTheRoverWhenNoEpochsAreNeighbours)
{
    Prepared solver;
    for (int index = 0; index < 100; index += 2)
        solver.Empty(index);
    EXPECT_EQ(solver.SolveTripleDifference(), STATIC_TRIPLE_DIFFERENCE_FAILED);
    EXPECT_EQ(solver.roverPosition, solver.truth);
}

TEST(CycleSlips, AreRepairedOrCut)
{
    const struct {
        const char* name;
        double step;
        int first, last; // of the shifted epochs
        double cycles;
        int gap; // epochs missing before them
        Ranges arcs;
        int usable;
    } cases[] = {
        {"whole cycles", 30, 40, 99, 5, 0, {{0, 99}}, 100},
        {"one outlier", 30, 40, 40, 5.5, 0, {{0, 99}}, 99},
        {"early in the arc", 30, 3, 99, 5.5, 0, {{3, 99}}, 97},
        {"lasting, at 30 s", 30, 40, 99, 5.5, 0, {{0, 39}, {46, 99}}, 94},
        {"lasting, at 1 s", 1, 40, 99, 5.5, 0, {{0, 39}, {50, 99}}, 90},
        {"across a long gap", 30, 47, 99, 3, 7, {{0, 39}, {47, 99}}, 93},
        {"across a short gap", 1, 47, 99, 3, 7, {{0, 99}}, 93},
        {"ten epochs are left", 30, 84, 99, 0.5, 0, {{0, 83}, {90, 99}}, 94},
        {"nine are left", 30, 85, 99, 0.5, 0, {{0, 84}}, 94},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Prepared solver(Sim::Gps, c.step);
        const int sat = solver.Steady();
        const double lastPhase = solver.epochs[99][sat].phase[0];
        solver.Shift(sat, c.first, c.last, c.cycles);
        for (int index = c.first - c.gap; index < c.first; ++index)
            solver.epochs[index][sat].usable = false;
        solver.DetectCycleSlips();

        EXPECT_EQ(solver.ArcsOf(sat), c.arcs);
        const auto isUsable = [&](const SDObsData& e) { return e[sat].usable; };
        EXPECT_EQ(std::ranges::count_if(solver.epochs, isUsable), c.usable);
        EXPECT_GT(solver.periods[0].satLists[SlotGps].FindBy(&PeriodSatInfo::sat, sat).slipEvents,
                  0);
        if (c.arcs == Ranges{{0, 99}}) {
            EXPECT_NEAR(solver.epochs[99][sat].phase[0], lastPhase, 1e-6);
        }
    }
}

TEST(CycleSlips, ASlipOfTheReferenceCutsNoArc)
{
    Prepared solver;
    const int reference = solver.periods[0].refSat[SlotGps];
    solver.Shift(reference, 50, 99, -17);
    solver.DetectCycleSlips();
    EXPECT_EQ(solver.ArcsOf(solver.Steady()), (Ranges{{0, 99}}));
    EXPECT_EQ(solver.ArcsOf(reference), Ranges{});
}

TEST(GlonassAmbiguities, EpochsWithoutTheReferenceDoNotPullItsEstimateToZero)
{
    Prepared solver(Sim::Glonass);
    const int reference = solver.periods[0].refSat[SlotGlonass];
    const SDSatellite first = solver.epochs[0][reference];
    const double wavelength = SpeedOfLight / GlonassCarriers(first.glonassChannel).f1;
    solver.Shift(reference, 0, 99, 1e6);
    for (int index = 40; index < 60; ++index) {
        solver.epochs[index][reference].phase = {};
        solver.epochs[index][reference].code = {};
        solver.Empty(index);
    }
    solver.DetectCycleSlips();
    solver.BuildGlonassAmbiguities();
    ASSERT_FALSE(solver.ambiguities.empty());
    for (const AmbiguityPara& arc : solver.ambiguities)
        EXPECT_NEAR(arc.referenceAmbiguity[0], 1e6 + first.phase[0] - first.code[0] / wavelength,
                    8);
}

TEST(ClassifyAmbiguities, NeedsSevenOfGpsAndSevenOfBds)
{
    StaticSolve solver;
    solver.ambiguities.push_back({.satellite = SatNo(SystemGlonass, 1)});
    solver.ambiguities.push_back({.satellite = SatNo(SystemGalileo, 1)});
    for (int prn = 1; prn <= 7; ++prn) {
        solver.ambiguities.push_back({.satellite = SatNo(SystemGps, prn)});
        solver.ClassifyAmbiguities();
        EXPECT_EQ(solver.ambiguities[0].status, 0);
        solver.ambiguities.push_back({.satellite = SatNo(SystemBds, prn)});
    }
    solver.ClassifyAmbiguities();
    EXPECT_EQ(solver.ambiguities[0].status, 1);
    EXPECT_EQ(solver.ambiguities[1].status, 4);
}

} // namespace
} // namespace mostrane

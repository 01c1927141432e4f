#include "foundation/StaticEph.h"
#include "stages/StaticSolve.h"

#include <gmock/gmock.h>

namespace mostrane {
namespace {

using Ranges = std::vector<std::pair<int, int>>;

void AddEpochs(StaticSolve& solver, int count, double step = 30)
{
    solver.mode = ModeL1;
    solver.config.interval = step;
    for (int i = 0; i < count; ++i)
        solver.epochs.push_back({}).epoch = Epoch{9000}.PlusSeconds(i * step);
}

Ranges RangesOf(const auto& list)
{
    Ranges ranges;
    for (const auto& item : list)
        ranges.emplace_back(item.firstEpoch, item.lastEpoch);
    return ranges;
}

TEST(SelectMode, GoesByLengthLatitudeAndFrequencies)
{
    const struct {
        double latitude, length, rise;
        int request;
        bool dualFrequency;
        int mode;
        bool zenithDelays;
    } cases[] = {
        {45, 9000, 70, 0, true, ModeL1, false},  {-15, 5500, 0, 0, true, ModeLc, false},
        {22, 5500, 0, 0, true, ModeL1, false},   {22, 6500, 0, 0, true, ModeLc, false},
        {45, 15000, 50, 0, true, ModeLc, false}, {45, 15000, -90, 4, true, ModeLn, true},
        {45, 25000, 0, 3, false, ModeL1, true},  {45, 100, -90, 0, true, ModeLc, true},
        {45, 100, -90, 0, false, ModeL1, true},
    };
    for (const auto& c : cases) {
        StaticSolve solver;
        const BLHPosition base(c.latitude * RadiansPerDegree, 2, 0);
        const LocalFrame frame(base);
        solver.basePosition = XYZPosition(base);
        solver.roverPosition = solver.basePosition + frame.east * c.length + frame.up * c.rise;
        solver.config.modeRequest = c.request;
        solver.baseDualFrequency = true;
        solver.roverDualFrequency = c.dualFrequency;
        solver.SelectMode();
        EXPECT_EQ(solver.mode, c.mode) << c.latitude << " " << c.length;
        EXPECT_EQ(solver.zenithDelayEstimation, c.zenithDelays) << c.length << " " << c.rise;
    }
}

TEST(ZenithDelaySpans, LastAnHourAndSwallowAShortTail)
{
    const std::pair<int, Ranges> cases[] = {{0, {}},
                                            {10, {{0, 9}}},
                                            {241, {{0, 120}, {121, 240}}},
                                            {260, {{0, 120}, {121, 259}}},
                                            {261, {{0, 120}, {121, 240}, {241, 260}}}};
    for (const auto& [count, spans] : cases) {
        StaticSolve solver;
        AddEpochs(solver, count);
        solver.BuildZenithDelaySpans();
        EXPECT_EQ(RangesOf(solver.zwdSpans), spans);
    }
}

TEST(SplitPeriods, CutsByLengthAndSwallowsAShortTail)
{
    const struct {
        int count;
        double step;
        Ranges periods;
    } cases[] = {{1, 30, {{0, 0}}},
                 {481, 30, {{0, 240}, {241, 480}}},
                 {290, 30, {{0, 289}}},
                 {291, 30, {{0, 240}, {241, 290}}},
                 {146, 60, {{0, 145}}}, // a tail of exactly a fifth
                 {147, 60, {{0, 120}, {121, 146}}},
                 {20, 3600, {{0, 9}, {10, 19}}}};
    for (const auto& c : cases) {
        StaticSolve solver;
        AddEpochs(solver, c.count, c.step);
        EXPECT_EQ(solver.SplitPeriods(), STATIC_PERIODS_SPLIT);
        EXPECT_EQ(RangesOf(solver.periods), c.periods);
    }
}

/// One period of 100 epochs, whose satellites are written down by hand.
class References : public testing::Test {
protected:
    References()
    {
        AddEpochs(solver, 100);
        solver.SplitPeriods();
        solver.config.useSystem.fill(1);
    }

    int See(int system, int prn, int first, int last, double elevation = 0.5)
    {
        const int sat = SatNo(system, prn);
        for (int index = first; index <= last; ++index) {
            m_seen[index].push_back({sat, {2e7}, {1}});
        }
        m_elevations[sat] = elevation;
        return sat;
    }

    int ReferenceOf(int slot)
    {
        for (int index = 0; index < 100; ++index) {
            ZDObsData observed;
            observed.SetObservations(solver.epochs[index].epoch, m_seen[index]);
            for (ZDSatellite& satellite : observed.satellites())
                satellite.tracked[0] = true;
            solver.epochs[index].FromZeroDifferences(observed, observed);
            for (const SatelliteSignals& seen : m_seen[index]) {
                SDSatellite& satellite = solver.epochs[index][seen.sat];
                satellite.usable = true;
                satellite.baseAzEl.elevation = m_elevations[seen.sat];
            }
        }
        solver.Preprocess();
        return solver.periods[0].refSat[slot];
    }

    std::vector<int> UsableAt(int index)
    {
        std::vector<int> usable;
        for (const SDSatellite& satellite : solver.epochs[index].UsableSatellites())
            usable.push_back(satellite.sat);
        return usable;
    }

    StaticSolve solver;

private:
    std::array<std::vector<SatelliteSignals>, 100> m_seen;
    std::array<double, MaxSatellite + 1> m_elevations{};
};

TEST_F(References, TheLongestObservedAndThenTheHighestServes)
{
    const int low = See(SystemGps, 1, 0, 89, 0.4), high = See(SystemGps, 2, 0, 89, 0.6);
    See(SystemGps, 3, 20, 99, 1.5);
    See(SystemGps, 4, 0, 8);
    const int justEnough = See(SystemGps, 5, 0, 9);
    EXPECT_EQ(ReferenceOf(SlotGps), high);
    EXPECT_THAT(UsableAt(0), testing::ElementsAre(low, high, justEnough));
    EXPECT_TRUE(UsableAt(90).empty());
    EXPECT_EQ(solver.periods[0].satLists[SlotGps].count(), 5);
}

TEST_F(References, WithB3IAllBdsSatellitesShareOneThatIsNotGeostationary)
{
    solver.config.bdsFreq2 = 3;
    const int geostationary = See(SystemBds, 1, 0, 99, 1.0), inclined = See(SystemBds, 7, 0, 99);
    See(SystemBds, 20, 0, 59);
    const int late = See(SystemBds, 21, 70, 99);
    EXPECT_EQ(ReferenceOf(SlotBds), inclined);
    EXPECT_THAT(UsableAt(80), testing::ElementsAre(geostationary, inclined, late));
}

TEST_F(References, GlonassTakesTheWellObservedSatelliteNearestToTheMedianChannel)
{
    // In the order of their channels; the third is seen too briefly.
    const int numbers[] = {29, 31, 30, 28, 32};
    for (int i = 0; i < 5; ++i) {
        BrdcEphR::AddRecord({.referenceTime = {1}, .satellite = numbers[i], .channel = i - 2});
        See(SystemGlonass, numbers[i], 0, i == 2 ? 60 : 99, 0.5 + 0.1 * i);
    }
    EXPECT_EQ(ReferenceOf(SlotGlonass), SatNo(SystemGlonass, 28));
}

} // namespace
} // namespace mostrane

#include "stages/ObservationLoader.h"
#include "stages/SignalSelection.h"

#include <gmock/gmock.h>

namespace mostrane {
namespace {

std::vector<EpochObs_t> Series(int count, double step, double offset = 0)
{
    std::vector<EpochObs_t> epochs(count);
    for (int i = 0; i < count; ++i) {
        const double time = offset + i * step;
        epochs[i].time = {1700000000 + std::int64_t(std::floor(time)), time - std::floor(time)};
    }
    return epochs;
}

TEST(PairEpochs, MatchesTagsAndThinsToTheInterval)
{
    const struct {
        const char* name;
        std::vector<EpochObs_t> base, rover;
        std::size_t pairs;
    } cases[] = {
        {"fast base", Series(301, 1), Series(11, 30), 11},
        {"thinned", Series(61, 10), Series(61, 10), 21},
        {"late rover", Series(40, 30), Series(40, 30, 900), 10},
        {"half a second apart", Series(1, 30), Series(1, 30, 0.5), 1},
        {"more than that", Series(1, 30), Series(1, 30, 0.6), 0},
        {"drifting clocks", Series(241, 30 - 2e-8), Series(241, 30 - 1e-4), 241},
    };
    for (const auto& c : cases)
        EXPECT_EQ(PairEpochs(c.base, c.rover, 30).size(), c.pairs) << c.name;
}

TEST(PairEpochs, AGapDoesNotWidenTheTolerance)
{
    auto base = Series(60, 30), rover = Series(60, 30, 30);
    for (int i = 25; i < 60; ++i) {
        base[i].time.seconds += 3000;
        rover[i].time.seconds += 3000;
    }
    const auto pairs = PairEpochs(base, rover, 30);
    EXPECT_EQ(pairs.size(), 58u);
    for (const EpochPair& pair : pairs)
        EXPECT_EQ(base[pair.base].time.seconds, rover[pair.rover].time.seconds);
}

void AddSatellite(EpochObs_t& epoch, int system, int prn, std::initializer_list<int> codes)
{
    SatelliteObs_t& satellite = epoch.satellites[epoch.satelliteCount++];
    satellite.system = system;
    satellite.prn = prn;
    for (const int code : codes)
        satellite.signalSlots[satellite.signalCount++] = {
            double(code), 2e7, {}, std::uint8_t(code), {}};
}

TEST(SelectSignals, TakesTheCommonestCodeOfABandAndTheSecondFrequenciesThatAreThere)
{
    constexpr int L1C = 1, L1W = 6, L2L = 13, L2W = 16, B1I = 150, B3I = 173, E1 = 62, E5a = 66;
    auto epochs = Series(1, 30);
    AddSatellite(epochs[0], SystemGps, 1, {L1W, L1C, L2L, L2W, 0});
    AddSatellite(epochs[0], SystemGps, 2, {L1C, L1W, L2W});
    AddSatellite(epochs[0], SystemBds, 20, {B3I, B1I});
    AddSatellite(epochs[0], SystemGalileo, 3, {E1, E5a});
    AddSatellite(epochs[0], 64, 120, {L1C});
    SolveConfig config{.galileoFreq2 = 3, .bdsFreq2 = 2};
    const SignalSelection selection = SelectSignals(epochs, epochs, config).rover;
    EXPECT_EQ(config.bdsFreq2, 3);
    EXPECT_EQ(config.galileoFreq2, 2);

    std::vector<SatelliteSignals> satellites;
    ExtractEpochObservations(selection, epochs[0], satellites);
    ASSERT_EQ(satellites.size(), 4u);
    EXPECT_THAT(satellites[0].phase, testing::ElementsAre(L1W, L2W));
    EXPECT_THAT(satellites[2].phase, testing::ElementsAre(B1I, B3I));
}

} // namespace
} // namespace mostrane

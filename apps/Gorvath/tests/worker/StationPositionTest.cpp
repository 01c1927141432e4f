#include "baseline/StationPosition.h"
#include "simulator/SimulatedSky.h"

#include <gtest/gtest.h>

namespace Gorvath {
namespace {

using namespace GnssSimulator;

std::vector<ObservationEpoch> EpochsOf(const Observations& observations)
{
    std::vector<ObservationEpoch> epochs;
    for (const EpochObs_t& epoch : observations.epochs) {
        ObservationEpoch& own = epochs.emplace_back(epoch.time);
        for (const SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount))
            for (const SignalObs_t& signal :
                 std::span(satellite.signalSlots, satellite.signalCount))
                own.measurements.push_back({.satellite = {0, std::uint8_t(satellite.prn)},
                                            .code = signal.code,
                                            .range = signal.range,
                                            .phase = signal.phase});
    }
    return epochs;
}

TEST(BetterPosition, ReplacesWhatTheRangesRuleOut)
{
    const Sky sky({.duration = Hour, .systems = Gps});
    const Navigation navigation = sky.Broadcast();
    BroadcastRecords records{.gps = navigation.gps};
    StaticConfig_t config;
    StaticAPI().InitSolveConfig(config);
    const struct {
        unsigned signalMask;
        double off;
        bool replaced;
    } cases[] = {{GpsL1 | GpsL2, 5, false},
                 {GpsL1 | GpsL2, 11, true},
                 {GpsL1, 11, false},
                 {GpsL1, 19, true}};
    for (const auto& [signalMask, off, replaced] : cases) {
        const Receiver receiver{.mark = Site::At(30, 114, 40), .signalMask = signalMask};
        const auto& given = receiver.Station({0, 0, off}).position;
        const auto better =
            BetterPosition(std::to_array(given), EpochsOf(sky.Observe(receiver)), records, config);
        EXPECT_EQ(better.has_value(), replaced) << off;
    }
}

} // namespace
} // namespace Gorvath

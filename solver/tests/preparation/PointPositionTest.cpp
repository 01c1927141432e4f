#include "simulator/SimulatedSky.h"

#include <gtest/gtest.h>

namespace GnssSimulator {
namespace {

/// How far the position is from the receiver's mark; infinite when there is none.
double ErrorOfPosition(const Sky& sky, const Receiver& receiver, Observations observations)
{
    StaticConfig_t config;
    StaticAPI().InitSolveConfig(config);
    Navigation navigation = sky.Broadcast();
    double position[3];
    if (!StaticAPI::ComputePointPosition(config, observations.View(), navigation.View(), position))
        return HUGE_VAL;
    const NorthEastUp error = receiver.mark.ErrorOf(position);
    return std::hypot(error.Horizontal(), error.up);
}

TEST(PointPosition, NeedsNothingButTheRangesOfOneSystem)
{
    for (const unsigned systems : {Gps, Glonass, Bds, Galileo, AllSystems}) {
        for (const unsigned signalMask : {AllSignals, FirstFrequencies}) {
            for (const double latitude : {-35.0, 22.0, 47.0}) {
                SCOPED_TRACE(testing::Message() << systems << ' ' << signalMask << ' ' << latitude);
                const Sky sky({.duration = Hour / 2, .systems = systems});
                const Receiver receiver{.mark = Site::At(latitude, 100, 3000),
                                        .signalMask = signalMask};
                EXPECT_LT(ErrorOfPosition(sky, receiver, sky.Observe(receiver)), 5);
            }
        }
    }
}

TEST(PointPosition, PassesOverDamagedRanges)
{
    const Sky sky({.duration = Hour / 2, .systems = Gps | Bds});
    const Receiver receiver{.mark = Site::At(30, 114, 40)};
    Observations damaged = sky.Observe(receiver);
    int count = 0;
    for (EpochObs_t& epoch : damaged.epochs)
        for (SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount))
            if (satellite.prn == 3 || ++count % 10 == 0)
                satellite.signalSlots[0].range += 200000;
    EXPECT_LT(ErrorOfPosition(sky, receiver, damaged), 5);
}

TEST(PointPosition, IsNotGuessedFromTooFewSatellites)
{
    const Sky sky({.duration = Hour / 2, .systems = Gps});
    const Receiver receiver{.mark = Site::At(30, 114, 40)};
    Observations few = sky.Observe(receiver);
    for (EpochObs_t& epoch : few.epochs)
        epoch.satelliteCount = 2;
    EXPECT_EQ(ErrorOfPosition(sky, receiver, few), HUGE_VAL);
    EXPECT_EQ(ErrorOfPosition(sky, receiver, {}), HUGE_VAL);
}

} // namespace
} // namespace GnssSimulator

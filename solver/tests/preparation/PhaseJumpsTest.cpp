#include "simulator/SimulatedSky.h"

#include <gmock/gmock.h>

namespace GnssSimulator {
namespace {

using testing::IsEmpty;
using testing::UnorderedElementsAreArray;

struct Jump {
    int epoch = 0;
    unsigned system = 0;
    int prn = 0;

    auto operator<=>(const Jump&) const = default;
    friend void PrintTo(const Jump& jump, std::ostream* out)
    {
        *out << jump.epoch << ": " << jump.system << '-' << jump.prn;
    }
};

std::vector<Jump> JumpsOf(Observations observations, Navigation navigation)
{
    StaticConfig_t config;
    StaticAPI().InitSolveConfig(config);
    std::vector<Jump> jumps;
    const auto add = [](void* all, std::int32_t epoch, const SatelliteId_t& satellite) {
        static_cast<std::vector<Jump>*>(all)->push_back({epoch, satellite.system, satellite.prn});
    };
    EXPECT_TRUE(
        StaticAPI::FindPhaseJumps(config, observations.Feed(), navigation.View(), add, &jumps));
    return jumps;
}

NorthEastUp Turning(double elapsed)
{
    return {150 * std::sin(elapsed / 12), 80 * std::cos(elapsed / 7), 100 + 3 * elapsed};
}

/// At 1 s, with a jump of so many cycles on the first and the second frequencies of each satellite.
/// The PRN says when: `together` of them jump at once.
struct JumpingDrone {
    Sky sky{{.duration = 150}};
    Receiver receiver{
        .mark = Site::At(30.5, 114.3, 40), .interval = 1, .maskDegrees = 15, .path = Turning};
    std::vector<Jump> expected;

    JumpingDrone(int first, int second, int together = 1)
    {
        const auto timeOf = [&](int prn) { return 5 + prn / together * 2; };
        for (int prn = 1; prn <= 64; ++prn) {
            receiver.slips.push_back({prn, FirstFrequencies, double(timeOf(prn)), double(first)});
            receiver.slips.push_back({prn, ~FirstFrequencies, double(timeOf(prn)), double(second)});
        }
        const Observations observed = sky.Observe(receiver);
        for (int i = 1; i < int(observed.epochs.size()); ++i)
            for (const auto& satellite : SatellitesOf(observed.epochs[i]))
                if (timeOf(satellite.prn) == i && IsIn(observed.epochs[i - 1], satellite))
                    expected.push_back({i, satellite.system, satellite.prn});
    }

    static std::span<const SatelliteObs_t> SatellitesOf(const EpochObs_t& epoch)
    {
        return {epoch.satellites, epoch.satelliteCount};
    }
    static bool IsIn(const EpochObs_t& epoch, const SatelliteObs_t& wanted)
    {
        return std::ranges::any_of(SatellitesOf(epoch), [&](const SatelliteObs_t& satellite) {
            return satellite.system == wanted.system && satellite.prn == wanted.prn;
        });
    }
};

TEST(PhaseJumps, AreFoundInFlightWhateverTheBandsHaveInCommon)
{
    const struct {
        int first, second, together;
    } cases[] = {{4, 3, 1}, {5, 4, 1}, {9, 7, 1}, {1, 1, 1}, {-1, 0, 1}, {5, 4, 8}};
    for (const auto& [first, second, together] : cases) {
        SCOPED_TRACE(testing::Message() << first << ' ' << second << ' ' << together);
        const JumpingDrone drone(first, second, together);
        ASSERT_GT(drone.expected.size(), 30u);
        EXPECT_THAT(JumpsOf(drone.sky.Observe(drone.receiver), drone.sky.Broadcast()),
                    UnorderedElementsAreArray(drone.expected));
    }
}

TEST(PhaseJumps, WaitUntilAReceiverThatWasJustSwitchedOnSeesEnough)
{
    const Sky sky({.duration = 10, .systems = Gps});
    Observations observations = sky.Observe({.mark = Site::At(30.5, 114.3, 40), .interval = 1});
    for (std::uint32_t i = 0; i < 5; ++i)
        observations.epochs[i].satelliteCount = i;
    EXPECT_THAT(JumpsOf(observations, sky.Broadcast()), IsEmpty());
}

TEST(PhaseJumps, NeitherTimeNorANewOrbitRecordLooksLikeOne)
{
    const Sky sky({.duration = 5 * Hour,
                   .wave = {.steepness = 8e-6, .towards = {1, 0, 0}, .period = 15 * 60}});
    const Receiver base{.mark = Site::At(30.5, 114.3, 40), .tagDrift = 1e-7};
    Navigation navigation = sky.Broadcast();
    for (GpsNavRecord_t& record : navigation.gps)
        record.elements.m0 += 2e-8 * std::sin(record.elements.toe); // half a metre
    EXPECT_THAT(JumpsOf(sky.Observe(base), navigation), IsEmpty());
}

} // namespace
} // namespace GnssSimulator

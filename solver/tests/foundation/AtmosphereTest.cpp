#include "foundation/GlobalTroposphere.h"
#include "foundation/Ionosphere.h"
#include "foundation/SolverNumbers.h"
#include "foundation/Troposphere.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

constexpr double Degree = RadiansPerDegree;

// The test cases that the IERS Conventions (2010) publish with the two models: Green Bank.
TEST(GlobalTroposphere, GptGivesThePublishedValues)
{
    const GptWeather weather =
        GlobalPressureTemperature({0.6708665767, -1.393397187, 812.546}, 55055);
    EXPECT_NEAR(weather.pressure, 918.0710638757364, 1e-6);
    EXPECT_NEAR(weather.temperature, 19.31914181012883, 1e-6);
    EXPECT_NEAR(weather.undulation, -42.19185643717771, 1e-6);
}

TEST(GlobalTroposphere, GmfGivesThePublishedValues)
{
    const GlobalMappingFunction gmf(55055, {0.6708665767, -1.393397187, 844.715});
    const HydrostaticAndWet mapping = gmf(std::cos(1.278564131));
    EXPECT_NEAR(mapping.hydrostatic, 3.425245519339139, 1e-8);
    EXPECT_NEAR(mapping.wet, 3.449589116182419, 1e-8);
}

TEST(Ionosphere, FollowsTheSun)
{
    // The worked example of Klobuchar (1987): 40° N, 100° W, 20:45 UT, 23.8 m.
    const KlobucharParameters example{{3.82e-8, 1.49e-8, -1.79e-7, 0},
                                      {1.43e5, 0, -3.28e5, 1.13e5}};
    const BLHPosition station(40 * Degree, -100 * Degree, 0);
    const AzEl direction{210 * Degree, 20 * Degree};
    EXPECT_NEAR(KlobucharDelay(example, station, 593100, direction), 23.784, 0.01);

    const double night = KlobucharDelay(example, station, 8 * 3600, {0, Pi / 2});
    EXPECT_NEAR(night, 5e-9 * SpeedOfLight, 1e-3);
    EXPECT_EQ(KlobucharDelay({{-1e-8}, {}}, station, 593100, {0, Pi / 2}), night);
    EXPECT_EQ(KlobucharDelay(example, station, 593100, {0, 0}), 0);
    EXPECT_EQ(KlobucharDelay(example, {0, 0, -2000}, 593100, direction), 0);
}

TEST(Troposphere, TheModelsAgreeWithEachOther)
{
    const Epoch april = Epoch::FromWeekSecond(2310, 0);
    for (const double height : {0.0, 1500.0}) {
        for (const double elevation : {90 * Degree, 25 * Degree}) {
            const BLHPosition station(40 * Degree, 116 * Degree, height);
            const double sine = std::sin(elevation);
            const SurfaceTroposphere surface({}, station);
            for (const double delay : {surface.TropoDelay(TropoHopfield, sine),
                                       surface.TropoDelay(TropoSaastamoinen, sine),
                                       SaastamoinenZenithDelay(april, station, 0.5) / sine,
                                       GmfTroposphere(april, station).GmfTropoDelay(sine).delay})
                EXPECT_NEAR(delay * sine, height == 0 ? 2.41 : 1.98, 0.06);
        }
    }
}

TEST(Troposphere, GivesNothingOutsideItsRange)
{
    EXPECT_EQ(SurfaceTroposphere({}, {0, 0, 10001}).TropoDelay(TropoSaastamoinen, 1), 0);
    EXPECT_EQ(SurfaceTroposphere({}, {}).TropoDelay(2, 1), 0);
    EXPECT_EQ(SurfaceTroposphere({}, {}).TropoDelay(TropoSaastamoinen, 0), 0);
    EXPECT_EQ(SaastamoinenZenithDelay({}, {0, 0, -101}, 0.5), 0);

    SetMeteoParameters(100, 500, NAN);
    const auto [temperature, pressure, humidity] = CurrentMeteoParameters();
    EXPECT_EQ(std::tuple(temperature, pressure, humidity), std::tuple(18, 1013.25, 50));
}

} // namespace
} // namespace mostrane

#include "foundation/GNSSTime.h"
#include "foundation/SDObsData.h"
#include "foundation/SolutionRecords.h"
#include "foundation/SolverNumbers.h"
#include "simulator/SimulatedSky.h"
#include "stages/NavigationLoader.h"
#include "stages/SignalSelection.h"

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <set>

namespace mostrane {
namespace {

namespace Sim = GnssSimulator;

XYZPosition MarkOf(const Sim::Receiver& receiver)
{
    return XYZPosition(receiver.Station().position);
}

/// The signals that the solver pairs, and B1C with B2a in the BDS-3 view.
constexpr Sim::Signal Pairs[][2] = {{Sim::GpsL1, Sim::GpsL2},   {Sim::GlonassG1, Sim::GlonassG2},
                                    {Sim::BdsB1I, Sim::BdsB3I}, {Sim::GalileoE1, Sim::GalileoE5a},
                                    {Sim::QzssL1, Sim::QzssL2}, {Sim::BdsB1C, Sim::BdsB2a},
                                    {Sim::BdsB1I, Sim::BdsB3I}};

const Sim::SignalInfo& InfoOf(int slot, int carrier)
{
    return *std::ranges::find(Sim::Signals(), Pairs[slot][carrier], &Sim::SignalInfo::signal);
}

ZDObsData Observed(const EpochObs_t& epoch)
{
    SignalSelection selection;
    for (int slot = 0; slot < ReferenceSlotCount; ++slot)
        selection[slot] = {InfoOf(slot, 0).code, InfoOf(slot, 1).code};
    std::vector<SatelliteSignals> measured;
    ExtractEpochObservations(selection, epoch, measured);
    ZDObsData data;
    data.SetObservations(EpochFromTimeStamp(epoch.time), measured);
    return data;
}

class SimulatedEpochs : public testing::Test {
protected:
    using Model = std::function<SatModel(double k, const SDSatellite&, const StationPair&)>;

    SimulatedEpochs() { LoadNavigation(sky.Broadcast().View(), false); }

    SDObsDataList Differences(const Sim::Sky& of) const
    {
        const Sim::Observations atRover = of.Observe(rover), atBase = of.Observe(base);
        SDObsDataList epochs;
        for (std::size_t i = 0; i < atRover.epochs.size(); ++i) {
            ZDObsData r = Observed(atRover.epochs[i]), b = Observed(atBase.epochs[i]);
            r.ComputeSatellites(MarkOf(rover) + XYZPosition(300, -200, 100), options);
            b.ComputeSatellites(MarkOf(base), options);
            SDObsData& epoch = epochs.push_back({});
            epoch.FromZeroDifferences(r, b);
            for (SDSatellite& satellite : epoch.satellites())
                satellite.usable = satellite.tracked[0];
        }
        return epochs;
    }

    /// In metres, how far the double differences of phase minus model at the true positions stray
    /// from whole cycles. Pairs share their signal; of GLONASS, whose wavelengths differ, the
    /// change from the pair's first epoch is taken.
    double WorstMisfit(SDObsDataList epochs, const Model& model,
                       int tropoModel = TropoSaastamoinen) const
    {
        StationPair stations(MarkOf(rover), MarkOf(base), {.tropoModel = tropoModel});
        std::map<std::tuple<int, int, int>, double> firstValues;
        std::set<int> systems;
        double worst = 0;
        for (SDObsData& epoch : epochs) {
            epoch.Follow(stations);
            for (int carrier = 0; carrier < CarrierCount; ++carrier) {
                int previous = 0;
                double previousRest = 0;
                for (const SDSatellite& satellite : epoch.UsableSatellites()) {
                    if (!satellite.tracked[carrier])
                        continue;
                    const int sat = satellite.sat;
                    const double wavelength =
                        InfoOf(SystemSlot(sat), carrier).Wavelength(satellite.glonassChannel);
                    const double k = Square(1575.42e6 * wavelength / SpeedOfLight);
                    const double rest =
                        wavelength * satellite.phase[carrier] - model(k, satellite, stations).value;
                    if (SatSys(sat) == SatSys(previous)) {
                        const double both = rest - previousRest;
                        const double first =
                            firstValues.try_emplace({sat, previous, carrier}, both).first->second;
                        const double misfit = SatSys(sat) == SystemGlonass
                                                  ? both - first
                                                  : std::remainder(both, wavelength);
                        worst = std::max(worst, std::abs(misfit));
                        systems.insert(SatSys(sat));
                    }
                    previous = sat;
                    previousRest = rest;
                }
            }
        }
        EXPECT_EQ(systems.size(), 6u);
        return worst;
    }

    const Sim::Sky sky{};
    Sim::Receiver base{
        .mark = Sim::Site::At(30.5, 114.3, 40), .seed = 1, .interval = 600, .phaseNoise = 0};
    Sim::Receiver rover{
        .mark = base.mark.Neighbour({3000, 4000, 10}), .seed = 2, .interval = 600, .phaseNoise = 0};
    SatelliteOptions options{.elevationMask = 15 * RadiansPerDegree};
};

TEST_F(SimulatedEpochs, TheRangeModelIsExactInVacuum)
{
    rover.mark = base.mark.Neighbour({60000, -80000, 700});
    const auto range = [](double, const SDSatellite& satellite, const StationPair& stations) {
        return ComputeSatModel(0, satellite, stations);
    };
    EXPECT_LT(WorstMisfit(Differences(Sim::Sky({.ionosphere = 0, .troposphere = 0})), range, -1),
              2e-4);
}

TEST_F(SimulatedEpochs, EachAtmosphereModelRemovesMostOfTheDelay)
{
    rover.mark = base.mark.Neighbour({6000, 8000, 120});
    const SDObsDataList epochs = Differences(sky);
    const auto global = [](auto model) -> Model {
        return [=](double k, const SDSatellite& satellite, const StationPair& stations) {
            return model(ModeL1, k, satellite, stations);
        };
    };
    const auto withoutIonosphere = [](double, const SDSatellite& satellite,
                                      const StationPair& stations) {
        return ComputeSatModel(0, satellite, stations);
    };
    EXPECT_LT(WorstMisfit(epochs, ComputeSatModel, TropoHopfield), 0.025);
    EXPECT_LT(WorstMisfit(epochs, ComputeSatModel, TropoSaastamoinen), 0.025);
    EXPECT_LT(WorstMisfit(epochs, global(ComputeSatModelGpt)), 0.025);
    EXPECT_LT(WorstMisfit(epochs, global(ComputeSatModelGmf)), 0.025);
    EXPECT_GT(WorstMisfit(epochs, ComputeSatModel, -1), 0.08);
    EXPECT_GT(WorstMisfit(epochs, withoutIonosphere), 0.03);
}

TEST_F(SimulatedEpochs, TheModelFollowsTheRover)
{
    SDObsData epoch = Differences(sky)[0];
    const SDSatellite& satellite = *epoch.UsableSatellites().begin();
    const XYZPosition step(0.3, -0.4, 0.5);
    StationPair here(MarkOf(rover), MarkOf(base)), there(MarkOf(rover) + step, MarkOf(base));
    epoch.Follow(here);
    const SatModel model = ComputeSatModel(1, satellite, here);
    EXPECT_NEAR(ComputeSatModel(1, satellite, there).value - model.value,
                model.lineOfSight.Dot(step), 1e-3);

    EXPECT_NE(model.ionoDelay, 0);
    EXPECT_EQ(ComputeSatModelGpt(ModeLc, 1, satellite, here).ionoDelay, 0);
    const SatModel mapped = ComputeSatModelGmf(ModeLc, 1, satellite, here);
    EXPECT_NEAR(mapped.roverWetMapping * model.sinRoverElevation, 1, 0.01);
    const AzEl direction =
        here.rover().frame.Direction(satellite.satPosition - here.rover().position);
    EXPECT_NEAR(AzimuthFromNorthEast(mapped.northGradientMapping, mapped.eastGradientMapping),
                direction.azimuth, 1e-9);

    StationPair together(MarkOf(base), MarkOf(base));
    epoch.Follow(together);
    EXPECT_NEAR(ComputeSatModel(1, satellite, together).ionoDelay, 0, 1e-6);
}

TEST_F(SimulatedEpochs, TrackingHonoursMasksAndSwitches)
{
    options.systemEnabled[3] = false;
    std::map<int, double> lowest;
    for (SDObsData& epoch : Differences(sky)) {
        for (const SDSatellite& satellite : epoch.UsableSatellites()) {
            double& elevation = lowest.try_emplace(SatSys(satellite.sat), 90).first->second;
            elevation = std::min(elevation, satellite.baseAzEl.elevation * DegreesPerRadian);
        }
    }
    EXPECT_NEAR(lowest[SystemGps], 17, 2);
    EXPECT_NEAR(lowest[SystemGlonass], 27.2, 2);
    EXPECT_FALSE(lowest.contains(SystemGalileo));
}

TEST_F(SimulatedEpochs, DualFrequencyMeansBothCarriersOfOneSatellite)
{
    const std::pair<unsigned, bool> cases[] = {{Sim::FirstFrequencies, false},
                                               {Sim::GpsL1 | Sim::GpsL2, true},
                                               {Sim::GpsL1 | Sim::GpsL5, false},
                                               {Sim::GpsL1 | Sim::GalileoE5a, false}};
    for (const auto& [signalMask, dual] : cases) {
        base.signalMask = signalMask;
        EXPECT_EQ(Observed(sky.Observe(base).epochs[0]).ComputeSatellites(MarkOf(base), options),
                  dual)
            << signalMask;
    }
}

TEST(ObservationEpochs, KeepOnlyWhatBothReceiversMeasured)
{
    const SatelliteSignals atRover[] = {{7, {21, 22}, {5, 6}}, {5, {21, 24}, {NAN, 8}},
                                        {2, {21}, {5}},        {3, {HUGE_VAL}, {5}},
                                        {224, {21}, {5}},      {5, {0, 25}, {0, 9}}};
    const SatelliteSignals atBase[] = {
        {7, {20, 20}, {1, 0}}, {5, {20, 20}, {1, 1}}, {3, {20}, {1}}};
    ZDObsData rover, base;
    rover.SetObservations({}, atRover);
    base.SetObservations({}, atBase);
    for (ZDObsData* receiver : {&rover, &base}) {
        for (ZDSatellite& satellite : receiver->satellites())
            satellite.tracked = {satellite.Has(0), satellite.Has(1)};
    }
    SDObsData difference;
    difference.FromZeroDifferences(rover, base);

    EXPECT_EQ(rover.satellites().count(), 3);
    EXPECT_EQ(difference.satellites().count(), 2);
    EXPECT_EQ(difference[7].code, (std::array<float, 2>{1, 2}));
    EXPECT_EQ(difference[7].phase, (PerCarrier{4, 0}));
    EXPECT_EQ(difference[5].phase, (PerCarrier{0, 8}));
    EXPECT_EQ(difference[2].phase[0], 0);
}

TEST(ObservationEpochs, TakeTheMeanTimeAlsoAtTheEndOfTheWeek)
{
    const double cases[][3] = {
        {0.4, 0.6, 1}, {0.2, 0.2, 0}, {-0.0002, 0.0002, 0}, {0.0002, -0.0002, 0}};
    for (const auto& [roverTag, baseTag, expected] : cases) {
        ZDObsData rover, base;
        rover.epoch = Epoch::FromWeekSecond(2301, roverTag);
        base.epoch = Epoch::FromWeekSecond(2301, baseTag);
        SDObsData difference;
        difference.FromZeroDifferences(rover, base);
        EXPECT_EQ(difference.epoch, Epoch::FromWeekSecond(2301, expected));
    }
}

} // namespace
} // namespace mostrane

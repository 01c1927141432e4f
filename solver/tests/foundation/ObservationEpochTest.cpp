#include "foundation/GNSSTime.h"
#include "foundation/SDObsData.h"
#include "foundation/SolutionRecords.h"
#include "foundation/SolverNumbers.h"
#include "simulator/SimulatedSky.h"
#include "stages/NavigationLoader.h"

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

/// The place of a signal among the five values of its system.
int ValueOf(const Sim::SignalInfo& info)
{
    const auto sameSystem = [&](const auto& other) { return other.system == info.system; };
    return int(&info - &*std::ranges::find_if(Sim::Signals(), sameSystem));
}

const Sim::SignalInfo& InfoOf(int sat, int slot)
{
    const bool isBds3 = SatSys(sat) == SystemBds3;
    return *std::ranges::find_if(Sim::Signals(), [&](const Sim::SignalInfo& info) {
        return int(info.system) == (isBds3 ? SystemBds : SatSys(sat)) &&
               ValueOf(info) == slot + (isBds3 ? 3 : 0);
    });
}

ZDObsData Observed(const EpochObs_t& epoch)
{
    std::vector<SatelliteSignals> all;
    for (const SatelliteObs_t& satellite : std::span(epoch.satellites, epoch.satelliteCount)) {
        SatelliteSignals& values = all.emplace_back(SatNo(satellite.system, satellite.prn));
        for (const SignalObs_t& signal : std::span(satellite.signalSlots, satellite.signalCount)) {
            const int value =
                ValueOf(*std::ranges::find(Sim::Signals(), signal.code, &Sim::SignalInfo::code));
            values.code[value] = signal.range;
            values.phase[value] = signal.phase;
        }
    }
    ZDObsData data;
    data.SetObservations(EpochFromTimeStamp(epoch.time), all);
    return data;
}

class SimulatedEpochs : public testing::Test {
protected:
    using Model = std::function<SatModel(SDObsData&, double k, int sat, StationPair&)>;

    SimulatedEpochs() { LoadNavigation(sky.Broadcast().View(), false); }

    SDObsDataList Differences(const Sim::Sky& of) const
    {
        const Sim::Observations atRover = of.Observe(rover), atBase = of.Observe(base);
        SDObsDataList epochs;
        for (std::size_t i = 0; i < atRover.epochs.size(); ++i) {
            ZDObsData r = Observed(atRover.epochs[i]), b = Observed(atBase.epochs[i]);
            r.ComputeSatellites(MarkOf(rover) + XYZPosition(300, -200, 100), options);
            b.ComputeSatellites(MarkOf(base), options);
            epochs.push_back(SDObsData(TropoSaastamoinen)).FromZeroDifferences(r, b);
        }
        return epochs;
    }

    /// In metres, how far the double differences of phase minus model at the true positions stray
    /// from whole cycles. Pairs share their signal; of GLONASS, whose wavelengths differ, the
    /// change from the pair's first epoch is taken.
    double WorstMisfit(SDObsDataList epochs, const Model& model) const
    {
        StationPair stations(MarkOf(rover), MarkOf(base));
        std::map<std::tuple<int, int, int>, double> firstValues;
        std::set<int> systems;
        double worst = 0;
        for (SDObsData& epoch : epochs) {
            for (int slot = 0; slot < FrequencySlotCount; ++slot) {
                int previous = 0;
                double previousRest = 0;
                for (const int sat : epoch.bandSatellites[slot]) {
                    const double wavelength =
                        InfoOf(sat, slot).Wavelength(epoch[sat].glonassChannel);
                    const double k = Square(1575.42e6 * wavelength / SpeedOfLight);
                    const double rest =
                        wavelength * epoch[sat].phase[slot] - model(epoch, k, sat, stations).value;
                    if (SatSys(sat) == SatSys(previous)) {
                        const double both = rest - previousRest;
                        const double first =
                            firstValues.try_emplace({sat, previous, slot}, both).first->second;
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
    const auto range = [](SDObsData& epoch, double, int sat, StationPair& stations) {
        epoch.tropoModel = -1;
        return epoch.ComputeSatModel(0, sat, stations);
    };
    EXPECT_LT(WorstMisfit(Differences(Sim::Sky({.ionosphere = 0, .troposphere = 0})), range), 2e-4);
}

TEST_F(SimulatedEpochs, EachAtmosphereModelRemovesMostOfTheDelay)
{
    rover.mark = base.mark.Neighbour({6000, 8000, 120});
    const SDObsDataList epochs = Differences(sky);
    const auto surface = [](int tropoModel, double ionosphere) -> Model {
        return [=](SDObsData& epoch, double k, int sat, StationPair& stations) {
            epoch.tropoModel = tropoModel;
            return epoch.ComputeSatModel(ionosphere * k, sat, stations);
        };
    };
    const auto global = [](auto method) -> Model {
        return [=](SDObsData& epoch, double k, int sat, StationPair& stations) {
            return (epoch.*method)(ModeL1, k, sat, stations);
        };
    };
    for (const Model& model :
         {surface(TropoHopfield, 1), surface(TropoSaastamoinen, 1),
          global(&SDObsData::ComputeSatModelGpt), global(&SDObsData::ComputeSatModelGmf)})
        EXPECT_LT(WorstMisfit(epochs, model), 0.025);
    EXPECT_GT(WorstMisfit(epochs, surface(-1, 1)), 0.08);
    EXPECT_GT(WorstMisfit(epochs, surface(TropoSaastamoinen, 0)), 0.03);
}

TEST_F(SimulatedEpochs, TheModelFollowsTheRover)
{
    SDObsData epoch = Differences(sky)[0];
    const int sat = epoch.bandSatellites[0][0];
    const XYZPosition step(0.3, -0.4, 0.5);
    StationPair here(MarkOf(rover), MarkOf(base)), there(MarkOf(rover) + step, MarkOf(base));
    const SatModel model = epoch.ComputeSatModel(1, sat, here);
    EXPECT_NEAR(epoch.ComputeSatModel(1, sat, there).rangeModel - model.rangeModel,
                model.lineOfSight.Dot(step), 1e-5);
    EXPECT_NEAR(std::sin(epoch[sat].roverAzEl.elevation), model.sinRoverElevation, 1e-6);

    EXPECT_NE(model.ionoDelay, 0);
    EXPECT_NEAR(epoch.ComputeSatModel(1, sat, StationPair(MarkOf(base), MarkOf(base))).ionoDelay, 0,
                1e-6);
    EXPECT_EQ(epoch.ComputeSatModelGpt(ModeLc, 1, sat, here).ionoDelay, 0);
    EXPECT_NEAR(epoch.ComputeSatModelGmf(ModeLc, 1, sat, here).roverWetMapping *
                    model.sinRoverElevation,
                1, 0.01);

    const TropoGradientPartials partials = epoch.GradientPartials(sat);
    EXPECT_NEAR(AzimuthFromNorthEast(partials.roverNorth, partials.roverEast),
                epoch[sat].roverAzEl.azimuth, 1e-6);
}

TEST_F(SimulatedEpochs, BandsHonourMasksAndSwitches)
{
    options.systemEnabled[3] = false;
    std::map<int, double> lowest;
    for (const SDObsData& epoch : Differences(sky)) {
        for (const int sat : epoch.bandSatellites[0]) {
            double& elevation = lowest.try_emplace(SatSys(sat), 90).first->second;
            elevation = std::min(elevation, epoch[sat].baseAzEl.elevation * DegreesPerRadian);
        }
    }
    EXPECT_NEAR(lowest[SystemGps], 17, 2);
    EXPECT_NEAR(lowest[SystemGlonass], 27.2, 2);
    EXPECT_FALSE(lowest.contains(SystemGalileo));
}

TEST_F(SimulatedEpochs, DualFrequencyMeansTheConfiguredSecondSignal)
{
    const struct {
        unsigned signalMask;
        int secondSlot;
        bool dual;
    } cases[] = {
        {Sim::FirstFrequencies, 1, false},           {Sim::GpsL1 | Sim::GpsL2, 2, true},
        {Sim::GpsL1 | Sim::GpsL5, 2, false},         {Sim::BdsB1I | Sim::BdsB3I, 2, true},
        {Sim::GalileoE1 | Sim::GalileoE5b, 2, true}, {Sim::GalileoE1 | Sim::GalileoE5b, 1, false}};
    for (const auto& c : cases) {
        base.signalMask = c.signalMask;
        options.bdsSecondSlot = options.galileoSecondSlot = c.secondSlot;
        EXPECT_EQ(Observed(sky.Observe(base).epochs[0]).ComputeSatellites(MarkOf(base), options),
                  c.dual)
            << c.signalMask;
    }
}

TEST(ObservationEpochs, KeepOnlyWhatBothReceiversMeasured)
{
    const int bds18 = SatNo(SystemBds, 18), bds19 = SatNo(SystemBds, 19);
    const SatelliteSignals atRover[] = {{7, {21, 22, 23}, {5, 6, NAN}},
                                        {bds19, {0, 0, 0, 24, 25}, {0, 0, 0, 8, 9}},
                                        {bds18, {0, 0, 0, 24, 25}, {0, 0, 0, 8, 9}},
                                        {2, {21}, {5}},
                                        {3, {HUGE_VAL}, {5}},
                                        {224, {21}, {5}}};
    const SatelliteSignals atBase[] = {
        {7, {20, 20, 20}, {1, 0, 1}}, {bds19, {20, 0, 0, 20, 20}, {1, 0, 0, 1, 1}}, {3, {20}, {1}}};
    ZDObsData rover, base;
    rover.SetObservations({}, atRover);
    base.SetObservations({}, atBase);
    SDObsData difference;
    difference.FromZeroDifferences(rover, base);

    EXPECT_EQ(rover.satellites().count(), 3);
    EXPECT_EQ(difference.satellites().count(), 2);
    EXPECT_EQ(difference[7].code, (std::array<float, 3>{1, 2, 3}));
    EXPECT_EQ(difference[7].phase, (PerFrequencySlot{4, 0, 0}));
    EXPECT_EQ(difference[SatNo(SystemBds3, 1)].phase, (PerFrequencySlot{7, 8, 0}));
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

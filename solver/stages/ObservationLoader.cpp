#include "stages/ObservationLoader.h"

#include "foundation/GNSSTime.h"
#include "stages/SignalSelection.h"

#include <ranges>

namespace mostrane {
namespace {

/// Tags drift with the receiver's clock, so a step may fall this short of the interval.
constexpr double IntervalSlack = 0.01;

double SecondsBetween(const EpochObs_t& from, const EpochObs_t& to)
{
    return (double(to.time.seconds) - double(from.time.seconds)) +
           (to.time.fraction - from.time.fraction);
}

bool HasValidTime(const EpochObs_t& epoch)
{
    constexpr std::int64_t Year1980 = 315532800, Year2100 = 4102444800;
    return epoch.time.seconds >= Year1980 && epoch.time.seconds < Year2100 &&
           std::abs(epoch.time.fraction) < SecondsPerWeek;
}

/// The shortest step from epoch 20 to 30, where a receiver has settled; infinite when there is
/// none.
double SamplingInterval(std::span<const EpochObs_t> epochs)
{
    double shortest = HUGE_VAL;
    for (int i = 20; i < 30; ++i) {
        if (const double step = SecondsBetween(epochs[i], epochs[i + 1]); step > 0)
            shortest = std::min(shortest, step);
    }
    return shortest;
}

double PairingTolerance(std::span<const EpochObs_t> base, std::span<const EpochObs_t> rover)
{
    constexpr double WithoutInterval = 0.5;
    if (base.size() <= 30 || rover.size() <= 30)
        return WithoutInterval;
    const double ofBase = SamplingInterval(base), ofRover = SamplingInterval(rover);
    const double interval = ofRover - ofBase > 0.001 ? ofBase : ofRover;
    return std::isfinite(interval) ? 0.51 * interval : WithoutInterval;
}

double WholeSecondsSpanned(std::span<const EpochObs_t> epochs)
{
    auto valid = epochs | std::views::filter(HasValidTime);
    return valid.empty() ? 0 : double(valid.back().time.seconds - valid.front().time.seconds);
}

SatelliteOptions OptionsOf(const SolveConfig& config)
{
    SatelliteOptions options{.usePreciseEphemeris = config.usePreciseEphemeris == 1,
                             .elevationMask = config.elevationMask,
                             .bdsSecondSlot = config.bdsFreq2 - 1,
                             .galileoSecondSlot = config.galileoFreq2 - 1};
    std::ranges::transform(config.useSystem, options.systemEnabled.begin(),
                           [](int use) { return use == 1; });
    return options;
}

/// Turns one receiver's epochs into the solver's form, one at a time.
class ReceiverReader {
public:
    ReceiverReader(const SignalSelection& selection, const XYZPosition& position,
                   const SolveConfig& config)
        : m_selection(selection), m_position(position), m_options(OptionsOf(config))
    {
    }

    /// Valid until the next call.
    const ZDObsData& Read(const EpochObs_t& epoch)
    {
        ExtractEpochObservations(m_selection, epoch, m_measured);
        m_epoch.SetObservations(EpochFromTimeStamp(epoch.time), m_measured);
        m_dualFrequency |= m_epoch.ComputeSatellites(m_position, m_options);
        return m_epoch;
    }

    bool SawDualFrequency() const { return m_dualFrequency; }

private:
    SignalSelection m_selection;
    XYZPosition m_position;
    SatelliteOptions m_options;
    std::vector<SatelliteSignals> m_measured;
    ZDObsData m_epoch;
    bool m_dualFrequency = false;
};

bool HasGlonass(const SDObsData& epoch)
{
    return std::ranges::any_of(epoch.bandSatellites | std::views::join,
                               [](int sat) { return SatSys(sat) == SystemGlonass; });
}

} // namespace

std::vector<EpochPair> PairEpochs(std::span<const EpochObs_t> base,
                                  std::span<const EpochObs_t> rover, double interval)
{
    const double tolerance = PairingTolerance(base, rover);
    std::vector<EpochPair> pairs;
    const auto isDue = [&](const EpochPair& pair) {
        if (pairs.empty())
            return true;
        const double step = (SecondsBetween(*pairs.back().base, *pair.base) +
                             SecondsBetween(*pairs.back().rover, *pair.rover)) /
                            2;
        return step > 0 && step >= interval - IntervalSlack;
    };
    for (std::size_t b = 0, r = 0; b < base.size() && r < rover.size();) {
        const double roverAhead = SecondsBetween(base[b], rover[r]);
        if (!HasValidTime(base[b]))
            ++b;
        else if (!HasValidTime(rover[r]) || roverAhead < -tolerance)
            ++r;
        else if (roverAhead > tolerance)
            ++b;
        else if (const EpochPair pair{&base[b++], &rover[r++]}; isDue(pair))
            pairs.push_back(pair);
    }
    return pairs;
}

void LoadObservations(std::span<const EpochObs_t> base, std::span<const EpochObs_t> rover,
                      StaticSolve& solver)
{
    const SelectedSignals selected = SelectSignals(base, rover, solver.config);
    ReceiverReader baseReader(selected.base, solver.basePosition, solver.config);
    ReceiverReader roverReader(selected.rover, solver.roverPosition, solver.config);

    const std::vector<EpochPair> pairs = PairEpochs(base, rover, solver.config.interval);
    SDObsDataList& epochs = solver.epochs;
    solver.epochMemory = std::make_unique<EpochMemory>();
    epochs.reserve(int(pairs.size()));
    for (const EpochPair& pair : pairs) {
        if (solver.IsStopped())
            return;
        SDObsData& epoch = epochs.push_back(SDObsData(solver.config.tropoModel, solver.epochMemory.get()));
        epoch.FromZeroDifferences(roverReader.Read(*pair.rover), baseReader.Read(*pair.base));
        solver.glonassFlag = solver.glonassFlag || HasGlonass(epoch);
    }

    solver.baseDualFrequency = baseReader.SawDualFrequency();
    solver.roverDualFrequency = roverReader.SawDualFrequency();
    solver.inputSpan = SaturatedInt(WholeSecondsSpanned(base) + WholeSecondsSpanned(rover));
    if (!epochs.empty())
        solver.differenceSpan =
            SaturatedInt(2 * Epoch::DiffSeconds(epochs.back().epoch, epochs[0].epoch));
}

} // namespace mostrane

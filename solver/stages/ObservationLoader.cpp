#include "stages/ObservationLoader.h"

#include "foundation/GNSSTime.h"
#include "stages/SignalSelection.h"

namespace mostrane {
namespace {

/// Tags drift with the receiver's clock, so a step may fall this short of the interval.
constexpr double IntervalSlack = 0.01;

double SecondsBetween(const TimeStamp& from, const TimeStamp& to)
{
    return (double(to.seconds) - double(from.seconds)) + (to.fraction - from.fraction);
}

bool IsValid(const TimeStamp& time)
{
    constexpr std::int64_t Year1980 = 315532800, Year2100 = 4102444800;
    return time.seconds >= Year1980 && time.seconds < Year2100 &&
           std::abs(time.fraction) < SecondsPerWeek;
}

/// The shortest step from epoch 20 to 30, where a receiver has settled; infinite when there is
/// none.
double SamplingInterval(const EpochSource& epochs)
{
    double shortest = HUGE_VAL;
    for (int i = 20; i < 30; ++i) {
        if (const double step = SecondsBetween(epochs.TimeOf(i), epochs.TimeOf(i + 1)); step > 0)
            shortest = std::min(shortest, step);
    }
    return shortest;
}

double PairingTolerance(const EpochSource& base, const EpochSource& rover)
{
    constexpr double WithoutInterval = 0.5;
    constexpr double JustOverHalf = 0.51; // so that no epoch falls between two partners
    if (base.count() <= 30 || rover.count() <= 30)
        return WithoutInterval;
    const double ofBase = SamplingInterval(base), ofRover = SamplingInterval(rover);
    const double interval = ofRover - ofBase > 0.001 ? ofBase : ofRover;
    return std::isfinite(interval) ? JustOverHalf * interval : WithoutInterval;
}

double WholeSecondsSpanned(const EpochSource& epochs)
{
    int first = 0, last = epochs.count() - 1;
    while (first < last && !IsValid(epochs.TimeOf(first)))
        ++first;
    while (last > first && !IsValid(epochs.TimeOf(last)))
        --last;
    return last > first ? double(epochs.TimeOf(last).seconds) - double(epochs.TimeOf(first).seconds)
                        : 0;
}

SatelliteOptions OptionsOf(const SolveConfig& config)
{
    SatelliteOptions options{.usePreciseEphemeris = config.usePreciseEphemeris == 1,
                             .elevationMask = config.elevationMask};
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
    return std::ranges::any_of(epoch.satellites(), [](const SDSatellite& satellite) {
        return SatSys(satellite.sat) == SystemGlonass;
    });
}

} // namespace

std::vector<EpochPair> PairEpochs(const EpochSource& base, const EpochSource& rover,
                                  double interval)
{
    const double tolerance = PairingTolerance(base, rover);
    std::vector<EpochPair> pairs;
    const auto isDue = [&](const EpochPair& pair) {
        if (pairs.empty())
            return true;
        const EpochPair& last = pairs.back();
        const double step = (SecondsBetween(base.TimeOf(last.base), base.TimeOf(pair.base)) +
                             SecondsBetween(rover.TimeOf(last.rover), rover.TimeOf(pair.rover))) /
                            2;
        return step > 0 && step >= interval - IntervalSlack;
    };
    for (int b = 0, r = 0; b < base.count() && r < rover.count();) {
        const double roverAhead = SecondsBetween(base.TimeOf(b), rover.TimeOf(r));
        if (!IsValid(base.TimeOf(b)))
            ++b;
        else if (!IsValid(rover.TimeOf(r)) || roverAhead < -tolerance)
            ++r;
        else if (roverAhead > tolerance)
            ++b;
        else if (const EpochPair pair{b++, r++}; isDue(pair))
            pairs.push_back(pair);
    }
    return pairs;
}

std::vector<EpochObs_t> FirstEpochs(const EpochSource& source)
{
    std::vector<EpochObs_t> epochs(std::min(source.count(), SurveyedEpochs));
    for (std::size_t i = 0; i < epochs.size(); ++i)
        epochs[i] = source.Read(int(i));
    return epochs;
}

void LoadObservations(const EpochSource& base, const EpochSource& rover, StaticSolve& solver)
{
    const SelectedSignals selected =
        SelectSignals(FirstEpochs(base), FirstEpochs(rover), solver.config);
    ReceiverReader baseReader(selected.base, solver.basePosition, solver.config);
    ReceiverReader roverReader(selected.rover, solver.roverPosition, solver.config);

    const std::vector<EpochPair> pairs = PairEpochs(base, rover, solver.config.interval);
    SDObsDataList& epochs = solver.epochs;
    solver.epochMemory = std::make_unique<EpochMemory>();
    epochs.reserve(int(pairs.size()));
    for (const EpochPair& pair : pairs) {
        if (solver.IsStopped())
            return;
        SDObsData& epoch = epochs.push_back(SDObsData(solver.epochMemory.get()));
        epoch.FromZeroDifferences(roverReader.Read(rover.Read(pair.rover)),
                                  baseReader.Read(base.Read(pair.base)));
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

#include "stages/StaticSolve.h"
#include "stages/Tuning.h"

namespace mostrane {
namespace {

/// Those that have the frequencies of the mode.
void ChooseUsableSatellites(int mode, SDObsData& epoch)
{
    for (SDSatellite& satellite : epoch.satellites())
        satellite.usable =
            (mode == ModeL2 || satellite.tracked[0]) && (mode == ModeL1 || satellite.tracked[1]);
}

void RemoveExcludedSatellites(const IList& excluded, SDObsData& epoch)
{
    for (const int sat : excluded)
        epoch[sat].usable = false;
}

void RemoveWindowedSatellites(const SatTrackList& windows, SDObsData& epoch)
{
    for (const auto& [sat, window] : windows) {
        if (window.Contains(epoch.epoch))
            epoch[sat].usable = false;
    }
}

StaticPeriod PeriodOf(const SDObsDataList& epochs, int first, int last)
{
    return {epochs[first].epoch, epochs[last].epoch, first, last, last - first + 1};
}

bool TailStandsAlone(const StaticPeriod& tail, const SolveConfig& config)
{
    const int enoughEpochs = config.minPeriodEpochs *
                             (config.interval < tuning::SparseInterval ? tuning::TailEpochs : 1);
    return tail.epochCount >= enoughEpochs &&
           Epoch::DiffSeconds(tail.end, tail.start) / config.periodLength >
               tuning::ShortestPeriodShare;
}

StaticPeriodList CutIntoPeriods(const SDObsDataList& epochs, const SolveConfig& config)
{
    StaticPeriodList periods;
    const int last = epochs.count() - 1;
    int first = 0;
    for (int index = 0; index <= last; ++index) {
        // Counted from the end of the period before, so that all end on round times.
        const double elapsed =
            Epoch::DiffSeconds(epochs[index].epoch, epochs[std::max(first - 1, 0)].epoch);
        if (elapsed >= config.periodLength && index - first + 1 >= config.minPeriodEpochs) {
            periods.push_back(PeriodOf(epochs, first, index));
            first = index + 1;
        }
    }
    if (first <= last) {
        const StaticPeriod tail = PeriodOf(epochs, first, last);
        if (periods.empty() || TailStandsAlone(tail, config))
            periods.push_back(tail);
        else
            periods.back() = PeriodOf(epochs, periods.back().firstEpoch, last);
    }
    periods.KeepFirst72();
    return periods;
}

} // namespace

int StaticSolve::SplitPeriods()
{
    if (epochs.empty())
        return STATIC_NO_COMMON_EPOCHS;
    for (SDObsData& epoch : epochs) {
        ChooseUsableSatellites(ScreenedMode(), epoch);
        RemoveExcludedSatellites(excludedSatellites, epoch);
        RemoveWindowedSatellites(satelliteWindows, epoch);
    }
    periods = CutIntoPeriods(epochs, config);
    return periods.empty() ? STATIC_NO_PERIODS : STATIC_PERIODS_SPLIT;
}

} // namespace mostrane

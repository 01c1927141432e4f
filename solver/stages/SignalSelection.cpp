#include "stages/SignalSelection.h"

#include "foundation/PeriodRecords.h"
#include "stages/CallerArrays.h"

#include <bit>

namespace mostrane {
namespace {

/// Laid out as a SignalSelection; the numbers are those of SignalBand.
constexpr SignalSelection Bands = {{{1, 2, 5}, {1, 2, 3}, {21, 27, 6, 1, 5}, {1, 5, 7}, {1, 2, 5}}};

/// The place of a system in a SignalSelection, or -1.
int PlaceOf(std::uint8_t system)
{
    return std::has_single_bit(system) && system <= SystemQzss ? std::countr_zero(system) : -1;
}

/// The value that a code or band stands for; -1 for 0 and for one that isn't there.
int ValueOf(const std::array<int, 5>& values, int wanted)
{
    const auto found = std::ranges::find(values, wanted);
    return wanted == 0 || found == values.end() ? -1 : int(found - values.begin());
}

struct CodeCount {
    int code = 0;
    int count = 0;
};
/// Per system, in the order of first appearance.
using CodeCounts = std::array<std::vector<CodeCount>, 5>;

CodeCounts CountSignalCodes(std::span<const EpochObs_t> epochs)
{
    CodeCounts all;
    for (const EpochObs_t& epoch : epochs) {
        for (const SatelliteObs_t& satellite : Filled(epoch.satellites, epoch.satelliteCount)) {
            if (PlaceOf(satellite.system) < 0)
                continue;
            auto& counts = all[PlaceOf(satellite.system)];
            for (const SignalObs_t& signal : satellite.signalSlots) {
                const auto known = std::ranges::find(counts, signal.code, &CodeCount::code);
                ++(known != counts.end() ? *known : counts.emplace_back(signal.code)).count;
            }
        }
    }
    return all;
}

SignalSelection PickSignalPerBand(const CodeCounts& all)
{
    SignalSelection selection{};
    for (std::size_t system = 0; system < all.size(); ++system) {
        std::array<int, 5> highest{};
        for (const auto [code, count] : all[system]) {
            const int value = ValueOf(Bands[system], SignalBand(1 << system, code));
            if (value >= 0 && count > highest[value]) {
                highest[value] = count;
                selection[system][value] = code;
            }
        }
    }
    return selection;
}

/// Choice 2 or 3, which is frequency slot 1 or 2: the one wanted, unless only the other is there.
int SecondChoice(int wanted, const std::array<int, 5>& codes)
{
    const int first = wanted == 3 ? 3 : 2, other = 5 - first;
    return codes[first - 1] == 0 && codes[other - 1] != 0 ? other : first;
}

} // namespace

SelectedSignals SelectSignals(std::span<const EpochObs_t> base, std::span<const EpochObs_t> rover,
                              SolveConfig& config)
{
    const std::size_t count = std::min({base.size(), rover.size(), std::size_t(SurveyedEpochs)});
    SelectedSignals selected{PickSignalPerBand(CountSignalCodes(base.first(count))),
                             PickSignalPerBand(CountSignalCodes(rover.first(count)))};
    if (!config.UsesOnlyBds()) { // B1C and B2a would fill a quarter of the memory for nothing
        for (SignalSelection* selection : {&selected.base, &selected.rover})
            (*selection)[SlotBds][3] = (*selection)[SlotBds][4] = 0;
    }
    config.bdsFreq1 = config.galileoFreq1 = 1; // frequency slot 0 never holds another signal
    config.bdsFreq2 = SecondChoice(config.bdsFreq2, selected.rover[SlotBds]);
    config.galileoFreq2 = SecondChoice(config.galileoFreq2, selected.rover[SlotGalileo]);
    return selected;
}

void ExtractEpochObservations(const SignalSelection& selection, const EpochObs_t& epoch,
                              std::vector<SatelliteSignals>& satellites)
{
    satellites.clear();
    for (const SatelliteObs_t& satellite : Filled(epoch.satellites, epoch.satelliteCount)) {
        const int system = PlaceOf(satellite.system);
        if (system < 0)
            continue;
        SatelliteSignals measured;
        for (const SignalObs_t& signal : Filled(satellite.signalSlots, satellite.signalCount)) {
            if (const int value = ValueOf(selection[system], signal.code); value >= 0) {
                measured.sat = SatNo(satellite.system, satellite.prn);
                measured.code[value] = signal.range;
                measured.phase[value] = signal.phase;
            }
        }
        if (measured.sat != 0)
            satellites.push_back(measured);
    }
}

} // namespace mostrane

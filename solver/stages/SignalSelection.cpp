#include "stages/SignalSelection.h"

#include "stages/CallerArrays.h"

#include <bit>

namespace mostrane {
namespace {

/// The slot of a system, or -1.
int PlaceOf(std::uint8_t system)
{
    return std::has_single_bit(system) && system <= SystemQzss ? std::countr_zero(system) : -1;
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

/// The commonest code of a band, whose number is that of SignalBand; 0 when the band wasn't seen.
int CommonestCode(const CodeCounts& all, int slot, int band)
{
    CodeCount commonest;
    for (const CodeCount& seen : all[slot]) {
        if (SignalBand(1 << slot, seen.code) == band && seen.count > commonest.count)
            commonest = seen;
    }
    return commonest.code;
}

/// Choice 2 or 3 of a second carrier: the one wanted, unless only the other is there.
int SecondChoice(int wanted, const CodeCounts& all, int slot, std::array<int, 2> bands)
{
    const int choice = wanted == 3 ? 3 : 2, other = 5 - choice;
    const auto isThere = [&](int c) { return CommonestCode(all, slot, bands[c - 2]) != 0; };
    return !isThere(choice) && isThere(other) ? other : choice;
}

constexpr int B1I = 21, B2I = 27, B3I = 6, B1C = 1, B2a = 5;
constexpr int E1 = 1, E5a = 5, E5b = 7;

SignalSelection PickSignals(const CodeCounts& all, const SolveConfig& config)
{
    const auto pair = [&](int slot, int first, int second) {
        return std::array{CommonestCode(all, slot, first), CommonestCode(all, slot, second)};
    };
    SignalSelection selection{};
    for (const int slot : {SlotGps, SlotGlonass, SlotQzss})
        selection[slot] = pair(slot, 1, 2);
    selection[SlotBds] = pair(SlotBds, B1I, config.bdsFreq2 == 3 ? B3I : B2I);
    selection[SlotBdsSecondGroup] = pair(SlotBds, B1I, B3I);
    selection[SlotGalileo] = pair(SlotGalileo, E1, config.galileoFreq2 == 3 ? E5b : E5a);
    if (config.UsesOnlyBds()) // elsewhere they would fill memory for nothing
        selection[SlotBds3] = pair(SlotBds, B1C, B2a);
    return selection;
}

/// The satellite as the slot sees it; its number is 0 when it sends none of the slot's signals.
SatelliteSignals Extract(const std::array<int, CarrierCount>& codes, int sat,
                         const SatelliteObs_t& satellite)
{
    SatelliteSignals measured;
    const auto signals = Filled(satellite.signalSlots, satellite.signalCount);
    for (int carrier = 0; carrier < CarrierCount; ++carrier) {
        const auto found = std::ranges::find(signals, codes[carrier], &SignalObs_t::code);
        if (codes[carrier] == 0 || found == signals.end())
            continue;
        measured.sat = sat;
        measured.code[carrier] = found->range;
        measured.phase[carrier] = found->phase;
    }
    return measured;
}

} // namespace

SelectedSignals SelectSignals(std::span<const EpochObs_t> base, std::span<const EpochObs_t> rover,
                              SolveConfig& config)
{
    const std::size_t count = std::min({base.size(), rover.size(), std::size_t(SurveyedEpochs)});
    const CodeCounts atBase = CountSignalCodes(base.first(count));
    const CodeCounts atRover = CountSignalCodes(rover.first(count));
    config.bdsFreq1 = config.galileoFreq1 = 1; // the first carrier never has another signal
    config.bdsFreq2 = SecondChoice(config.bdsFreq2, atRover, SlotBds, {B2I, B3I});
    config.galileoFreq2 = SecondChoice(config.galileoFreq2, atRover, SlotGalileo, {E5a, E5b});
    return {PickSignals(atBase, config), PickSignals(atRover, config)};
}

void ExtractEpochObservations(const SignalSelection& selection, const EpochObs_t& epoch,
                              std::vector<SatelliteSignals>& satellites)
{
    satellites.clear();
    const auto add = [&](int slot, int sat, const SatelliteObs_t& satellite) {
        if (const SatelliteSignals measured = Extract(selection[slot], sat, satellite);
            measured.sat != 0)
            satellites.push_back(measured);
    };
    for (const SatelliteObs_t& satellite : Filled(epoch.satellites, epoch.satelliteCount)) {
        const int sat = SatNo(satellite.system, satellite.prn);
        if (sat == 0)
            continue;
        if (BdsPrn(sat) > LastBds2Prn) {
            add(SlotBdsSecondGroup, sat, satellite);
            add(SlotBds3, SatNo(SystemBds3, satellite.prn - LastBds2Prn), satellite);
        } else {
            add(SystemSlot(sat), sat, satellite);
        }
    }
}

} // namespace mostrane

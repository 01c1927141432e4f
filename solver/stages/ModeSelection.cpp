#include "stages/StaticSolve.h"

namespace mostrane {
namespace {

/// The ionosphere is rougher in the tropics, so one frequency reaches less far there.
double SingleFrequencyLimit(double configured, const XYZPosition& rover)
{
    const double latitude = std::abs(rover.ToBLH().B) * DegreesPerRadian;
    if (latitude < 20)
        return std::min(configured, 5000.0);
    return latitude < 23.5 ? std::min(configured, 6000.0) : configured;
}

/// Some receivers track the second frequency of a few satellites only.
bool MostHaveTwoFrequencies(const SDObsDataList& epochs)
{
    int first = 0, both = 0;
    for (const SDObsData& epoch : epochs) {
        for (const SDSatellite& satellite : epoch.satellites()) {
            first += satellite.phase[0] != 0;
            both += satellite.phase[0] != 0 && satellite.phase[1] != 0;
        }
    }
    return both > 0.8 * first;
}

} // namespace

void StaticSolve::SelectMode()
{
    const XYZPosition baseline = roverPosition - basePosition;
    const double length = baseline.Length();
    // No model knows the day's air over such a height, so its delay must be estimated.
    const bool steep = std::abs(EcefVectorToEnu(basePosition, baseline).U) > 80;
    if (!roverDualFrequency || !baseDualFrequency)
        mode = ModeL1;
    else if (config.modeRequest != ModeNone)
        mode = config.modeRequest;
    else if (!steep && length < SingleFrequencyLimit(config.singleFreqMaxBaseline, roverPosition))
        mode = ModeL1;
    else
        mode = ModeLc;
    results.mode = mode;

    zenithDelayEstimation = length > 20000 || steep;
    twoStationFlag = zenithDelayEstimation && config.twoStationZenithDelay == 1;

    isShort = differenceSpan < 2 * 3600;
    pairsFrequencies = mode == ModeL1 && isShort && roverDualFrequency && baseDualFrequency &&
                       MostHaveTwoFrequencies(epochs);
    if (mode == ModeL1 && !pairsFrequencies) // all BDS satellites send B1I: no second group
        config.bdsFreq2 = 3;
}

void StaticSolve::BuildZenithDelaySpans()
{
    constexpr double SpanLength = 3600, ShortestTail = 600;
    zwdSpans.clear();
    int first = 0;
    const auto sinceLastSpan = [&](int index) {
        return Epoch::DiffSeconds(epochs[index].epoch, epochs[std::max(first - 1, 0)].epoch);
    };
    const int last = epochs.count() - 1;
    for (int index = 0; index <= last; ++index) {
        if (sinceLastSpan(index) >= SpanLength) {
            zwdSpans.push_back({first, index});
            first = index + 1;
        }
    }
    if (first > last)
        return;
    if (!zwdSpans.empty() && sinceLastSpan(last) < ShortestTail)
        zwdSpans.back().lastEpoch = last;
    else
        zwdSpans.push_back({first, last});
}

} // namespace mostrane

#include "stages/StaticSolve.h"
#include "stages/Tuning.h"

namespace mostrane {
namespace {

double SingleFrequencyLimit(double configured, const XYZPosition& rover)
{
    const double latitude = std::abs(rover.ToBLH().B) * DegreesPerRadian;
    if (latitude < tuning::InnerTropics)
        return std::min(configured, tuning::InnerTropicsReach);
    return latitude < tuning::Tropics ? std::min(configured, tuning::TropicsReach) : configured;
}

bool MostHaveTwoFrequencies(const SDObsDataList& epochs)
{
    int first = 0, both = 0;
    for (const SDObsData& epoch : epochs) {
        for (const SDSatellite& satellite : epoch.satellites()) {
            first += satellite.phase[0] != 0;
            both += satellite.phase[0] != 0 && satellite.phase[1] != 0;
        }
    }
    return both > tuning::TwoFrequencyShare * first;
}

} // namespace

void StaticSolve::SelectMode()
{
    const XYZPosition baseline = roverPosition - basePosition;
    const double length = baseline.Length();
    const bool steep = std::abs(EcefVectorToEnu(basePosition, baseline).U) > tuning::SteepRise;
    if (!roverDualFrequency || !baseDualFrequency)
        mode = ModeL1;
    else if (config.modeRequest != ModeNone)
        mode = config.modeRequest;
    else if (!steep && length < SingleFrequencyLimit(config.singleFreqMaxBaseline, roverPosition))
        mode = ModeL1;
    else
        mode = ModeLc;
    results.mode = mode;

    zenithDelayEstimation = length > tuning::CommonWeather || steep;
    twoStationFlag = zenithDelayEstimation && config.twoStationZenithDelay == 1;

    isShort = differenceSpan < 2 * tuning::ShortSession;
    pairsFrequencies = mode == ModeL1 && isShort && roverDualFrequency && baseDualFrequency &&
                       MostHaveTwoFrequencies(epochs);
    if (mode == ModeL1 && !pairsFrequencies) // all BDS satellites send B1I: no second group
        config.bdsFreq2 = 3;
}

void StaticSolve::BuildZenithDelaySpans()
{
    zwdSpans.clear();
    int first = 0;
    const auto sinceLastSpan = [&](int index) {
        return Epoch::DiffSeconds(epochs[index].epoch, epochs[std::max(first - 1, 0)].epoch);
    };
    const int last = epochs.count() - 1;
    for (int index = 0; index <= last; ++index) {
        if (sinceLastSpan(index) >= tuning::DelaySpan) {
            zwdSpans.push_back({first, index});
            first = index + 1;
        }
    }
    if (first > last)
        return;
    if (!zwdSpans.empty() && sinceLastSpan(last) < tuning::ShortestDelayTail)
        zwdSpans.back().lastEpoch = last;
    else
        zwdSpans.push_back({first, last});
}

} // namespace mostrane

#include "stages/StaticSolve.h"
#include "stages/Tuning.h"

#include <numeric>

namespace mostrane {
namespace {

/// Phase less carrier-smoothed code, in cycles, wherever the satellite has both. The Hatch filter
/// comes down to the running mean of phase less code, begun anew after every gap.
std::vector<double> AmbiguitySamples(const SDObsDataList& epochs, const PeriodSatInfo& info,
                                     int slot, double wavelength)
{
    std::vector<double> samples;
    double mean = 0;
    int count = 0;
    for (int index = info.firstEpoch; index <= info.lastEpoch; ++index) {
        const SDSatellite& satellite = epochs[index][info.sat];
        if (satellite.phase[slot] == 0) {
            mean = count = 0;
            continue;
        }
        mean += (satellite.phase[slot] - satellite.code[slot] / wavelength - mean) / ++count;
        samples.push_back(mean);
    }
    return samples;
}

/// The whole number nearest to the mean without outliers; 0 when too few samples remain.
double RobustWholeMean(std::vector<double> samples, int neededSamples)
{
    while (std::ssize(samples) >= std::max(neededSamples, 1)) {
        const double count = double(samples.size());
        const double mean = std::accumulate(samples.begin(), samples.end(), 0.0) / count;
        double squares = 0;
        for (const double sample : samples)
            squares += Square(sample - mean);
        const double limit = tuning::CodeOutlier * std::sqrt(squares / count);
        if (std::erase_if(samples, [&](double x) { return std::abs(x - mean) > limit; }) == 0)
            return std::round(mean);
    }
    return 0;
}

std::array<double, 2> ReferenceAmbiguities(const SolveData& data, const PeriodSatInfo& reference)
{
    const CarrierPair carriers =
        GlonassCarriers(data.epochs[reference.firstEpoch][reference.sat].glonassChannel);
    const auto estimate = [&](int slot, double frequency) {
        return RobustWholeMean(
            AmbiguitySamples(data.epochs, reference, slot, SpeedOfLight / frequency),
            data.config.minPeriodEpochs - 1);
    };
    return {estimate(0, carriers.f1), estimate(1, carriers.f2)};
}

} // namespace

void StaticSolve::BuildGlonassAmbiguities()
{
    // An arc has epochs only where its reference is usable, so it lies within the reference's span.
    for (const StaticPeriod& period : periods) {
        const int reference = period.refSat[SlotGlonass];
        if (reference <= 0)
            continue;
        const auto ofReference = ReferenceAmbiguities(
            *this, period.satLists[SlotGlonass].FindBy(&PeriodSatInfo::sat, reference));
        for (AmbiguityPara& arc : ambiguities) {
            if (SatSys(arc.satellite) == SystemGlonass && arc.firstEpoch >= period.firstEpoch &&
                arc.lastEpoch <= period.lastEpoch)
                arc.referenceAmbiguity = ofReference;
        }
    }
}

void StaticSolve::ClassifyAmbiguities()
{
    const auto systemOf = [](const AmbiguityPara& arc) { return SatSys(arc.satellite); };
    if (std::ranges::count(ambiguities, SystemGps, systemOf) < tuning::PlentyOfArcs ||
        std::ranges::count(ambiguities, SystemBds, systemOf) < tuning::PlentyOfArcs)
        return;
    for (AmbiguityPara& arc : ambiguities) {
        if (systemOf(arc) == SystemGlonass)
            arc.status = 1;
        else if (systemOf(arc) == SystemGalileo)
            arc.status = 4;
    }
}

} // namespace mostrane

#include "trajectory/SlipMarker.h"

#include <cmath>

namespace Gorvath {
namespace {

/// Above the noise of two phases and what the ionosphere changes within half a minute.
constexpr double MostStepBetweenBands = 0.05;

/// Of GLONASS for channel 0: the others scale both bands alike, and the difference of two phases
/// stays small.
double Metres(const Measurement& measurement, int band)
{
    constexpr double MegametresPerSecond = 299.792458;
    const double frequency = Megahertz(measurement.satellite.system, band);
    return frequency == 0 ? 0 : measurement.phase * MegametresPerSecond / frequency;
}

} // namespace

Bands SlipMarker::Check(std::size_t epochNumber, std::span<const Measurement> satellite)
{
    Track& last = m_tracks[satellite.front().satellite];
    const Track before = last.epochNumber + 1 == epochNumber ? last : Track{};
    last = {epochNumber};
    Bands present, begun;
    double lowest = HUGE_VAL, highest = -HUGE_VAL;
    for (const Measurement& measurement : satellite) {
        const int band = SignalOf(measurement.code).band;
        last.phases[band] = Metres(measurement, band);
        if (last.phases[band] == 0)
            continue;
        present[band] = true;
        begun[band] = before.phases[band] == 0 || measurement.mayHaveSlipped;
        if (!begun[band]) {
            const double step = last.phases[band] - before.phases[band];
            lowest = std::min(lowest, step);
            highest = std::max(highest, step);
        }
    }
    return highest - lowest > MostStepBetweenBands ? present : begun;
}

} // namespace Gorvath

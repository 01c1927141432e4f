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

void SlipMarker::BeginEpoch(bool afterPause)
{
    ++m_epochNumber;
    m_afterPause = afterPause;
}

SlipMarker::Marks SlipMarker::Check(std::span<const Measurement> satellite)
{
    Track& last = m_tracks[satellite.front().satellite];
    const Track before = last.epochNumber + 1 == m_epochNumber ? last : Track{};
    last = {m_epochNumber};
    Bands present, known, slipped;
    double lowest = HUGE_VAL, highest = -HUGE_VAL;
    for (const Measurement& measurement : satellite) {
        const int band = SignalOf(measurement.code).band;
        last.phases[band] = Metres(measurement, band);
        if (last.phases[band] == 0)
            continue;
        present[band] = true;
        known[band] = before.phases[band] != 0;
        slipped[band] = measurement.mayHaveSlipped;
        if (known[band] && !slipped[band]) {
            const double step = last.phases[band] - before.phases[band];
            lowest = std::min(lowest, step);
            highest = std::max(highest, step);
        }
    }
    if (highest - lowest > MostStepBetweenBands)
        slipped = present;
    Marks marks{.flagged = m_afterPause ? present : slipped | (present & ~known)};
    if (m_role == Role::Base)
        marks.leftOut = slipped & known;
    for (int band = 1; band <= BandCount; ++band)
        if (marks.leftOut[band])
            last.phases[band] = 0;
    return marks;
}

} // namespace Gorvath

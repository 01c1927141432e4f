#include "foundation/PreciseStore.h"

#include <algorithm>

namespace mostrane {
namespace {

constexpr int SamplesBefore = 5;
constexpr int SamplesAfter = 6;
constexpr int WindowSize = SamplesBefore + SamplesAfter;
using Window = std::array<PreciseSample, WindowSize>;
using Offsets = std::array<double, WindowSize>;

bool IsMissing(const PreciseSample& sample)
{
    const auto& [x, y, z] = sample.position;
    for (const double value : {x, y, z, sample.clock}) {
        if (value == MissingSampleValue || !std::isfinite(value))
            return true;
    }
    return sample.position == XYZPosition();
}

/// The store outlives a run, so the samples of unrelated days can stand side by side.
bool HasGap(const Offsets& seconds)
{
    double shortest = HUGE_VAL, longest = 0;
    for (int i = 1; i < WindowSize; ++i) {
        shortest = std::min(shortest, seconds[i] - seconds[i - 1]);
        longest = std::max(longest, seconds[i] - seconds[i - 1]);
    }
    return longest > 4 * shortest;
}

/// The polynomial at offset 0.
SatelliteState LagrangeInterpolate(const Offsets& seconds, const Window& samples)
{
    SatelliteState state;
    for (int j = 0; j < WindowSize; ++j) {
        double numerator = 1, denominator = 1;
        for (int k = 0; k < WindowSize; ++k) {
            if (k != j) {
                numerator *= seconds[k];
                denominator *= seconds[k] - seconds[j];
            }
        }
        const double weight = numerator / denominator;
        state.position = state.position + samples[j].position * weight;
        state.clock += samples[j].clock * weight;
    }
    return state;
}

} // namespace

void PreciseStore::Add(int sat, const PreciseSample& sample)
{
    if (SatSys(sat) == SystemNone)
        return;
    const std::scoped_lock lock(m_lock);
    auto& samples = m_samples[sat - 1];
    const auto place = std::ranges::lower_bound(samples, sample.epoch, {}, &PreciseSample::epoch);
    if (place != samples.end() && place->epoch == sample.epoch)
        *place = sample;
    else
        samples.insert(place, sample);
}

std::optional<SatelliteState> PreciseStore::Interpolate(int sat, const Epoch& time) const
{
    if (SatSys(sat) == SystemNone)
        return {};
    Window window;
    {
        const std::scoped_lock lock(m_lock);
        const auto& samples = m_samples[sat - 1];
        const auto later = std::ranges::upper_bound(samples, time, {}, &PreciseSample::epoch);
        if (later - samples.begin() < SamplesBefore || samples.end() - later < SamplesAfter)
            return {};
        std::copy_n(later - SamplesBefore, WindowSize, window.begin());
    }
    Offsets seconds;
    for (int i = 0; i < WindowSize; ++i)
        seconds[i] = Epoch::DiffSeconds(window[i].epoch, time);
    if (std::ranges::any_of(window, IsMissing) || HasGap(seconds))
        return {};
    return LagrangeInterpolate(seconds, window);
}

} // namespace mostrane

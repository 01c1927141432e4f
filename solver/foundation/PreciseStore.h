#pragma once

#include "foundation/BroadcastOrbits.h"
#include "foundation/StaticSolveLock.h"

#include <vector>

namespace mostrane {

/// The value that marks a coordinate or clock of a precise sample as missing.
inline constexpr double MissingSampleValue = 0.999999999999;

struct PreciseSample {
    Epoch epoch;
    XYZPosition position; // metres; all zero = missing
    double clock = 0;     // seconds
};

/// Precise orbit and clock samples by satellite index, kept in time order. Any thread may use it.
class PreciseStore {
public:
    /// Replaces the sample of the same time. An invalid satellite index is ignored.
    void Add(int sat, const PreciseSample& sample);

    /// The Lagrange polynomial through five samples up to the time and six after it. Nothing when
    /// there are fewer, when one is missing, or when a gap lies between them.
    std::optional<SatelliteState> Interpolate(int sat, const Epoch& time) const;

private:
    std::array<std::vector<PreciseSample>, MaxSatellite> m_samples;
    mutable StaticSolveLock m_lock;
};

} // namespace mostrane

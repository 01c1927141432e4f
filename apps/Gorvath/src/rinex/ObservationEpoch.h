#pragma once

#include "StaticSolveInterface.h"
#include "rinex/Signals.h"

#include <functional>
#include <vector>

namespace Gorvath {

/// One signal of one satellite. Caches hold these bytes as they are.
#pragma pack(push, 1)
struct Measurement {
    Satellite satellite;
    std::uint8_t code = 0; // see SignalCode
    double range = 0;      // 0: none
    double phase = 0;      // cycles; 0: none
    /// The receiver saw, or can't rule out, a cycle slip since the signal's last phase.
    bool mayHaveSlipped = false;
};
#pragma pack(pop)
static_assert(sizeof(Measurement) == 20);

/// What a receiver measured at one time tag. The signals of a satellite follow each other.
struct ObservationEpoch {
    TimeStamp time{}; // GPS time
    std::vector<Measurement> measurements;
};

/// The epoch lasts only for the call.
using EpochCallback = std::function<void(const ObservationEpoch&)>;

/// Good to 0.2 µs: enough to find an epoch, not to solve with it.
inline double SecondsOf(const TimeStamp& time)
{
    return double(time.seconds) + time.fraction;
}

} // namespace Gorvath

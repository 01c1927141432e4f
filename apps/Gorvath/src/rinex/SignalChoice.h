#pragma once

#include "rinex/ObservationEpoch.h"

namespace Gorvath {

/// Of each band of a system, the signal whose phase a station tracked most. Phases of two signals
/// on one band may differ by a quarter cycle, so they must not be mixed.
class SignalChoice {
public:
    explicit SignalChoice(const std::vector<ObservationEpoch>& epochs);

    /// 0 when the band has no phase.
    std::uint8_t CodeOf(int system, int band) const { return m_codes[system][band]; }
    /// Drops all other signals.
    void ApplyTo(std::vector<ObservationEpoch>& epochs) const;

private:
    std::array<std::array<std::uint8_t, BandCount + 1>, Systems.size()> m_codes{};
};

} // namespace Gorvath

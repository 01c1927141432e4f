#include "rinex/SignalChoice.h"

namespace Gorvath {

SignalChoice::SignalChoice(const std::vector<ObservationEpoch>& epochs)
{
    std::array<std::size_t, 256> phaseCounts{}; // by code
    for (const ObservationEpoch& epoch : epochs) {
        for (const Measurement& m : epoch.measurements) {
            std::uint8_t& chosen = m_codes[m.satellite.system][SignalOf(m.code).band];
            if (m.phase != 0 && ++phaseCounts[m.code] > phaseCounts[chosen])
                chosen = m.code;
        }
    }
}

void SignalChoice::ApplyTo(std::vector<ObservationEpoch>& epochs) const
{
    for (ObservationEpoch& epoch : epochs)
        std::erase_if(epoch.measurements, [&](const Measurement& m) {
            return m.code != CodeOf(m.satellite.system, SignalOf(m.code).band);
        });
}

} // namespace Gorvath

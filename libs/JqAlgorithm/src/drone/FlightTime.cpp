#include "drone/FlightTime.h"

#include "gnss/flights/CameraTrajectory.h"

namespace JqAlgorithm {

FlightTime TimeOfFlight(std::span<const JqDomain::DjiMrkExposure> exposures)
{
    FlightTime time;
    for (const JqDomain::DjiMrkExposure& exposure : exposures) {
        time.begin = std::fmin(time.begin, Gnss::ExposureTime(exposure));
        time.end = std::fmax(time.end, Gnss::ExposureTime(exposure));
    }
    return time;
}

} // namespace JqAlgorithm

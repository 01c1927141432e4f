#pragma once

#include "drone/DjiFlightRecords.h"

#include <cmath>
#include <span>
#include <vector>

namespace JqAlgorithm {

/// When a flight's exposures were made, in GPS seconds.
struct FlightTime {
    double begin = NAN, end = NAN;

    /// Or shortly before or after.
    bool Has(double time) const
    {
        constexpr double BetweenFlights = 30; // seconds
        return time > begin - BetweenFlights && time < end + BetweenFlights;
    }
};

/// What is known of them when a flight's photos are sought.
struct OtherFlights {
    std::vector<FlightTime> rivals; ///< that may have photos among the same
    double clock = NAN;             ///< by how much their drone's was ahead of GPS
};

FlightTime TimeOfFlight(std::span<const JqDomain::DjiMrkExposure> exposures);

} // namespace JqAlgorithm

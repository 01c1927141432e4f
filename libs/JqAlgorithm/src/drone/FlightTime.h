#pragma once

#include "drone/DjiFlightRecords.h"

#include <cmath>
#include <span>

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

FlightTime TimeOfFlight(std::span<const JqDomain::DjiMrkExposure> exposures);

} // namespace JqAlgorithm

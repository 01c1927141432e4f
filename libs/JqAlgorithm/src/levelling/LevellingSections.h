#pragma once

#include "levelling/Dl502Records.h"

#include <span>

// The sums of spirit levelling. In a round trip each station is followed at once by its return
// observation, of the same back and fore point.
namespace JqAlgorithm {

using Dl502Stations = std::span<const JqDomain::Dl502Station>;

/// The mean of both pairs of readings.
JqDomain::LevellingRun RunOf(const JqDomain::Dl502Station& station);

bool IsForwardStation(const JqDomain::Dl502Station& station);

/// A section ends at each new fore point that is named by more than digits, and at the last
/// station unless that only repeats the end before it.
void MarkSectionEnds(std::span<JqDomain::Dl502Station> stations);

/// Both leave out sections whose sums are exactly zero, and stations after the last end.
std::vector<JqDomain::LevellingSection> SumOneWaySections(Dl502Stations stations);
std::vector<JqDomain::LevellingSection> SumRoundTripSections(Dl502Stations stations);

/// Each forward station with its return station; a last one without is left out.
std::vector<JqDomain::LevellingSection> PairRoundTripStations(Dl502Stations stations);

/// Warnings where the stations don't come in such pairs.
std::vector<std::string> CheckRoundTripPairs(Dl502Stations stations);

} // namespace JqAlgorithm

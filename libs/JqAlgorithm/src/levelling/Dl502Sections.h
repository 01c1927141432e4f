#pragma once

#include "levelling/LevellingSections.h"

// The sums of a file of the DL502 digital level. In a round trip each station is followed at once
// by its return observation, of the same back and fore point.
namespace JqAlgorithm {

using Dl502Stations = std::span<const JqDomain::Dl502Station>;

/// The mean of both pairs of readings.
JqDomain::LevellingRun RunOf(const JqDomain::Dl502Station& station);

bool IsForwardStation(const JqDomain::Dl502Station& station);

/// Here every point is a mark that is named by more than digits. A last station without its return
/// is left out of a round trip. Only in simulated files may set-ups share a back point.
LineSums SumOneWaySections(Dl502Stations stations, bool isSimulated);
LineSums SumRoundTripSections(Dl502Stations stations, bool isSimulated);

/// Each forward station with its return station, also those that don't count in the sums.
std::vector<JqDomain::LevellingSection> PairRoundTripStations(Dl502Stations stations,
                                                              bool isSimulated);

/// How many stand in such pairs, up to the first that doesn't.
std::size_t CountPairedStations(Dl502Stations stations);

} // namespace JqAlgorithm

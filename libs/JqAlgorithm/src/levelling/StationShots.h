#pragma once

#include "levelling/TriangleHeightRecords.h"

#include <span>

namespace JqAlgorithm {

using Shots = std::span<const JqDomain::TriangleHeightObservation>;

/// What was observed between two station records. Refers into the list that it was made from.
struct StationShots {
    const JqDomain::TriangleHeightObservation* record = nullptr; ///< null before the first one
    Shots shots;

    std::string Name() const { return record ? record->stationName : std::string(); }
};

/// Stations without a shot are among them.
std::vector<StationShots> SplitAtStations(Shots observations);

} // namespace JqAlgorithm

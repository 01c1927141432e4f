#pragma once

#include "levelling/LevellingSections.h"
#include "levelling/StationShots.h"

#include <optional>

// The numbers of the triangle-height book: the instrument stands between two targets and observes
// each in two rounds or more, so its own height cancels.
namespace JqAlgorithm {

/// Needs a shot on each face and a face-left distance; face-right distances are not used. What a
/// round lacks is taken from the other one.
std::optional<JqDomain::TwoRoundTargetReduction>
ReduceTwoRoundTarget(Shots group, const JqDomain::TriangleHeightCorrection& correction);

/// The station's back and fore target in one row, and each target beside the line in one of its
/// own. What can't be reduced, or doesn't count in the sums, adds a log line. `nextBackPoint` is
/// the one that the next station's record names.
std::vector<JqDomain::StationBookRow>
ReduceStation(const StationShots& station, const std::string& nextBackPoint,
              const JqDomain::TriangleHeightCorrection& correction,
              std::vector<std::string>& logLines);

/// Sums the rows that have a fore target. Here a mark is a point with a Latin letter in its name.
LineSums SumBookSections(std::span<const JqDomain::StationBookRow> rows);

} // namespace JqAlgorithm

#pragma once

#include "levelling/Dl502Records.h"
#include "levelling/StationShots.h"

#include <optional>

// The numbers of the triangle-height book: the instrument stands between two targets and observes
// each in two rounds or more, so its own height cancels.
namespace JqAlgorithm {

/// Needs a shot on each face and a face-left distance; face-right distances are not used. What a
/// round lacks is taken from the other one.
std::optional<JqDomain::TwoRoundTargetReduction>
ReduceTwoRoundTarget(Shots group, const JqDomain::TriangleHeightCorrection& correction);

/// One row for every two targets, whatever the order of their shots. A target that can't be
/// reduced, and one that is left without a fore target, each add a log line.
std::vector<JqDomain::StationBookRow>
ReduceStation(const StationShots& station, const JqDomain::TriangleHeightCorrection& correction,
              std::vector<std::string>& logLines);

/// Sums the rows that have a fore target, up to each point with a Latin letter in its name up
/// to the last one, and anew where a station begins at another such point than the last one ended.
std::vector<JqDomain::LevellingSection>
SumBookSections(std::span<const JqDomain::StationBookRow> rows);

} // namespace JqAlgorithm

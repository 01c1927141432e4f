#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"

#include <span>

namespace JqAlgorithm::Gnss {

/// Contradictions that no limit of a standard shows, each as a sentence without its full stop:
/// - The common points would give other parameters now.
/// - Results differ from what is known, held or not.
/// - The parameters reach much further than the points that gave them.
/// - Repeated baselines are judged by their lengths, which an antenna height that is some
///   centimetres off hardly changes.
std::vector<std::string> FindResultWarnings(const JqDomain::Gnss::Project& project,
                                            const JqDomain::Gnss::AdjustmentResult& result);

/// The first three of these for any list of coordinates.
std::vector<std::string>
FindCoordinateWarnings(const JqDomain::Gnss::Project& project,
                       std::span<const JqDomain::Gnss::CoordinateRow> rows);

/// What is worth a note after an adjustment and a question before delivery:
/// - Nobody has fitted parameters, and most known places differ.
/// - There are parameters, and nothing known tells where the network lies.
/// - The height fit reaches much further than its points.
std::string FindQuietDoubt(const JqDomain::Gnss::Project& project,
                           std::span<const JqDomain::Gnss::CoordinateRow> rows);

/// For delivery: known targets as they were given, where the rows agree with them.
std::vector<JqDomain::Gnss::CoordinateRow>
WithKnownValues(const JqDomain::Gnss::Project& project,
                std::vector<JqDomain::Gnss::CoordinateRow> rows);

/// Names the control points whose latitudes and longitudes are those of a free network that no
/// known position places: parameters fitted to them carry metres into other data. Empty when there
/// are none.
std::string FindApproximateFit(const JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

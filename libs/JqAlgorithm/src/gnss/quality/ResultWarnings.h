#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/adjustment/NetworkInput.h"

namespace JqAlgorithm::Gnss {

/// Contradictions that no limit of a standard shows, each as a sentence without its full stop:
/// - Repeated baselines are judged by their lengths, which an antenna height that is some
///   centimetres off hardly changes.
/// - A control point may have been corrected after the project's parameters were fitted.
std::vector<std::string> FindResultWarnings(const JqDomain::Gnss::Project& input,
                                            const JqDomain::Gnss::AdjustmentResult& result);

/// The sentence about a corrected control point, before any adjustment: by the points' own
/// latitudes and longitudes. Empty if all agree.
std::string FindOutdatedFit(const JqDomain::Gnss::Project& input);

/// Names the control points whose latitudes and longitudes are those of a free network, which may
/// lie metres off: parameters fitted to them carry that into other data. Empty when there are none.
std::string FindApproximateFit(const NetworkInput& input);

/// The sentence about latitudes and longitudes of a plane adjustment, which follow from north and
/// east: those may be on another plane than the project's, such as a site's own.
std::string FindMovedPositions(const JqDomain::Gnss::Project& input,
                               const JqDomain::Gnss::AdjustmentResult& result);

/// The sentence about a network whose control points have no other latitudes and longitudes.
std::string FindApproximatePositions(const NetworkInput& input);

} // namespace JqAlgorithm::Gnss

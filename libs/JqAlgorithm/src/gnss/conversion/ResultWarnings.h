#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"

namespace JqAlgorithm::Gnss {

/// What a surveyor has to look at, each as a sentence without its full stop:
/// - Observations contradict one another, and whatever follows may come from that.
/// - The common points would give other parameters now.
/// - Known values differ from the free network, which nothing bends, or make no sense.
/// - Control points lie at stations with other names, and hold nothing; or two stations are one.
/// - Ellipsoidal heights that are known differ from what all receivers found.
/// - The parameters reach much further than the points that gave them.
/// - X and Y that are held lie on another plane.
std::vector<std::string> FindResultWarnings(const JqDomain::Gnss::Project& project,
                                            const JqDomain::Gnss::AdjustmentResult& result);

/// All but the first of these.
std::vector<std::string> FindKnownDoubts(const JqDomain::Gnss::Project& project,
                                         const JqDomain::Gnss::AdjustmentResult& result);

/// What is worth a note after an adjustment and a question before delivery:
/// - Nobody has fitted parameters, and most known places differ.
/// - There are parameters, and nothing known tells where the network lies.
/// - The height fit reaches much further than its points.
std::string FindQuietDoubt(const JqDomain::Gnss::Project& project,
                           const JqDomain::Gnss::AdjustmentResult& result);

/// The quiet doubt, and how large an error in the known values would stay unseen.
std::vector<std::string> DescribeKnownChecks(const JqDomain::Gnss::Project& project,
                                             const JqDomain::Gnss::AdjustmentResult& result);

/// Names the control points whose latitudes and longitudes are those of a free network that no
/// known position places: parameters fitted to them carry metres into other data. Empty when there
/// are none.
std::string FindApproximateFit(const JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

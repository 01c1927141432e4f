#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/Project.h"

namespace JqAlgorithm::Gnss {

/// What a result says of the known values, and they of it, in sentences without their full stop.
struct KnownDoubts {
    /// What a surveyor has to look at:
    /// - The common points would give other parameters now, which explains all the rest.
    /// - Known values differ from the free network, which nothing bends, or make no sense.
    /// - Control points lie at stations with other names, and hold nothing; or two stations are
    /// one.
    /// - Ellipsoidal heights that are known differ from what all receivers found.
    /// - The parameters reach much further than the points that gave them.
    /// - X and Y that are held lie on another plane, or heights above a geoid that slopes.
    std::vector<std::string> warnings{};

    // Worth a line after an adjustment and a question before delivery; empty if there is nothing.
    std::string offset{}; // the result as a whole lies beside what is known, or may
    std::string reach{};  // the height fit reaches much further than its points

    std::vector<std::string> checks{}; // how large an error in the known values would stay unseen

    /// All that is no warning.
    std::vector<std::string> Statements() const;
};

KnownDoubts FindKnownDoubts(const JqDomain::Gnss::Project& project,
                            const JqDomain::Gnss::AdjustmentResult& result);

/// The same, with a first warning if observations contradict one another: whatever follows may come
/// from that.
KnownDoubts FindResultDoubts(const JqDomain::Gnss::Project& project,
                             const JqDomain::Gnss::AdjustmentResult& result);

/// Names the control points whose latitudes and longitudes are those of a free network that no
/// known position places: parameters fitted to them carry metres into other data. Empty when there
/// are none.
std::string FindApproximateFit(const JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/adjustment/PointLeastSquares.h"

namespace JqAlgorithm::Gnss {

struct NetworkPoint {
    Triple approximate{};
    Matrix3 frame{}; // its unknowns are corrections along these axes: east, north, up
    HeldComponents held{};
    const JqDomain::Gnss::ControlPoint* control = nullptr;
    bool weighted = false; // the control's coordinate is an observation
};

/// The point from which the approximate coordinates spread.
struct NetworkDatum {
    int point = 0;
    Triple position{};
    bool positioned = false;
    bool fromApproximateStation = false;
};

/// What one adjustment observes and what it seeks. Points into the project, which must be valid
/// and outlive it.
struct NetworkModel {
    /// Stops with the user's message when the network can't be adjusted in this mode. Warnings
    /// go to `notes`.
    NetworkModel(const JqDomain::Gnss::Project& project, JqDomain::Gnss::AdjustmentMode mode,
                 std::vector<std::string>& notes);

    /// One for each baseline, in order, then one for each weighted control.
    std::vector<PointEquation> Equations() const;

    std::vector<HeldComponents> Held() const;

    /// A baseline's observed vector less the one between the approximate points.
    Triple Misclosure(std::size_t baseline) const;

    bool IsFree() const { return mode == JqDomain::Gnss::AdjustmentMode::Free; }

    const JqDomain::Gnss::Project& project;
    JqDomain::Gnss::AdjustmentMode mode;
    ObservedNetwork network;
    NetworkDatum datum;
    std::vector<NetworkPoint> points; // as in `network`
    int observationCount = 0;
    int unknownCount = 0;
};

} // namespace JqAlgorithm::Gnss

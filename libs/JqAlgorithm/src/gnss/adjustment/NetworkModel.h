#pragma once

#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/adjustment/PointLeastSquares.h"
#include "gnss/quality/ObservationSessions.h"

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

/// What one adjustment observes and what it seeks. The input must be valid, and what it points to
/// must outlive the model.
struct NetworkModel {
    /// Stops with the user's message when the network can't be adjusted in this mode. Warnings
    /// go to `notes`.
    NetworkModel(const NetworkInput& input, JqDomain::Gnss::AdjustmentMode mode,
                 std::vector<std::string>& notes, const CancelCallback& cancel = {});

    /// One for each baseline, in order, then one for each weighted control.
    std::vector<PointEquation> Equations(const CancelCallback& cancel = {}) const;

    std::vector<HeldComponents> Held() const;

    /// With which a baseline enters: simultaneous vectors share the weight of the independent ones.
    JqDomain::Gnss::Covariance CovarianceOf(std::size_t baseline) const;

    /// A baseline's observed vector less the one between the approximate points.
    Triple Misclosure(std::size_t baseline) const;

    /// The datum or a control ties this component: 0 is east, 1 north, 2 up.
    bool Constrains(int component) const;

    bool IsFree() const { return mode == JqDomain::Gnss::AdjustmentMode::Free; }

    const NetworkInput input;
    JqDomain::Gnss::AdjustmentMode mode;
    ObservedNetwork network;
    IndependentVectors independent;
    NetworkDatum datum;
    std::vector<NetworkPoint> points; // as in `network`
    int assumedHeight = -1;           // the point that keeps its approximate one, if any
    int observationCount = 0;
    int unknownCount = 0;
};

} // namespace JqAlgorithm::Gnss

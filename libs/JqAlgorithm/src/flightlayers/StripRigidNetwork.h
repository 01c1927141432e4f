#pragma once

#include "flightlayers/FlightLayerRecords.h"
#include "flightlayers/LocalPlanes.h"
#include "flightlayers/StripRigidFit.h"

namespace JqAlgorithm {

/// The cells in which each of the three shares of the samples, taken alone, gives a difference of
/// height. Strips that overlap without such a cell are there with none.
FlightLayerFoldConstraintMap BuildFoldConstraints(const std::vector<FlightLayerSample>& samples,
                                                  double gridSize,
                                                  const JqShared::CancelCallback& canceled);

/// Fits 40 models on share A, chooses on B, fits the choice on both and judges it on C. Finding no
/// safe correction is an outcome, which `state` explains. A strip's index is its place in `strips`.
/// One that overlaps others in too few cells gets no correction, and its neighbours don't either.
JqDomain::FlightLayerRigidNetwork
SolveStripRigidNetwork(const FlightLayerFoldConstraintMap& constraints,
                       const std::vector<JqDomain::FlightLayerStrip>& strips,
                       const JqShared::CancelCallback& canceled = {});

/// What to add to a height; nothing unless the network is accepted and has this strip.
std::optional<double> StripCorrectionForPoint(const JqDomain::FlightLayerRigidNetwork& network,
                                              int strip, double x, double y);

} // namespace JqAlgorithm

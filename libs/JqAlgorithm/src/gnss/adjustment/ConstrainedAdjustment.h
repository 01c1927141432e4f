#pragma once

#include "gnss/adjustment/NetworkAdjustment.h"

namespace JqAlgorithm::Gnss {

/// A whole adjustment in any mode, with plane coordinates. The constrained modes adjust the free
/// network first and carry its result. Never throws; any thread may call it.
/// `quality` brings the latest raw checks, if any; a constrained run replaces them by its own.
JqDomain::Gnss::AdjustmentResult RunConstrainedAdjustment(const JqDomain::Gnss::Project& project,
                                                          JqDomain::Gnss::AdjustmentMode mode,
                                                          const AdjustmentCallbacks& callbacks,
                                                          SharedQuality& quality);

JqDomain::Gnss::AdjustmentResult
RunConstrainedAdjustment(const JqDomain::Gnss::Project& project,
                         JqDomain::Gnss::AdjustmentMode mode,
                         const AdjustmentCallbacks& callbacks = {});

/// Adds an approximate station for each control that has a target: such controls alone would leave
/// the free network without a position.
JqDomain::Gnss::Project PositionedByTargets(JqDomain::Gnss::Project project);

} // namespace JqAlgorithm::Gnss

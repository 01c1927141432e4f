#pragma once

#include "gnss/adjustment/NetworkAdjustment.h"

namespace JqAlgorithm::Gnss {

/// A whole adjustment in any mode, with plane coordinates. The constrained modes adjust the free
/// network first and carry its result. Never throws; any thread may call it.
/// `quality` brings the latest raw checks, if any; a constrained run replaces them by its own.
JqDomain::Gnss::AdjustmentResult RunConstrainedAdjustment(const NetworkInput& input,
                                                          JqDomain::Gnss::AdjustmentMode mode,
                                                          const AdjustmentCallbacks& callbacks,
                                                          SharedQuality& quality);

JqDomain::Gnss::AdjustmentResult
RunConstrainedAdjustment(const NetworkInput& input, JqDomain::Gnss::AdjustmentMode mode,
                         const AdjustmentCallbacks& callbacks = {});

} // namespace JqAlgorithm::Gnss

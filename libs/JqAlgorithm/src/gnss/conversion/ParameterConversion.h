#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/adjustment/NetworkAdjustment.h"

// The free network carried onto the controls' targets by four parameters and a height model.
// Neither function throws; any thread may call them.
namespace JqAlgorithm::Gnss {

/// Shows how well the targets agree with the network before they constrain it. Without
/// `freeResult` the free network is adjusted first.
JqDomain::Gnss::ParameterConversionResult
CheckControlPointsBeforeAdjustment(const JqDomain::Gnss::Project& project,
                                   const CancelCallback& cancel = {},
                                   const SharedQuality& quality = {},
                                   const JqDomain::Gnss::AdjustmentResult* freeResult = nullptr);

/// That fit, applied to every adjusted point. It needs the plane fit; the height fit may fail.
JqDomain::Gnss::FreeNetworkConversionResult
ConvertFreeNetworkParameters(const JqDomain::Gnss::Project& project,
                             const JqDomain::Gnss::AdjustmentResult& freeResult,
                             const CancelCallback& cancel = {});

} // namespace JqAlgorithm::Gnss

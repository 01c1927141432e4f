#pragma once

#include "merge/SourceCoverage.h"

namespace DeVozIO {

/// Shares the ground of all flights out along seams, and where these fail, by their times: one
/// polygon for each, in their order. Neighbours have the same corners along their seam. Throws,
/// also `Canceled`.
std::vector<Shape> ComputeGeneralizedBoundaries(const std::vector<SourceCoverage>& sources,
                                                const JqShared::CancelCallback& canceled = {});

} // namespace DeVozIO

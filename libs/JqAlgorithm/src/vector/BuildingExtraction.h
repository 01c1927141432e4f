#pragma once

#include "vector/BuildingRecords.h"
#include "vector/SurfaceBlock.h"

#include <optional>

namespace JqAlgorithm {

struct ExtractedObjects {
    std::vector<JqDomain::BuildingFootprint> buildings;
    std::vector<JqDomain::WallSegment> walls;
};

/// Buildings and walls of a surface model, by the request's three thresholds; nothing when no cell
/// is valid. Takes about 20 bytes a pixel and throws `Canceled` when asked to.
///
/// Limits of the method: heights are capped near 12.6 m, a roof wider than about 40 m both ways
/// counts as ground, and a bare slope of 15 % gives a false building along the uphill edge.
std::optional<ExtractedObjects>
ExtractBuildingsFromDsm(SurfaceBlock block, const JqDomain::BuildingExtractionRequest& request,
                        const JqShared::ProgressCallback& progress = {},
                        const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

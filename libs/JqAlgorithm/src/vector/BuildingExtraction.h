#pragma once

#include "vector/BuildingRecords.h"
#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

struct ExtractedObjects {
    std::vector<JqDomain::BuildingFootprint> buildings;
    std::vector<JqDomain::WallSegment> walls;
};

/// Buildings and walls of a surface model without gaps, by the request's three thresholds. They are
/// sought in the valid cells; the others only tell where the ground is. Takes about 8 bytes a
/// pixel and throws `Canceled` when asked to.
///
/// Limits of the method: heights are capped near 12.6 m, a roof wider than about 40 m both ways
/// counts as ground, as does a flat one that the ground meets; terraced hilltops can stand out of
/// it.
ExtractedObjects ExtractBuildingsFromDsm(SurfaceBlock block,
                                         const JqDomain::BuildingExtractionRequest& request,
                                         const JqShared::ProgressCallback& progress = {},
                                         const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

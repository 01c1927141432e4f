#pragma once

#include "vector/BuildingRecords.h"
#include "vector/LabelRuns.h"

namespace JqAlgorithm {

/// The axes of free-standing walls: thin strips 0.8 to 3.5 m high outside the buildings, as
/// straight pieces of at least 3 m. The block's heights are those above the ground.
std::vector<JqDomain::WallSegment> ExtractWalls(SurfaceBlock block, const LabelRuns& buildings,
                                                const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

#pragma once

#include "vector/BuildingRecords.h"
#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// The axes of free-standing walls: thin strips 0.8 to 3.5 m high outside the buildings, as
/// straight pieces of at least 3 m.
std::vector<JqDomain::WallSegment> ExtractWalls(const SurfaceBlock& block,
                                                const LabelGrid& buildings,
                                                const HeightGrid& aboveGround,
                                                const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

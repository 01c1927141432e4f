#pragma once

#include "vector/BuildingRecords.h"
#include "vector/LabelRuns.h"

namespace JqAlgorithm {

/// Marks the cells that have lower ones on both sides, as on a wall and unlike on a terrace's edge.
/// `above` holds the heights above the ground of some rows; the block still has its surface there.
void MarkCrests(SurfaceBlock& block, int firstRow, const HeightGrid& above,
                const JqShared::CancelCallback& canceled = {});

/// The axes of free-standing walls: thin strips 0.8 to 3.5 m high outside the buildings, as
/// straight pieces of at least 3 m. The block's heights are those above the ground, and its crests
/// are marked.
std::vector<JqDomain::WallSegment> ExtractWalls(SurfaceBlock block, const LabelRuns& buildings,
                                                const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

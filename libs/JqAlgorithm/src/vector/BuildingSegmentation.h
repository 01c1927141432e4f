#pragma once

#include "vector/LabelRuns.h"

namespace JqAlgorithm {

/// Marks the valid cells of the block that stand out by more than the threshold and look like a
/// part of a smooth roof. `above` holds rows from `firstRow` on as heights above the ground, and
/// the block has heights without gaps.
void MarkSmoothRoofs(SurfaceBlock& block, int firstRow, const HeightGrid& above,
                     float heightThreshold, const JqShared::CancelCallback& canceled);

/// One label for each building in the mask; the numbers may have gaps. A building is a compact
/// core with some smooth roof, grown back into the mask by 1.4 m, so that buildings joined by
/// narrow parts fall apart. Smooth roofs are marked in the block, and the mask holds only valid
/// cells.
LabelRuns SegmentBuildings(const SurfaceBlock& block, const MaskGrid& mask, double minArea,
                           const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

#pragma once

#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// One label for each building in the mask; the numbers may have gaps. A building is a compact
/// core with some smooth roof, grown back into the mask by 1.4 m, so that buildings joined by
/// narrow parts fall apart. The block has no gaps, and the mask holds only valid cells.
LabelGrid SegmentBuildings(const SurfaceBlock& block, const MaskGrid& mask, double minArea,
                           const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

#pragma once

#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// The ground filter's windows don't fit into a hilltop, which therefore stands above the ground
/// that they find. This takes it off the heights above ground: whatever rises gently is ground.
void LowerHilltops(HeightGrid& above, double pixelSize,
                   const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

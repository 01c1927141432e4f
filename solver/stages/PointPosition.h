#pragma once

#include "StaticSolveInterface.h"
#include "foundation/Positions.h"
#include "stages/SolveConfig.h"

#include <optional>
#include <span>

namespace mostrane {

/// Where an antenna at rest stood, from its ranges and the stored broadcast orbits alone: good to a
/// few metres. Nothing when the ranges don't tell, or contradict each other. A hundred epochs over
/// the session serve as well as all.
std::optional<XYZPosition> PointPosition(std::span<const EpochObs_t> epochs, SolveConfig config);

} // namespace mostrane

#pragma once

#include "stages/PhaseChanges.h"

namespace mostrane {

/// Epochs before and after a moment, from the nearest pair to the farthest, read as if the rover
/// had stood at one place.
using EpochPairs = std::vector<std::pair<PhasesAtRest, PhasesAtRest>>;

struct Motion {
    XYZPosition way{};    // zero when the rover stood still
    bool isKnown = false; // no other way explains the phases nearly as well
};

/// Whether the rover moved at a moment, or something disturbed its phases. Both explanations are
/// measured by how well they fit all pairs: a disturbance passes, but who moved stays away. At
/// least one of the views should be from a place where the rover stood; `noise` is usual between
/// the nearest pair, and a way is expected that is good to a metre.
Motion FindMotion(std::span<const EpochPairs> views, double noise, const XYZPosition& expected);

} // namespace mostrane

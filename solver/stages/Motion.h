#pragma once

#include "stages/PhaseChanges.h"

namespace mostrane {

/// Epochs before and after a moment, from the nearest pair to the farthest, read as if the rover
/// had stood at one place.
using EpochPairs = std::vector<std::pair<PhasesAtRest, PhasesAtRest>>;

/// Axis by axis, of at least one.
XYZPosition MedianOf(std::span<const XYZPosition> places);

struct Motion {
    XYZPosition way{}; // zero when the rover stood still, or nothing proves the contrary
    /// The way explains the phases, and no other nearly as well. Of none: no way does it better.
    bool isKnown = false;

    bool operator==(const Motion&) const = default;
};

/// Whether the rover moved at a moment, or something disturbed its phases. Both explanations are
/// measured by how well they fit all pairs: a disturbance passes, but who moved stays away. At
/// least one of the views should be from a place where the rover stood, and `noise` is usual
/// between the nearest pair.
Motion FindMotion(std::span<const EpochPairs> views, double noise);

} // namespace mostrane

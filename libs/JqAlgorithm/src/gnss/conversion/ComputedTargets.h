#pragma once

#include "gnss/Project.h"

// Targets of control points that were computed from the points' own coordinates.
namespace JqAlgorithm::Gnss {

/// After a change of the coordinate or the settings: what was computed from them follows. Known
/// values stay.
void RenewComputedTarget(JqDomain::Gnss::ControlPoint& control,
                         const JqDomain::GaussProjectionSettings& projection);

/// What the user or a file has changed in a target is computed no longer.
void MarkGivenTarget(const JqDomain::Gnss::ControlPoint& stored,
                     JqDomain::Gnss::ControlPoint& edited);

/// Marks the computed targets of a project from a document that doesn't tell them apart.
void RecogniseComputedTargets(JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

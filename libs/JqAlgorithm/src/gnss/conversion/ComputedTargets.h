#pragma once

#include "gnss/AdjustedPoint.h"
#include "gnss/Project.h"

#include <span>

// What nobody gave for a control point, and who did give what stands there.
namespace JqAlgorithm::Gnss {

/// Computed positions become those of the free network's points, if they are listed, and computed
/// targets follow from the positions by the project's settings.
void FollowNetwork(std::span<const JqDomain::Gnss::AdjustedPoint> network,
                   JqDomain::Gnss::Project& project);

/// What the user has changed in a target is known from then on, and takes part until he unticks it;
/// a height waits where those of the other `controls` do.
void MarkGivenTarget(std::span<const JqDomain::Gnss::ControlPoint> controls,
                     const JqDomain::Gnss::ControlPoint& stored,
                     JqDomain::Gnss::ControlPoint& edited);

/// Marks the computed targets of a project from a document that doesn't tell them apart.
void RecogniseComputedTargets(JqDomain::Gnss::Project& project);

} // namespace JqAlgorithm::Gnss

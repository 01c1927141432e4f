#pragma once

#include "gnss/ConversionRecords.h"
#include "gnss/Project.h"
#include "jobs/Progress.h"

// A long line mapped on several planes, so that lengths stay true everywhere. The source is a
// positioned three-dimensional result. Any thread may call.
namespace JqAlgorithm::Gnss {

/// The result's points in the project's route order, then the rest in the natural order of their
/// names. Throws for an empty or repeated name.
std::vector<const JqDomain::Gnss::AdjustedPoint*>
OrderProjectionPoints(const JqDomain::Gnss::Project& project,
                      const JqDomain::Gnss::AdjustmentResult& source);

/// Coordinates and deformation on the planes of `settings`. With `onePointOneDirection` each plane
/// is turned and shifted, never scaled, onto its predecessor; the first onto the controls' targets
/// when the origin is external. Never throws.
JqDomain::Gnss::ProjectionPlaneResult
ComputeProjectionPlanes(const JqDomain::Gnss::Project& project,
                        const JqDomain::Gnss::AdjustmentResult& source,
                        const JqDomain::Gnss::ProjectionPlaneSettings& settings,
                        bool onePointOneDirection, const JqShared::CancelCallback& cancel = {});

/// The same with the project's settings; `segment` replaces their planes by generated ones.
JqDomain::Gnss::ProjectionPlaneResult
CalculateProjectionPlanes(const JqDomain::Gnss::Project& project,
                          const JqDomain::Gnss::AdjustmentResult& source, bool segment,
                          bool onePointOneDirection, const JqShared::CancelCallback& cancel = {});

/// Whether the heights on these planes are the target system's. Else they are ellipsoidal.
bool HaveTargetHeights(const JqDomain::Gnss::Project& project,
                       const JqDomain::Gnss::ProjectionPlaneSettings& settings);

} // namespace JqAlgorithm::Gnss

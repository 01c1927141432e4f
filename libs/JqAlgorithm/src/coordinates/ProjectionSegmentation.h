#pragma once

#include "coordinates/DeformationRecords.h"
#include "jobs/Progress.h"

namespace JqAlgorithm {

/// Cuts a chain of points, in their given order, into planes inside which the heights span no more
/// than `heightDifference`. A cut needs `consecutivePoints` points beyond that span and leaves
/// parts of at least `minimumSpacing` points. A positive `requestedPlanes` then splits at the
/// steepest steps or merges the flattest neighbours, as far as that is possible. Each plane gets
/// the mean longitude of its points to the minute and their mean height to 10 m.
///
/// Empty for fewer than two points. Throws `Canceled`, or the projection's sentence for a point
/// that doesn't fit its plane.
std::vector<JqDomain::ProjectionPlane>
SegmentProjectionPlanes(const std::vector<JqDomain::SegmentationPoint>& points,
                        double heightDifference, int consecutivePoints, int requestedPlanes,
                        int minimumSpacing, const JqShared::CancelCallback& cancelProbe = {});

} // namespace JqAlgorithm

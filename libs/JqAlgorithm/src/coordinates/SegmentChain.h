#pragma once

#include "coordinates/DeformationRecords.h"

// Segments that know their points by name only, as after the user has edited them.
namespace JqAlgorithm {

/// For each point the index of the segment that owns it. From the first segment's first name on,
/// each segment owns the points up to its last name; all others fall to the last segment. There
/// must be a segment.
std::vector<std::size_t>
AssignPointsToSegments(const std::vector<JqDomain::SegmentationPoint>& points,
                       const std::vector<JqDomain::SegmentRow>& segments);

/// The same for planes that `SegmentProjectionPlanes` has just made: a shared point belongs to the
/// earlier one.
std::vector<std::size_t> AssignPointsToPlanes(const std::vector<JqDomain::ProjectionPlane>& planes);

/// Throws the projection's sentence when a point can't lie on the plane of the segment that owns
/// it.
void RequireOwnPlanes(const std::vector<JqDomain::SegmentationPoint>& points,
                      const std::vector<std::size_t>& owners,
                      const std::vector<JqDomain::SegmentRow>& segments);

/// Projects each segment on its own plane and ties it to the result of the one before by one point
/// and one direction, so that all lie in the frame of the first. Never throws.
JqDomain::SegmentChainResult ChainSegments(const std::vector<JqDomain::SegmentationPoint>& points,
                                           const std::vector<JqDomain::SegmentRow>& segments);

} // namespace JqAlgorithm

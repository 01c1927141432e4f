#pragma once

#include "CoordinatePoint.h"

#include <span>
#include <vector>

// Lines and polygons in the plane; heights are ignored. A polygon's closing edge is implied, and
// repeating its first vertex does no harm. All keep their accuracy far from the origin.
namespace JqAlgorithm {

using Polyline = std::vector<JqDomain::CoordinatePoint>;
using PolylineView = std::span<const JqDomain::CoordinatePoint>;

double PlaneDistance(const JqDomain::CoordinatePoint& a, const JqDomain::CoordinatePoint& b);
double PointSegmentDistance(const JqDomain::CoordinatePoint& point,
                            const JqDomain::CoordinatePoint& a, const JqDomain::CoordinatePoint& b);

/// 0 for a line of fewer than two points.
double DistanceToPolyline(const JqDomain::CoordinatePoint& point, PolylineView line);

/// How far a vertex of `from` lies at most from the edges of `to`.
double DirectedHausdorff(PolylineView from, PolylineView to);

/// Whether a line of three or more points ends within a millimetre of its start, in height too.
bool IsClosedPolyline(PolylineView line);

/// Positive when counter-clockwise.
double SignedPolygonArea(PolylineView polygon);
double PolygonArea(PolylineView polygon);

/// Whether two edges cross; touching doesn't count.
bool CrossesItself(PolylineView polygon);

/// By the even-odd rule; a point on an edge is inside.
bool PolygonContains(PolylineView polygon, const JqDomain::CoordinatePoint& point);

/// Keeps both ends. Three points or fewer stay as they are.
Polyline SimplifyDouglasPeucker(PolylineView line, double tolerance);

} // namespace JqAlgorithm

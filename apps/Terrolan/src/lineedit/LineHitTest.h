#pragma once

#include "CoordinatePoint.h"

#include <optional>
#include <vector>

// What lies under the cursor in a set of lines. Distances are measured in the plane, in map
// units. Of two things equally near, the later one wins.
namespace Terrolan {

using LineSet = std::vector<std::vector<JqDomain::CoordinatePoint>>;

/// Joined ends have one more edge between them, as in rings that don't repeat their first vertex.
enum class LineEnds { Free, Joined };

struct LineVertex {
    int line = -1;
    int vertex = -1;

    bool operator==(const LineVertex&) const = default;
};

struct LineSegmentHit {
    int line = -1;
    int segment = -1;               // its first vertex
    JqDomain::CoordinatePoint foot; // on the segment, at the height of the point asked for
};

/// The two are found independently, perhaps on different lines.
struct LineEditHitTestResult {
    std::optional<LineVertex> vertex;
    std::optional<LineSegmentHit> segment;
};

std::optional<LineVertex> FindNearestLineVertex(const LineSet& lines,
                                                const JqDomain::CoordinatePoint& point,
                                                double tolerance);

std::optional<LineSegmentHit> FindNearestLineSegment(const LineSet& lines,
                                                     const JqDomain::CoordinatePoint& point,
                                                     double tolerance,
                                                     LineEnds ends = LineEnds::Free);

/// Here the edited line wins a tie, so that its handles stay within reach where it shares an edge.
LineEditHitTestResult LineEditHitTest(const LineSet& lines, const JqDomain::CoordinatePoint& point,
                                      double tolerance, int editedLine = -1,
                                      LineEnds ends = LineEnds::Free);

/// The nearest vertex that attracts a dragged one. Dragged vertices, their neighbours and their
/// copies at the other ends of closed lines don't.
std::optional<LineVertex> FindSnapVertex(const LineSet& lines,
                                         const JqDomain::CoordinatePoint& point, double tolerance,
                                         const std::vector<LineVertex>& dragged);

/// The point moved onto that vertex, at its own height.
std::optional<JqDomain::CoordinatePoint> SnapToLineVertex(const LineSet& lines,
                                                          const JqDomain::CoordinatePoint& point,
                                                          double tolerance,
                                                          const std::vector<LineVertex>& dragged);

} // namespace Terrolan

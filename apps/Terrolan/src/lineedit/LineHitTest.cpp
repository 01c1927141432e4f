#include "lineedit/LineHitTest.h"

#include "vector/PolylineGeometry.h"

#include <algorithm>
#include <cmath>

namespace Terrolan {

using JqAlgorithm::PlaneDistance;
using JqAlgorithm::Polyline;
using JqDomain::CoordinatePoint;

namespace {

bool RepeatsFirstVertex(const Polyline& line)
{
    const CoordinatePoint& first = line.front();
    const CoordinatePoint& last = line.back();
    return std::hypot(first.x - last.x, first.y - last.y, first.z - last.z) < 1e-6;
}

CoordinatePoint FootOnSegment(const CoordinatePoint& point, const CoordinatePoint& a,
                              const CoordinatePoint& b)
{
    const double dx = b.x - a.x;
    const double dy = b.y - a.y;
    const double squaredLength = dx * dx + dy * dy;
    const double along = (point.x - a.x) * dx + (point.y - a.y) * dy;
    const double share = squaredLength > 1e-12 ? std::clamp(along / squaredLength, 0.0, 1.0) : 0;
    return {a.x + share * dx, a.y + share * dy, point.z};
}

template <class IsExcluded>
std::optional<LineVertex> NearestVertex(const LineSet& lines, const CoordinatePoint& point,
                                        double reach, IsExcluded isExcluded)
{
    std::optional<LineVertex> nearest;
    for (int line = 0; line < std::ssize(lines); ++line) {
        for (int vertex = 0; vertex < std::ssize(lines[line]); ++vertex) {
            const double distance = PlaneDistance(lines[line][vertex], point);
            if (distance <= reach && !isExcluded(LineVertex{line, vertex})) {
                nearest = {line, vertex};
                reach = distance;
            }
        }
    }
    return nearest;
}

} // namespace

std::optional<LineVertex> FindNearestLineVertex(const LineSet& lines, const CoordinatePoint& point,
                                                double tolerance)
{
    return NearestVertex(lines, point, tolerance, [](LineVertex) { return false; });
}

std::optional<LineSegmentHit> FindNearestLineSegment(const LineSet& lines,
                                                     const CoordinatePoint& point, double tolerance,
                                                     LineEnds ends)
{
    std::optional<LineSegmentHit> nearest;
    double reach = tolerance;
    for (int line = 0; line < std::ssize(lines); ++line) {
        const Polyline& vertices = lines[line];
        const int count = int(vertices.size());
        if (count < 2)
            continue;
        const bool isJoined = ends == LineEnds::Joined && !RepeatsFirstVertex(vertices);
        const int segments = isJoined ? count : count - 1;
        for (int segment = 0; segment < segments; ++segment) {
            const auto foot =
                FootOnSegment(point, vertices[segment], vertices[(segment + 1) % count]);
            if (const double distance = PlaneDistance(foot, point); distance <= reach) {
                nearest = {line, segment, foot};
                reach = distance;
            }
        }
    }
    return nearest;
}

LineEditHitTestResult LineEditHitTest(const LineSet& lines, const CoordinatePoint& point,
                                      double tolerance, int editedLine, LineEnds ends)
{
    constexpr double Tie = 1e-6; // the same edge, computed from its other end
    LineEditHitTestResult hit{FindNearestLineVertex(lines, point, tolerance),
                              FindNearestLineSegment(lines, point, tolerance, ends)};
    if (editedLine < 0)
        return hit;
    const LineSet edited{lines[editedLine]};
    if (hit.vertex)
        if (const auto own = FindNearestLineVertex(
                edited, point,
                PlaneDistance(lines[hit.vertex->line][hit.vertex->vertex], point) + Tie))
            hit.vertex = {editedLine, own->vertex};
    if (hit.segment)
        if (const auto own = FindNearestLineSegment(
                edited, point, PlaneDistance(hit.segment->foot, point) + Tie, ends))
            hit.segment = {editedLine, own->segment, own->foot};
    return hit;
}

std::optional<LineVertex> FindSnapVertex(const LineSet& lines, const CoordinatePoint& point,
                                         double tolerance, const std::vector<LineVertex>& dragged)
{
    return NearestVertex(lines, point, tolerance, [&](LineVertex candidate) {
        return std::ranges::any_of(dragged, [&](LineVertex moved) {
            const Polyline& line = lines[candidate.line];
            const int apart = std::abs(candidate.vertex - moved.vertex);
            return candidate.line == moved.line &&
                   (apart <= 1 || (apart == std::ssize(line) - 1 && RepeatsFirstVertex(line)));
        });
    });
}

std::optional<CoordinatePoint> SnapToLineVertex(const LineSet& lines, const CoordinatePoint& point,
                                                double tolerance,
                                                const std::vector<LineVertex>& dragged)
{
    const auto target = FindSnapVertex(lines, point, tolerance, dragged);
    if (!target)
        return std::nullopt;
    const CoordinatePoint& vertex = lines[target->line][target->vertex];
    return CoordinatePoint{vertex.x, vertex.y, point.z};
}

} // namespace Terrolan

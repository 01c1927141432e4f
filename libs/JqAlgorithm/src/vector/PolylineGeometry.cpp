#include "vector/PolylineGeometry.h"

#include "DouglasPeucker.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

using Point = JqDomain::CoordinatePoint;

/// Twice the signed area of the triangle.
double Cross(const Point& a, const Point& b, const Point& c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

bool LiesOnEdge(const Point& p, const Point& a, const Point& b)
{
    const double tolerance = std::max(1.0, std::abs(b.y - a.y) + std::abs(b.x - a.x)) * 1e-10;
    return std::abs(Cross(a, b, p)) <= tolerance &&
           (p.y - a.y) * (p.y - b.y) + (p.x - a.x) * (p.x - b.x) <= tolerance;
}

} // namespace

double PlaneDistance(const Point& a, const Point& b)
{
    const double dx = b.x - a.x, dy = b.y - a.y;
    return std::sqrt(dx * dx + dy * dy);
}

double PointSegmentDistance(const Point& point, const Point& a, const Point& b)
{
    const Point along{b.x - a.x, b.y - a.y}, offset{point.x - a.x, point.y - a.y};
    const double squared = along.x * along.x + along.y * along.y;
    const double t =
        squared < 1e-12 ? 0
                        : std::clamp((offset.x * along.x + offset.y * along.y) / squared, 0.0, 1.0);
    return PlaneDistance(offset, {t * along.x, t * along.y});
}

double DistanceToPolyline(const Point& point, PolylineView line)
{
    double nearest = line.size() < 2 ? 0 : INFINITY;
    for (std::size_t i = 1; i < line.size(); ++i)
        nearest = std::min(nearest, PointSegmentDistance(point, line[i - 1], line[i]));
    return nearest;
}

double DirectedHausdorff(PolylineView from, PolylineView to)
{
    double farthest = 0;
    for (const Point& point : from) {
        double nearest = INFINITY;
        for (std::size_t i = 0; i < to.size() && nearest > farthest; ++i)
            nearest =
                std::min(nearest, PointSegmentDistance(point, to[i], to[(i + 1) % to.size()]));
        farthest = std::max(farthest, nearest);
    }
    return farthest;
}

bool IsClosedPolyline(PolylineView line)
{
    if (line.size() < 3)
        return false;
    const auto &a = line.front(), &b = line.back();
    return std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.z - b.z)}) <= 0.001;
}

double SignedPolygonArea(PolylineView polygon)
{
    double twice = 0;
    for (std::size_t i = 2; i < polygon.size(); ++i)
        twice += Cross(polygon[0], polygon[i - 1], polygon[i]);
    return twice / 2;
}

double PolygonArea(PolylineView polygon)
{
    return std::abs(SignedPolygonArea(polygon));
}

bool CrossesItself(PolylineView polygon)
{
    const std::size_t n = polygon.size();
    for (std::size_t i = 0; i < n; ++i) {
        for (std::size_t k = i + 2; k < (i == 0 ? n - 1 : n); ++k) {
            const Point &a = polygon[i], &b = polygon[i + 1], &c = polygon[k],
                        &d = polygon[(k + 1) % n];
            if (Cross(a, b, c) * Cross(a, b, d) < 0 && Cross(c, d, a) * Cross(c, d, b) < 0)
                return true;
        }
    }
    return false;
}

bool PolygonContains(PolylineView polygon, const Point& point)
{
    bool inside = false;
    for (std::size_t i = 0, before = polygon.size() - 1; i < polygon.size(); before = i++) {
        const Point &a = polygon[before], &b = polygon[i];
        if (LiesOnEdge(point, a, b))
            return true;
        if ((a.y > point.y) != (b.y > point.y) &&
            point.x < (point.y - b.y) * (a.x - b.x) / (a.y - b.y) + b.x)
            inside = !inside;
    }
    return inside;
}

Polyline SimplifyDouglasPeucker(PolylineView line, double tolerance)
{
    if (line.size() <= 3)
        return {line.begin(), line.end()};
    Polyline kept;
    for (const std::size_t i :
         DouglasPeucker(line.size(), tolerance, [&](std::size_t at, std::size_t a, std::size_t b) {
             return PointSegmentDistance(line[at], line[a], line[b]);
         }))
        kept.push_back(line[i]);
    return kept;
}

} // namespace JqAlgorithm

#include "vector/OutlineRegularization.h"

#include "AngleUnits.h"

#include <algorithm>
#include <numbers>
#include <optional>

namespace JqAlgorithm {
namespace {

using Point = JqDomain::CoordinatePoint;

constexpr double Coincident = 1e-6;
constexpr double QuarterTurn = std::numbers::pi / 2;
constexpr double LeastSkewRad = 8 * RadiansPerDegree;

const Point& Cyclic(const Polyline& ring, int index)
{
    return ring[(index + ring.size()) % ring.size()];
}

Point Midpoint(const Point& a, const Point& b)
{
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

/// 0 along +x, 1 along +y, 2 along −x, 3 along −y: whichever is nearest.
int DirectionCode(const Point& from, const Point& to)
{
    return std::lround(std::atan2(to.y - from.y, to.x - from.x) / QuarterTurn) & 3;
}

struct Box {
    explicit Box(const Polyline& points)
    {
        const auto [west, east] = std::ranges::minmax(points, {}, &Point::x);
        const auto [south, north] = std::ranges::minmax(points, {}, &Point::y);
        low = {west.x, south.y};
        high = {east.x, north.y};
    }

    Point low, high;
};

/// Coordinates along and across the building, in which a squared edge is parallel to an axis.
struct Frame {
    Polyline ToLocal(PolylineView points) const
    {
        Polyline local;
        for (const Point& p : points) {
            const double dx = p.x - origin.x, dy = p.y - origin.y;
            local.push_back({dx * cos + dy * sin, dy * cos - dx * sin});
        }
        return local;
    }

    Polyline ToMap(Polyline points) const
    {
        for (Point& p : points)
            p = {origin.x + (p.x * cos - p.y * sin), origin.y + (p.x * sin + p.y * cos), origin.z};
        return points;
    }

    Point origin;
    double cos, sin;
};

Polyline DistinctVertices(PolylineView outline)
{
    Polyline ring;
    for (const Point& point : outline)
        if (ring.empty() || PlaneDistance(ring.back(), point) > Coincident)
            ring.push_back(point);
    if (ring.size() > 1 && PlaneDistance(ring.back(), ring.front()) <= Coincident)
        ring.pop_back();
    return ring;
}

std::optional<Frame> FindMainDirection(const Polyline& ring)
{
    double cos4 = 0, sin4 = 0, perimeter = 0;
    for (int i = 0; i < std::ssize(ring); ++i) {
        const Point &a = ring[i], &b = Cyclic(ring, i + 1);
        const double length = PlaneDistance(a, b), angle = 4 * std::atan2(b.y - a.y, b.x - a.x);
        cos4 += std::cos(angle) * length;
        sin4 += std::sin(angle) * length;
        perimeter += length;
    }
    if (!(std::hypot(cos4, sin4) / perimeter >= 0.18))
        return {};
    const double direction = std::atan2(sin4, cos4) / 4;
    return Frame{ring.front(), std::cos(direction), std::sin(direction)};
}

/// Empty unless the ring is nearly its own bounding rectangle.
Polyline AsRectangle(const Polyline& ring)
{
    const auto [low, high] = Box(ring);
    Polyline corners{low, {high.x, low.y}, high, {low.x, high.y}};
    const double boxArea = PolygonArea(corners), area = SignedPolygonArea(ring);
    const double fill = boxArea > 1e-6 ? std::abs(area) / boxArea : 0;
    if (ring.size() > 5 || !(fill >= 0.82 && fill <= 1.02))
        return {};
    if (area < 0)
        std::ranges::reverse(corners);
    return corners;
}

/// The pixel size, as far as the contour tells it.
double ShortestStep(const Polyline& contour)
{
    double shortest = INFINITY;
    for (std::size_t i = 1; i < contour.size(); ++i)
        if (const double step = PlaneDistance(contour[i - 1], contour[i]); step > Coincident)
            shortest = std::min(shortest, step);
    return std::isfinite(shortest) ? shortest : 0.2;
}

/// Replaces each skew edge by two legs, round the corner that follows the contour better and
/// makes fewer turns.
Polyline InsertCorners(const Polyline& ring, const Polyline& contour)
{
    const double unit = ShortestStep(contour), leastLeg = std::max(0.1, 0.75 * unit);
    const auto turnWeight = [](int from, int to) {
        return (to - from) & 1 ? 1 : to == from ? 0 : 8;
    };
    Polyline result;
    for (int i = 0; i < std::ssize(ring); ++i) {
        const Point &from = ring[i], &to = Cyclic(ring, i + 1);
        result.push_back(from);
        const auto [shorter, longer] =
            std::minmax({std::abs(to.x - from.x), std::abs(to.y - from.y)});
        if (shorter < leastLeg || std::atan2(shorter, longer) < LeastSkewRad)
            continue;
        const auto cost = [&](const Point& corner) {
            const int turns =
                turnWeight(DirectionCode(Cyclic(ring, i - 1), from), DirectionCode(from, corner)) +
                turnWeight(DirectionCode(corner, to), DirectionCode(to, Cyclic(ring, i + 2)));
            return DistanceToPolyline(Midpoint(from, corner), contour) +
                   DistanceToPolyline(corner, contour) +
                   DistanceToPolyline(Midpoint(corner, to), contour) + turns * unit / 4;
        };
        const Point alongFirst{to.x, from.y}, acrossFirst{from.x, to.y};
        result.push_back(cost(alongFirst) <= cost(acrossFirst) ? alongFirst : acrossFirst);
    }
    return result;
}

void RemoveSpikes(Polyline& ring)
{
    for (int i = 0; i < std::ssize(ring) && ring.size() >= 4;) {
        const Point &before = Cyclic(ring, i - 1), &after = Cyclic(ring, i + 1);
        const bool isSpike =
            std::min(PlaneDistance(before, ring[i]), PlaneDistance(ring[i], after)) <= Coincident ||
            (DirectionCode(before, ring[i]) ^ DirectionCode(ring[i], after)) == 2;
        if (isSpike)
            ring.erase(ring.begin() + i);
        i = isSpike ? 0 : i + 1;
    }
}

/// A run of edges in one direction, as one line parallel to an axis.
struct OutlineSide {
    void Merge(const OutlineSide& other)
    {
        weightedPosition += other.weightedPosition;
        length += other.length;
    }
    bool IsAlongX() const { return code % 2 == 0; }
    double Position() const { return weightedPosition / length; }

    int code;
    double weightedPosition, length;
};

std::vector<OutlineSide> FitSides(const Polyline& ring)
{
    std::vector<OutlineSide> sides;
    for (int i = 0; i < std::ssize(ring); ++i) {
        const Point &a = ring[i], &b = Cyclic(ring, i + 1);
        OutlineSide side{.code = DirectionCode(a, b), .length = PlaneDistance(a, b)};
        side.weightedPosition =
            (side.IsAlongX() ? Midpoint(a, b).y : Midpoint(a, b).x) * side.length;
        if (!sides.empty() && sides.back().code == side.code)
            sides.back().Merge(side);
        else
            sides.push_back(side);
    }
    if (sides.size() >= 2 && sides.back().code == sides.front().code) {
        sides.front().Merge(sides.back());
        sides.pop_back();
    }
    return sides;
}

/// Empty when the sides don't close to a polygon.
Polyline IntersectSides(const std::vector<OutlineSide>& sides)
{
    if (sides.size() < 4)
        return {};
    Polyline corners;
    for (const OutlineSide* before = &sides.back(); const OutlineSide& side : sides) {
        if (side.IsAlongX() == before->IsAlongX())
            return {};
        corners.push_back(side.IsAlongX() ? Point{before->Position(), side.Position()}
                                          : Point{side.Position(), before->Position()});
        before = &side;
    }
    return corners;
}

bool IsFaithful(const Polyline& squared, const Polyline& ring, PolylineView contour)
{
    const double area = SignedPolygonArea(ring), ratio = SignedPolygonArea(squared) / area;
    if (std::abs(area) <= 1e-6 || !(ratio >= 0.5 && ratio <= 2))
        return false;
    const Box box(ring);
    const double tolerance = std::max(0.25, 0.25 * PlaneDistance(box.low, box.high));
    const PolylineView reference = contour.size() >= 3 ? contour : ring;
    return DirectedHausdorff(reference, squared) <= tolerance &&
           DirectedHausdorff(squared, reference) <= tolerance && !CrossesItself(squared);
}

/// The corners, or none.
Polyline SquareUp(const Polyline& ring, PolylineView contour)
{
    const auto frame = ring.size() >= 3 ? FindMainDirection(ring) : std::nullopt;
    if (!frame)
        return {};
    const Polyline local = frame->ToLocal(ring);
    if (const Polyline rectangle = AsRectangle(local); !rectangle.empty())
        return frame->ToMap(rectangle);

    Polyline stepped = InsertCorners(local, frame->ToLocal(contour));
    RemoveSpikes(stepped);
    const Polyline squared = frame->ToMap(IntersectSides(FitSides(stepped)));
    return IsFaithful(squared, ring, contour) ? squared : Polyline();
}

} // namespace

Polyline RegularizeOutline(PolylineView simplified, PolylineView contour)
{
    Polyline corners = SquareUp(DistinctVertices(simplified), contour);
    if (corners.empty())
        return {simplified.begin(), simplified.end()};
    corners.push_back(corners.front());
    return corners;
}

} // namespace JqAlgorithm

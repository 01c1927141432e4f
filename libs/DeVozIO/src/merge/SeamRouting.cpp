#include "merge/SeamRouting.h"

#include "merge/CandidateSeams.h"

namespace DeVozIO {
namespace {

/// Single points, and the ends of lines.
EastNorthLine DistinctPoints(const Shape& shape, double tolerance)
{
    EastNorthLine points;
    for (const Shape& part : shape.Parts())
        for (const EastNorth end : {part.Vertices().front(), part.Vertices().back()})
            if (std::ranges::none_of(
                    points, [&](EastNorth known) { return known.DistanceTo(end) <= tolerance; }))
                points.push_back(end);
    return points;
}

/// Where the two outlines cross; empty unless they do so exactly twice.
EastNorthLine BoundaryCrossings(const SourceAdjacency& pair, double radius)
{
    const auto points =
        DistinctPoints(pair.first->area.Boundary().Intersection(pair.second->area.Boundary()),
                       SeamTolerance(radius));
    return points.size() == 2 ? points : EastNorthLine();
}

auto DistanceFrom(EastNorth origin)
{
    return [origin](EastNorth point) { return origin.DistanceTo(point); };
}

EastNorth Farthest(const EastNorthLine& points, EastNorth from)
{
    return std::ranges::max(points, {}, DistanceFrom(from));
}

EastNorth Nearest(const EastNorthLine& points, EastNorth to)
{
    return std::ranges::min(points, {}, DistanceFrom(to));
}

EastNorth ProjectOntoSeam(const SourceAdjacency& pair, EastNorth point)
{
    return Shape::Line(pair.seam).NearestTo(point).value_or(point);
}

/// One of two seams at a junction.
struct Branch {
    SourceAdjacency& pair;
    const SourceCoverage* unshared;
    EastNorth near; // its crossing at the junction
    EastNorth far;
};

/// The seam towards the earlier neighbour keeps its direction and comes first.
std::optional<std::pair<Branch, Branch>> FindBranches(SourceAdjacency& a, SourceAdjacency& b,
                                                      double radius)
{
    const auto inB = [&](const SourceCoverage* source) {
        return source == b.first || source == b.second;
    };
    const SourceCoverage* shared = inB(a.second) ? a.second : a.first;
    if (a.lateral || b.lateral || !inB(shared))
        return {};
    const EastNorthLine ofA = BoundaryCrossings(a, radius), ofB = BoundaryCrossings(b, radius);
    if (ofA.empty() || ofB.empty())
        return {};
    const EastNorth nearA = std::ranges::min(
        ofA, {}, [&](EastNorth point) { return point.DistanceTo(Nearest(ofB, point)); });
    const EastNorth nearB = Nearest(ofB, nearA);
    if (nearA.DistanceTo(nearB) > 3 * radius)
        return {};
    const Branch first{a, shared == a.first ? a.second : a.first, nearA, Farthest(ofA, nearB)};
    const Branch second{b, shared == b.first ? b.second : b.first, nearB, Farthest(ofB, nearA)};
    return std::pair(first.unshared->time, first.unshared) <
                   std::pair(second.unshared->time, second.unshared)
               ? std::pair(first, second)
               : std::pair(second, first);
}

/// Going back from `start` by at most two radii, the first point a quarter radius from the outline.
EastNorth BackTowardsOutline(EastNorth start, EastNorth forward, const Shape& outline,
                             double radius)
{
    EastNorth best = start;
    double least = INFINITY;
    for (int step = 0; step <= 200 && least > radius / 4; ++step) {
        const EastNorth point = start - forward * (step * radius / 100);
        if (const double distance = outline.DistanceTo(Shape::Point(point)); distance < least) {
            least = distance;
            best = point;
        }
    }
    return best;
}

std::optional<EastNorth> Link(const Branch& kept, const Branch& bent, const Shape& outline,
                              double radius, double reach)
{
    const EastNorth start = kept.pair.seam.front(), towardsBent = (bent.far - kept.near).Unit();
    EastNorth forward = (kept.pair.seam.back() - start).Unit();
    // Where two blocks meet a longer one in a T, the seams are nearly one line. It has no corner,
    // wherever the lines may seem to cross.
    if (JqAlgorithm::AxialDifferenceDegrees(
            forward.Direction(), (bent.pair.seam.back() - bent.pair.seam.front()).Direction()) < 20)
        return {};
    const EastNorth meeting =
        start + forward * ((kept.near - start).Across(towardsBent) / forward.Across(towardsBent));
    if (!(meeting.DistanceTo(kept.near) <= 3 * radius))
        return {};
    if ((kept.far - meeting).Along(forward) < 0)
        forward = forward * -1;
    const EastNorth junction = BackTowardsOutline(meeting, forward, outline, radius);
    if (junction == bent.far)
        return {};
    kept.pair.seam = {junction, junction + forward * reach};
    bent.pair.seam = {junction, junction + (bent.far - junction).Unit() * reach};
    kept.pair.startsAtJunction = bent.pair.startsAtJunction = bent.pair.bentAtJunction = true;
    return junction;
}

Shape WithSlit(const Shape& covered, EastNorth from, double radius)
{
    const EastNorth edge = covered.Boundary().NearestTo(from).value_or(from);
    if (from.DistanceTo(edge) <= SeamTolerance(radius))
        return covered;
    const Shape slit = Shape::Line({from, edge + (edge - from).Unit() * (0.1 * radius)})
                           .MitredBuffer(SeamTolerance(radius));
    const Shape cut = covered.Difference(slit).LargestPolygonPart();
    return cut ? cut : covered;
}

} // namespace

EastNorthLine LinkSeamJunctions(std::vector<SourceAdjacency>& pairs,
                                const std::vector<SourceCoverage>& sources, const Shape& covered)
{
    const Shape outline = UnionOfAreas(sources).Boundary();
    EastNorthLine junctions;
    for (auto a = pairs.begin(); a != pairs.end(); ++a) {
        for (auto b = a + 1; b != pairs.end(); ++b) {
            const double radius = std::max(a->Radius(), b->Radius());
            if (const auto branches = FindBranches(*a, *b, radius))
                if (const auto junction = Link(branches->first, branches->second, outline, radius,
                                               covered.Extent() + 2 * radius))
                    junctions.push_back(*junction);
        }
    }
    return junctions;
}

Shape CutJunctionSlits(Shape covered, const EastNorthLine& junctions,
                       const std::vector<SourceAdjacency>& pairs, double radius)
{
    for (const EastNorth junction : junctions)
        if (covered.Intersects(Shape::Point(junction)))
            covered = WithSlit(covered, junction, radius);
    for (const SourceAdjacency& pair : pairs)
        if (const auto crossings = BoundaryCrossings(pair, radius);
            pair.startsAtJunction && !crossings.empty())
            covered = WithSlit(
                covered, ProjectOntoSeam(pair, Farthest(crossings, pair.seam.front())), radius);
    return covered;
}

void RefineSeamEnds(SourceAdjacency& pair, const Shape& covered, double radius)
{
    const EastNorthLine crossings = BoundaryCrossings(pair, radius);
    if (pair.lateral || crossings.empty())
        return;
    const Shape edge = covered.Boundary();
    const auto onEdge = [&](EastNorth point) { return edge.NearestTo(point).value_or(point); };
    const EastNorth start = pair.seam.front();
    EastNorthLine route;
    if (pair.startsAtJunction) {
        const EastNorth far = Farthest(crossings, start);
        const EastNorthLine exits =
            DistinctPoints(Shape::Line(pair.seam).Intersection(edge), SeamTolerance(radius));
        route = {start, exits.empty() ? onEdge(far) : Nearest(exits, far)};
    } else {
        const auto [first, last] = std::ranges::minmax(crossings, {}, [&](EastNorth point) {
            return start.DistanceTo(ProjectOntoSeam(pair, point));
        });
        route = {onEdge(first), ProjectOntoSeam(pair, first), ProjectOntoSeam(pair, last),
                 onEdge(last)};
    }
    pair.seam.clear();
    for (const EastNorth point : route)
        if (pair.seam.empty() || point.DistanceTo(pair.seam.back()) > SeamTolerance(radius))
            pair.seam.push_back(point);
}

void BendSeamThroughLineEnds(SourceAdjacency& pair)
{
    if (!pair.bentAtJunction || pair.seam.size() != 2)
        return;
    const EastNorth start = pair.seam.front(), end = pair.seam.back(), unit = (end - start).Unit();
    const double length = start.DistanceTo(end), radius = pair.Radius();
    const double earlierSide = (pair.first->area.Centroid() - start).Across(unit) >= 0 ? 1 : -1;
    double leastCost = INFINITY;
    for (const auto& [at, endDistance] : MidpointsOfLineEnds(pair)) {
        const bool fits =
            endDistance <= 6 * radius &&
            JqAlgorithm::ValueSpan{0.1, 0.7}.Holds((at - start).Along(unit) / length) &&
            JqAlgorithm::ValueSpan{0.35, 1.1}.Holds(earlierSide * (at - start).Across(unit) /
                                                    radius);
        const double cost = at.DistanceTo(start) + at.DistanceTo(end) + endDistance / 6;
        if (fits && cost < leastCost) {
            leastCost = cost;
            pair.seam = {start, at, end};
        }
    }
}

void ClipCandidateSeam(SourceAdjacency& pair, const Shape& covered)
{
    const auto pieces = Shape::Line(pair.seam).Intersection(covered).LineParts();
    Require(!pieces.empty(), "候选接边没有穿过联合覆盖区域。");
    const Shape core = pair.overlap.RoundBuffer(
        std::max(0.2 * std::sqrt(pair.overlap.Area()), 0.15 * pair.Radius()), 30);
    pair.seam = std::ranges::max(pieces, {}, [&](const Shape& piece) {
                    return std::pair(piece.Intersection(core).Length(), piece.Length());
                }).Vertices();
}

} // namespace DeVozIO

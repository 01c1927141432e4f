#include "merge/SourceCoverage.h"

#include "OrderStatistics.h"

#include <map>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;

constexpr double UsualLineSpacing = 100;

/// For each line that has one, the distance to the nearest line farther away than `beyond`.
std::vector<double> NeighbourDistances(const SurveyLines& lines, double direction, double beyond)
{
    std::vector<Shape> shapes;
    std::vector<ValueSpan> across;
    for (const SurveyLine& line : lines) {
        shapes.push_back(Shape::Line(line.points));
        across.push_back(SpanAlong(line.points, EastNorth::Towards(direction).Left()));
    }
    std::vector<double> distances;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        std::multimap<double, std::size_t>
            byGap; // no line is nearer than its gap across the flight
        for (std::size_t j = 0; j < lines.size(); ++j)
            if (j != i)
                byGap.emplace(
                    std::max(across[j].low - across[i].high, across[i].low - across[j].high), j);
        double nearest = INFINITY;
        for (auto other = byGap.begin(); other != byGap.end() && other->first < nearest; ++other)
            if (const double distance = shapes[i].EdgeDistanceTo(shapes[other->second]);
                distance > beyond)
                nearest = std::min(nearest, distance);
        if (std::isfinite(nearest))
            distances.push_back(nearest);
    }
    return distances;
}

/// The lines along the direction, by their mean distance to its left.
std::multimap<double, const SurveyLine*> ParallelLinesByOffset(const SurveyLines& lines,
                                                               double direction)
{
    const EastNorth axis = EastNorth::Towards(direction);
    std::multimap<double, const SurveyLine*> parallel;
    for (const SurveyLine& line : lines) {
        double sum = 0;
        for (const EastNorth point : line.points)
            sum += point.Across(axis);
        if (AxialDifferenceDegrees(line.Direction(), direction) <= 12)
            parallel.emplace(sum / line.points.size(), &line);
    }
    return parallel;
}

/// The end points of the lines of each lane: a line may have been flown twice, or in pieces.
std::vector<EastNorthLine> EndsByLane(const std::multimap<double, const SurveyLine*>& lines,
                                      double spacing)
{
    std::vector<EastNorthLine> lanes;
    double laneOffset = 0;
    for (const auto& [offset, line] : lines) {
        if (lanes.empty() || std::abs(offset - laneOffset) >= spacing / 2)
            lanes.emplace_back();
        const double count = lanes.back().size() / 2;
        laneOffset = (count * laneOffset + offset) / (count + 1);
        lanes.back().insert(lanes.back().end(), {line->points.front(), line->points.back()});
    }
    return lanes;
}

bool LieSideBySide(const SourceCoverage& a, const SourceCoverage& b)
{
    if (a.direction < 0 || b.direction < 0 || AxialDifferenceDegrees(a.direction, b.direction) > 10)
        return false;
    const EastNorth axis = EastNorth::Towards(MeanAxialDirection(a.direction, b.direction));
    const EastNorth apart = b.area.Centroid() - a.area.Centroid();
    return std::abs(apart.Across(axis)) >= 2 * std::abs(apart.Along(axis));
}

} // namespace

double EstimateLineSpacing(const SurveyLines& lines, double direction)
{
    auto distances = NeighbourDistances(lines, direction, 50);
    return distances.empty() ? UsualLineSpacing : NthSmallest(distances, distances.size() / 2);
}

Shape BuildSurveyLineCoverage(const SurveyLines& lines, double direction, double spacing,
                              double radius)
{
    const auto parallel = ParallelLinesByOffset(lines, direction);
    if (direction < 0 || parallel.size() < 3)
        return {};
    const auto along = [axis = EastNorth::Towards(direction)](EastNorth point) {
        return point.Along(axis);
    };
    EastNorthLine ring, farEnds;
    for (const EastNorthLine& lane : EndsByLane(parallel, spacing)) {
        ring.push_back(std::ranges::min(lane, {}, along));
        farEnds.push_back(std::ranges::max(lane, {}, along));
    }
    ring.insert(ring.end(), farEnds.rbegin(), farEnds.rend());
    return Shape::Polygon(ring).MitredBuffer(radius).Simplified(radius * 0.0065);
}

Shape BuildTrackBufferCoverage(const std::vector<Track>& tracks, double radius)
{
    std::vector<Shape> swaths;
    for (const Track& track : tracks) {
        EastNorthLine thinned;
        for (const TrackPoint& point : track)
            if (thinned.empty() || point.at.DistanceTo(thinned.back()) >= 8)
                thinned.push_back(point.at);
        swaths.push_back(Shape::Line(thinned).MitredBuffer(radius));
    }
    return Shape::UnionOf(swaths).Simplified(2);
}

Shape BuildRouteOuterPolygon(const SurveyLines& lines, const std::string& sourceId)
{
    Require(!lines.empty(), "来源 " + sourceId + " 没有可用于建立外围多边形的航线。");
    const auto distances = NeighbourDistances(lines, EstimateSourceDirection(lines), 0.05);
    const double spacing = distances.empty() ? UsualLineSpacing : ComputeMedian(distances);
    std::vector<Shape> swaths;
    for (const SurveyLine& line : lines)
        swaths.push_back(
            Shape::Line(line.points)
                .RoundBuffer(std::clamp(RadiusPerLineSpacing * spacing, 15.0, 250.0), 8));
    const Shape outline = Shape::UnionOf(swaths);
    Require(outline, "来源 " + sourceId + " 无法生成航线外围多边形。");
    return outline.Simplified(1);
}

std::vector<SourceAdjacency> FindAdjacentSources(const std::vector<SourceCoverage>& sources)
{
    std::vector<SourceAdjacency> adjacencies;
    for (auto a = sources.begin(); a != sources.end(); ++a) {
        for (auto b = a + 1; b != sources.end(); ++b) {
            const Shape overlap = a->area.Intersection(b->area);
            SourceAdjacency pair{&*a, &*b, LieSideBySide(*a, *b), overlap.LargestPolygonPart()};
            if (b->time < a->time)
                std::swap(pair.first, pair.second);
            if (overlap.Area() > std::pow(0.001 * pair.Radius(), 2))
                adjacencies.push_back(pair);
        }
    }
    std::ranges::sort(adjacencies, {}, [](const SourceAdjacency& pair) {
        return std::tuple(pair.first->time, pair.second->time, pair.first, pair.second);
    });
    return adjacencies;
}

Shape UnionOfAreas(const std::vector<SourceCoverage>& sources)
{
    std::vector<Shape> areas;
    std::ranges::transform(sources, std::back_inserter(areas), &SourceCoverage::area);
    return Shape::UnionOf(areas);
}

} // namespace DeVozIO

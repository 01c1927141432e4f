#include "merge/CandidateSeams.h"

#include "OrderStatistics.h"

#include <random>
#include <set>

namespace DeVozIO {
namespace {

using namespace JqAlgorithm;

EastNorthLine LineEnds(const SourceCoverage& source)
{
    EastNorthLine ends;
    for (const SurveyLine& line : source.lines)
        ends.insert(ends.end(), {line.points.front(), line.points.back()});
    return ends;
}

/// Lemire's method: unlike the standard distributions, it draws the same with every library.
std::size_t DrawIndex(std::mt19937_64& random, std::uint64_t count)
{
    for (;;)
        if (const auto product = __uint128_t(random()) * count;
            std::uint64_t(product) >= -count % count)
            return product >> 64;
}

struct WeightedPoint {
    EastNorth at;
    double weight = 0;
};

/// The points within `band` of the line that gathers most weight over the widest stretch.
std::vector<WeightedPoint> BestInliers(const std::vector<WeightedPoint>& points, double band,
                                       double usualSpread)
{
    std::mt19937_64 random(20270820);
    std::vector<WeightedPoint> best;
    double bestScore = -1;
    for (int trial = 0; trial < 6000; ++trial) {
        const EastNorth from = points[DrawIndex(random, points.size())].at;
        const EastNorth to = points[DrawIndex(random, points.size())].at;
        if (from.DistanceTo(to) < 300)
            continue;
        const EastNorth unit = (to - from).Unit();
        std::vector<WeightedPoint> inliers;
        std::vector<double> places;
        double weight = 0;
        for (const WeightedPoint& point : points) {
            if (std::abs((point.at - from).Across(unit)) < band) {
                inliers.push_back(point);
                places.push_back(point.at.Along(unit));
                weight += point.weight;
            }
        }
        const double score =
            std::min((Quantile(places, 0.9) - Quantile(places, 0.1)) / usualSpread, 2.0) * weight;
        if (inliers.size() >= 3 && score > bestScore) {
            bestScore = score;
            best = std::move(inliers);
        }
    }
    return best;
}

/// The points' principal axis, `reach` to either side of their centre.
EastNorthLine FitLine(const std::vector<WeightedPoint>& points, double reach)
{
    EastNorth sum;
    double weight = 0;
    for (const WeightedPoint& point : points) {
        sum = sum + point.at * point.weight;
        weight += point.weight;
    }
    const EastNorth centre = sum * (1 / weight);
    AxisMean spread;
    for (const WeightedPoint& point : points)
        spread.Add((point.at - centre).Direction(),
                   point.weight * std::pow(point.at.DistanceTo(centre), 2));
    const EastNorth half = EastNorth::Towards(spread.doubled.Direction() / 2) * reach;
    return {centre - half, centre + half};
}

/// A flight's lines in the frame of an axis.
struct Lanes {
    Lanes(const SurveyLines& lines, EastNorth axis)
    {
        Require(!lines.empty(), "相邻来源没有可用于建立侧向接边的测线。");
        for (const SurveyLine& line : lines) {
            std::vector<double> across;
            for (const EastNorth point : line.points)
                across.push_back(point.Across(axis));
            levels.push_back(ComputeMedian(std::move(across)));
            spans.push_back(SpanAlong(line.points, axis));
        }
    }

    std::set<double> LevelsAt(double along) const
    {
        std::set<double> found;
        for (std::size_t i = 0; i < spans.size(); ++i)
            if (spans[i].Holds(along))
                found.insert(levels[i]);
        return found;
    }

    std::vector<ValueSpan> spans;
    std::vector<double> levels;
};

struct Stretch {
    double from = 0;
    double to = 0;
    double level = 0;
};

/// Where both flights have lines: the edge of the later one's swaths that faces the earlier.
std::vector<Stretch> InnerSwathEdges(const Lanes& earlier, const Lanes& later, double radius)
{
    const bool laterIsLeft = ComputeMedian(later.levels) > ComputeMedian(earlier.levels);
    std::set<double> breaks;
    for (const Lanes* lanes : {&earlier, &later})
        for (const ValueSpan& span : lanes->spans)
            breaks.insert({span.low, span.high});
    std::vector<Stretch> edges;
    for (auto from = breaks.begin(), to = std::next(from); to != breaks.end(); from = to++) {
        const double middle = (*from + *to) / 2;
        if (const auto levels = later.LevelsAt(middle);
            !levels.empty() && !earlier.LevelsAt(middle).empty())
            edges.push_back(
                {*from, *to, laterIsLeft ? *levels.begin() - radius : *levels.rbegin() + radius});
    }
    return edges;
}

/// The first and last stretch of the longest run on one level.
std::pair<Stretch, Stretch> LongestLevelRun(const std::vector<Stretch>& stretches, double tolerance)
{
    std::pair<Stretch, Stretch> best;
    double bestLength = 0, length = 0;
    for (std::size_t i = 0, first = 0; i < stretches.size(); ++i) {
        if (i > 0 && std::abs(stretches[i].level - stretches[i - 1].level) > tolerance) {
            first = i;
            length = 0;
        }
        length += stretches[i].to - stretches[i].from;
        if (length > bestLength) {
            bestLength = length;
            best = {stretches[first], stretches[i]};
        }
    }
    return best;
}

} // namespace

std::vector<EndMidpoint> MidpointsOfLineEnds(const SourceAdjacency& pair)
{
    std::vector<EndMidpoint> midpoints;
    const EastNorthLine laterEnds = LineEnds(*pair.second);
    for (const EastNorth a : LineEnds(*pair.first))
        for (const EastNorth b : laterEnds)
            midpoints.push_back({(a + b) * 0.5, a.DistanceTo(b)});
    return midpoints;
}

EastNorthLine FitHandoverSeam(const SourceAdjacency& pair, const Shape& covered)
{
    const double radius = pair.Radius();
    const PreparedShape nearOverlap(pair.overlap.RoundBuffer(2 * radius, 30));
    std::vector<WeightedPoint> midpoints;
    for (const EndMidpoint& midpoint : MidpointsOfLineEnds(pair))
        if (nearOverlap.Intersects(Shape::Point(midpoint.at)))
            midpoints.push_back({midpoint.at, 1 / (midpoint.endDistance / (2 * radius) + 1)});
    Require(midpoints.size() >= 3, "有效航线端点中点不足，无法拟合交接接边。");

    const double band =
        std::min(0.2 + 0.4 * std::abs(std::cos(pair.first->direction - pair.second->direction)),
                 0.4) *
        radius;
    const auto inliers =
        BestInliers(midpoints, band, std::max(0.25 * pair.overlap.Length(), 500.0));
    Require(!inliers.empty(), "有效航线端点中点稳健拟合失败。");
    return FitLine(inliers, covered.Extent() + 2 * radius);
}

EastNorthLine BuildLateralSeam(const SourceAdjacency& pair, const Shape& covered)
{
    const EastNorth axis =
        EastNorth::Towards(MeanAxialDirection(pair.first->direction, pair.second->direction));
    const double radius = pair.second->radius;
    auto edges = InnerSwathEdges({pair.first->lines, axis}, {pair.second->lines, axis}, radius);
    const ValueSpan overlap = SpanAlong(pair.overlap.Vertices(), axis.Left());
    std::erase_if(edges, [&](const Stretch& edge) {
        return !ValueSpan{overlap.low - 2 * radius, overlap.high + 2 * radius}.Holds(edge.level);
    });
    Require(!edges.empty(), "无法依据有效外侧测线建立侧向接边。");

    const auto [first, last] = LongestLevelRun(edges, radius * 0.0001);
    const ValueSpan all = SpanAlong(covered.Vertices(), axis);
    const double reach = all.high - all.low + 2 * radius;
    return {axis * (first.from - reach) + axis.Left() * first.level,
            axis * (last.to + reach) + axis.Left() * last.level};
}

} // namespace DeVozIO

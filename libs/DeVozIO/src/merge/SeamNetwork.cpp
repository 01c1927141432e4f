#include "merge/SeamNetwork.h"

#include "OrderStatistics.h"
#include "merge/CandidateSeams.h"
#include "merge/SeamRouting.h"
#include "merge/SharedCorners.h"

#include <list>

namespace DeVozIO {
namespace {

/// One polygon, with gaps of up to three radii closed.
Shape CoverageUnion(const std::vector<SourceCoverage>& sources, double radius)
{
    const Shape all = UnionOfAreas(sources);
    Require(all, "无法建立来源覆盖联合区域。");
    const Shape closed = all.MitredBuffer(1.5 * radius).MitredBuffer(-1.5 * radius);
    return (closed ? closed : all).LargestPolygonPart();
}

/// The old ends stay as vertices: they often lie on a corner of the edge, which a line past them
/// would miss after snapping.
EastNorthLine ExtendPolylineEnds(EastNorthLine line, double distance)
{
    if (line.size() < 2 || line[0] == line[1] || line.back() == line.end()[-2])
        return line;
    line.push_back(line.back() + (line.back() - line.end()[-2]).Unit() * distance);
    line.insert(line.begin(), line[0] + (line[0] - line[1]).Unit() * distance);
    return line;
}

bool ShareAnEnd(const EastNorthLine& a, const EastNorthLine& b, double tolerance)
{
    return std::min({a.front().DistanceTo(b.front()), a.front().DistanceTo(b.back()),
                     a.back().DistanceTo(b.front()), a.back().DistanceTo(b.back())}) <= tolerance;
}

/// The seams, with those of one junction joined into one line.
std::vector<EastNorthLine> JoinedSeams(const std::vector<SourceAdjacency>& pairs, double tolerance)
{
    std::vector<EastNorthLine> lines;
    std::list<EastNorthLine> branches;
    for (const SourceAdjacency& pair : pairs)
        pair.startsAtJunction ? branches.push_back(pair.seam) : lines.push_back(pair.seam);
    while (!branches.empty()) {
        std::vector<Shape> group;
        branches.remove_if([&, first = branches.front()](const EastNorthLine& branch) {
            if (!ShareAnEnd(first, branch, tolerance))
                return false;
            group.push_back(Shape::Line(branch));
            return true;
        });
        if (const auto joined = Shape::UnionOf(group).MergedLines().LineParts(); !joined.empty())
            lines.push_back(std::ranges::max(joined, {}, &Shape::Length).Vertices());
    }
    return lines;
}

std::vector<Shape> CutIntoFaces(const Shape& covered, const std::vector<SourceAdjacency>& pairs,
                                double radius)
{
    const double grid = SeamTolerance(radius), sliver = std::pow(0.001 * radius, 2);
    std::vector<Shape> network{covered.Boundary().SnappedTo(grid)};
    for (const EastNorthLine& seam : JoinedSeams(pairs, grid))
        network.push_back(Shape::Line(ExtendPolylineEnds(seam, 0.65 * radius)).SnappedTo(grid));
    std::vector<Shape> faces;
    for (const Shape& enclosed : Shape::UnionOf(network).Polygonized().Parts())
        for (const Shape& face : enclosed.Intersection(covered).Parts())
            if (face.Area() > sliver)
                faces.push_back(face);
    Require(!faces.empty(), "全局接边线网没有形成有效分区面。");
    return faces;
}

std::vector<Shape> PolygonsWithSharedCorners(std::vector<EastNorthLine> outlines)
{
    std::vector<Shape> polygons;
    std::ranges::transform(WithSharedCorners(std::move(outlines)), std::back_inserter(polygons),
                           &Shape::Polygon);
    return polygons;
}

/// A face goes to the flight that covers most of it.
std::vector<Shape> ShareOutFaces(const std::vector<Shape>& faces,
                                 const std::vector<SourceCoverage>& sources)
{
    std::vector<std::vector<Shape>> owned(sources.size());
    for (const Shape& face : faces) {
        const auto owner = std::ranges::max_element(sources, {}, [&](const SourceCoverage& source) {
            return face.Intersection(source.area).Area();
        });
        owned[owner - sources.begin()].push_back(face);
    }
    std::vector<EastNorthLine> outlines;
    for (const auto& share : owned) {
        Require(!share.empty(),
                "全局分区后来源 " + sources[outlines.size()].sourceId + " 没有有效面。");
        outlines.push_back(Shape::UnionOf(share).OuterRing());
        Require(!outlines.back().empty(), "全局分区结果无法提取有效外环。");
    }
    return PolygonsWithSharedCorners(std::move(outlines));
}

std::vector<Shape> DivideBySeams(const std::vector<SourceCoverage>& sources,
                                 const JqShared::CancelCallback& canceled)
{
    std::vector<double> radii;
    std::ranges::transform(sources, std::back_inserter(radii), &SourceCoverage::radius);
    const double radius = JqAlgorithm::ComputeMedian(radii);
    Shape covered = CoverageUnion(sources, radius);

    auto pairs = FindAdjacentSources(sources);
    Require(!pairs.empty(), "来源覆盖之间没有可建立共享接边的相邻关系。");
    for (SourceAdjacency& pair : pairs) {
        JqShared::ThrowIfCanceled(canceled);
        pair.seam = pair.lateral ? BuildLateralSeam(pair, covered) : FitHandoverSeam(pair, covered);
    }
    const EastNorthLine junctions = LinkSeamJunctions(pairs, sources, covered);
    covered = CutJunctionSlits(covered, junctions, pairs, radius);
    for (SourceAdjacency& pair : pairs) {
        JqShared::ThrowIfCanceled(canceled);
        RefineSeamEnds(pair, covered, radius);
        BendSeamThroughLineEnds(pair);
        ClipCandidateSeam(pair, covered);
    }
    return ShareOutFaces(CutIntoFaces(covered, pairs, radius), sources);
}

/// All but a little.
bool KeepsItsLines(const SourceCoverage& source, const Shape& own)
{
    double flown = 0, kept = 0;
    for (const JqAlgorithm::SurveyLine& line : source.lines) {
        const Shape shape = Shape::Line(line.points);
        flown += shape.Length();
        kept += shape.Intersection(own).Length();
    }
    return kept >= 0.8 * flown;
}

/// Every flight keeps what no later one covers.
std::vector<Shape> DivideByTime(const std::vector<SourceCoverage>& sources)
{
    std::vector<EastNorthLine> outlines;
    for (const SourceCoverage& source : sources) {
        std::vector<Shape> later;
        for (const SourceCoverage& other : sources)
            if (std::pair(other.time, &other) > std::pair(source.time, &source))
                later.push_back(other.area);
        outlines.push_back(source.area.Difference(Shape::UnionOf(later)).OuterRing());
        Require(
            !outlines.back().empty(),
            "来源 " + source.sourceId +
                " 已被后飞的架次全部覆盖，请把它移出目录后重新识别。如果它才是后飞的，请在各航迹文件名中加上飞行时间，如 20240501093000。");
    }
    return PolygonsWithSharedCorners(std::move(outlines));
}

} // namespace

std::vector<Shape> ComputeGeneralizedBoundaries(const std::vector<SourceCoverage>& sources,
                                                const JqShared::CancelCallback& canceled)
{
    Require(sources.size() >= 2, "通用分界算法输入的来源集合不一致。");
    std::vector<Shape> polygons;
    std::string failure;
    if (JqShared::Attempt(&failure, [&] { polygons = DivideBySeams(sources, canceled); }) &&
        std::ranges::equal(sources, polygons, KeepsItsLines))
        return polygons;
    JqShared::ThrowIfCanceled(canceled);
    // No seams suit blocks that meet in a point, and some others.
    std::string covered;
    if (!JqShared::Attempt(&covered, [&] { polygons = DivideByTime(sources); }))
        Require(failure.empty(), covered);
    return polygons;
}

} // namespace DeVozIO

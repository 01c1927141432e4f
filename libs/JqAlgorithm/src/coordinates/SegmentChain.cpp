#include "coordinates/SegmentChain.h"

#include "Errors.h"
#include "coordinates/GaussKrugerProjector.h"
#include "coordinates/OnePointOneDirection.h"
#include "coordinates/ParameterSteps.h"

#include <algorithm>
#include <optional>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

using Points = std::vector<SegmentationPoint>;

std::optional<std::size_t> LastNamed(const Points& points, const std::string& name)
{
    const auto found =
        std::ranges::find(points.rbegin(), points.rend(), name, &SegmentationPoint::name);
    if (found == points.rend())
        return {};
    return points.rend() - found - 1;
}

UCoordinatePoint Projected(const GaussKrugerProjector& plane, const SegmentationPoint& point)
{
    return plane.Forward({point.latitude, point.longitude, point.height});
}

/// `label` names the segment in the sentences that this throws.
PlaneFitParameters Tie(const Points& points, const SegmentRow& row,
                       const GaussKrugerProjector& plane, const ChainedSegment& previous,
                       const std::string& label)
{
    Require(!row.basePoint.empty() && !row.directionPoint.empty(),
            label + " 缺少起算点或定向点，多段一点一方向计算已中止");
    const auto base = LastNamed(points, row.basePoint);
    const auto direction = LastNamed(points, row.directionPoint);
    Require(base && direction, label + " 起算点(" + row.basePoint + ")或定向点(" +
                                   row.directionPoint +
                                   ")未在数据中找到，多段一点一方向计算已中止");

    const auto hasResult = [&previous](std::size_t index) {
        return index >= previous.firstIndex && index - previous.firstIndex < previous.points.size();
    };
    std::optional<PlaneFitParameters> tie;
    if (hasResult(*base) && hasResult(*direction)) {
        tie = SolveOnePointOneDirection(
            {Projected(plane, points[*base]), Projected(plane, points[*direction])},
            {previous.points[*base - previous.firstIndex],
             previous.points[*direction - previous.firstIndex]});
    }
    Require(tie, label + " 起算点和定向点间距过小，多段一点一方向计算已中止");
    return *tie;
}

ChainedSegment NextSegment(const Points& points, const SegmentRow& row,
                           const std::vector<ChainedSegment>& before)
{
    const std::string label = "分段 " + std::to_string(before.size() + 1);
    const std::size_t first =
        std::ranges::find(points, row.firstName, &SegmentationPoint::name) - points.begin();
    const auto last = LastNamed(points, row.lastName);
    Require(last && first <= *last,
            label + " 找不到起止点范围\n多段一点一方向计算已中止，请先修正分段行");

    const GaussKrugerProjector plane(
        MakeGaussProjectionSettings(row.centralMeridian, row.projectionHeight));
    ChainedSegment segment{.firstIndex = first};
    if (!before.empty())
        segment.tie = Tie(points, row, plane, before.back(), label);
    const PlaneFitStep move(segment.tie, false);
    for (std::size_t index = first; index <= *last; ++index)
        segment.points.push_back(move.Apply(Projected(plane, points[index])));
    return segment;
}

} // namespace

std::vector<std::size_t> AssignPointsToSegments(const Points& points,
                                                const std::vector<SegmentRow>& segments)
{
    const std::size_t lastSegment = segments.size() - 1;
    std::vector<std::size_t> owners(points.size(), lastSegment);
    const std::size_t start =
        std::ranges::find(points, segments[0].firstName, &SegmentationPoint::name) - points.begin();
    std::size_t open = 0;
    for (std::size_t index = start; index < points.size() && open < lastSegment; ++index) {
        owners[index] = open;
        if (index > start && points[index].name == segments[open].lastName)
            ++open;
    }
    return owners;
}

std::vector<std::size_t> AssignPointsToPlanes(const std::vector<ProjectionPlane>& planes)
{
    std::vector<std::size_t> owners;
    for (std::size_t index = 0; index < planes.size(); ++index)
        owners.resize(planes[index].lastIndex + 1, index);
    return owners;
}

SegmentChainResult ChainSegments(const Points& points, const std::vector<SegmentRow>& segments)
{
    SegmentChainResult result;
    result.success = JqShared::Attempt(&result.message, [&] {
        for (const auto& row : segments)
            result.segments.push_back(NextSegment(points, row, result.segments));
    });
    return result;
}

void RequireOwnPlanes(const std::vector<SegmentationPoint>& points,
                      const std::vector<std::size_t>& owners,
                      const std::vector<SegmentRow>& segments)
{
    std::optional<GaussKrugerProjector> plane;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const SegmentRow& segment = segments[owners[i]];
        if (i == 0 || owners[i] != owners[i - 1])
            plane.emplace(
                MakeGaussProjectionSettings(segment.centralMeridian, segment.projectionHeight));
        (void)Projected(*plane, points[i]);
    }
}

} // namespace JqAlgorithm

#include "merge/SurveyLines.h"

#include "OrderStatistics.h"

#include <span>

namespace JqAlgorithm {
namespace {

/// The mean around the commonest axis.
std::optional<double> MainAxis(const std::vector<TrackMotion>& motions)
{
    const auto coarse = CommonestAxis(motions);
    AxisMean mean;
    for (const TrackMotion& motion : motions)
        if (coarse && motion.Follows(*coarse, 15))
            mean.Add(*motion.axis, motion.step);
    return mean.IsDefined() ? std::optional(mean.Axis()) : std::nullopt;
}

void AppendLinesOf(const Track& track, SurveyLines& lines)
{
    const auto motions = MotionsOf(track);
    const auto axis = MainAxis(motions);
    if (!axis)
        return;
    for (const auto& [first, last] : AlignedRuns(motions, *axis)) {
        SurveyLine line{.points = {track[first].at},
                        .startTime = track[first].time,
                        .endTime = track[last].time};
        for (std::size_t i = first + 1; i <= last; ++i) {
            line.points.push_back(track[i].at);
            line.pathLength += motions[i].step;
        }
        if (line.pathLength >= 100 &&
            track[first].at.DistanceTo(track[last].at) / line.pathLength >= 0.94)
            lines.push_back(std::move(line));
    }
}

double Component(EastNorth point, bool north)
{
    return north ? point.north : point.east;
}

/// Makes a k-d tree in place: each range's middle splits it.
void ArrangeAsTree(std::span<EastNorth> points, bool north)
{
    if (points.size() < 2)
        return;
    const std::size_t middle = points.size() / 2;
    std::ranges::nth_element(points, points.begin() + middle, {},
                             [&](EastNorth point) { return Component(point, north); });
    ArrangeAsTree(points.first(middle), !north);
    ArrangeAsTree(points.subspan(middle + 1), !north);
}

void LowerToNearest(std::span<const EastNorth> tree, bool north, EastNorth point, double& squared)
{
    if (tree.empty())
        return;
    const std::size_t middle = tree.size() / 2;
    const EastNorth apart = point - tree[middle];
    squared = std::min(squared, apart.Along(apart));
    const double beyond = Component(apart, north);
    const auto lower = tree.first(middle), upper = tree.subspan(middle + 1);
    LowerToNearest(beyond < 0 ? lower : upper, !north, point, squared);
    if (beyond * beyond < squared)
        LowerToNearest(beyond < 0 ? upper : lower, !north, point, squared);
}

} // namespace

void CutToLasTime(SourceTrajectory& trajectory, const GpsTimeRange& cloudTimes)
{
    constexpr double Margin = 5; // seconds, since a cloud's times may be known by samples
    for (const GpsTimeSpan& span : {cloudTimes.declared, cloudTimes.swapped}) {
        auto tracks = trajectory.tracks;
        for (Track& track : tracks)
            std::erase_if(track, [&](const TrackPoint& point) {
                return !span.Overlaps(point.time, point.time, Margin);
            });
        if (!std::ranges::all_of(tracks, &Track::empty)) {
            trajectory.tracks = std::move(tracks);
            return;
        }
    }
}

std::vector<SurveyLines> ExtractSurveyLines(const std::vector<SourceTrajectory>& trajectories,
                                            const JqShared::CancelCallback& canceled)
{
    std::vector<SurveyLines> lines;
    for (const SourceTrajectory& trajectory : trajectories) {
        lines.emplace_back();
        for (const Track& track : trajectory.tracks) {
            JqShared::ThrowIfCanceled(canceled);
            AppendLinesOf(track, lines.back());
        }
    }
    Require(!std::ranges::all_of(lines, &SurveyLines::empty),
            "未从航迹文件识别到可形成覆盖面的往返测线。");
    return lines;
}

void FilterLinesByLasTime(SurveyLines& lines, const GpsTimeRange& cloudTimes,
                          const std::string& sourceId)
{
    const auto outside = [](const GpsTimeSpan& span) {
        return [span](const SurveyLine& line) {
            return !span.Overlaps(line.startTime, line.endTime, 0.05);
        };
    };
    if (cloudTimes.declared.valid) {
        const bool swapped = std::ranges::count_if(lines, outside(cloudTimes.swapped)) <
                             std::ranges::count_if(lines, outside(cloudTimes.declared));
        std::erase_if(lines, outside(swapped ? cloudTimes.swapped : cloudTimes.declared));
    }
    Require(!lines.empty(), "来源 " + sourceId + " 没有 LAS 时间支持的有效测线。");
}

double EstimateSourceDirection(const SurveyLines& lines)
{
    AxisMean mean;
    for (const SurveyLine& line : lines)
        mean.Add(line.Direction(), line.pathLength);
    return mean.IsDefined() ? mean.Axis() : -1;
}

double MeasureScanWidth(EastNorthLine trajectory, const EastNorthLine& points)
{
    if (trajectory.empty() || points.empty())
        return 0;
    ArrangeAsTree(trajectory, false);
    std::vector<double> squares(points.size(), std::numeric_limits<double>::infinity());
    for (std::size_t i = 0; i < points.size(); ++i)
        LowerToNearest(trajectory, false, points[i], squares[i]);
    return std::sqrt(NthSmallest(squares, 0.95 * squares.size()));
}

} // namespace JqAlgorithm

#include "merge/SurveyLines.h"

#include "OrderStatistics.h"

#include <array>
#include <optional>
#include <span>

namespace JqAlgorithm {
namespace {

constexpr std::size_t HalfChord = 20; // samples to either side that give a heading
constexpr std::size_t LongestWobble = 30;

struct Motion {
    double step = 0; // from the sample before
    double axis = 0;
    bool moving = false;
};

std::vector<Motion> MotionsOf(const Track& track)
{
    std::vector<Motion> motions(track.size());
    for (std::size_t i = 1; i < track.size(); ++i) {
        motions[i].step = track[i].at.DistanceTo(track[i - 1].at);
        if (i >= HalfChord && i + HalfChord < track.size()) {
            motions[i].axis =
                AxisOf((track[i + HalfChord].at - track[i - HalfChord].at).Direction());
            motions[i].moving = motions[i].step > 0.08;
        }
    }
    return motions;
}

/// The mean around the 2° class in which the longest way was flown.
std::optional<double> MainAxis(const std::vector<Motion>& motions)
{
    constexpr double ClassWidth = std::numbers::pi / 90;
    std::array<double, 90> flown{};
    for (const Motion& motion : motions)
        if (motion.moving)
            flown[std::min(int(motion.axis / ClassWidth), 89)] += motion.step;
    const double coarse = (std::ranges::max_element(flown) - flown.begin() + 0.5) * ClassWidth;
    AxisMean mean;
    for (const Motion& motion : motions)
        if (motion.moving && AxialDifferenceDegrees(motion.axis, coarse) <= 15)
            mean.Add(motion.axis, motion.step);
    return mean.IsDefined() ? std::optional(mean.Axis()) : std::nullopt;
}

/// First and last sample of each stretch along the axis.
std::vector<std::pair<std::size_t, std::size_t>> AlignedRuns(const std::vector<Motion>& motions,
                                                             double axis)
{
    std::vector<std::pair<std::size_t, std::size_t>> runs;
    for (std::size_t i = 0; i < motions.size(); ++i) {
        if (!motions[i].moving || AxialDifferenceDegrees(motions[i].axis, axis) > 12)
            continue;
        if (runs.empty() || i - runs.back().second - 1 > LongestWobble)
            runs.emplace_back(i, i);
        runs.back().second = i;
    }
    return runs;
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
                          std::size_t sourceIndex)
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
    Require(!lines.empty(),
            "来源 " + std::to_string(sourceIndex) + " 没有 LAS 时间支持的有效测线。");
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

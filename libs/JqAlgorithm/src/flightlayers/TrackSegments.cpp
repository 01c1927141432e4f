#include "flightlayers/TrackSegments.h"

#include "OrderStatistics.h"

#include <tuple>

namespace JqAlgorithm {
namespace {

bool Continues(const Track& earlier, const Track& later)
{
    const double gap = later.front().time - earlier.back().time;
    return gap > 0 && gap <= 0.5 && earlier.back().at.DistanceTo(later.front().at) <= 50 * gap + 5;
}

bool Repeats(const Track& earlier, const Track& later)
{
    const double start = later.front().time, end = std::min(earlier.back().time, later.back().time);
    int agreeing = 0;
    for (int probe = 0; probe < 5 && start <= end; ++probe) {
        const double time = start + probe * 0.25 * (end - start);
        const auto a = InterpolateTrackPosition(time, earlier),
                   b = InterpolateTrackPosition(time, later);
        if (a && b && a->DistanceTo(*b) > 5)
            return false;
        agreeing += a && b;
    }
    return agreeing >= 3;
}

} // namespace

TrackSplit SplitTrackAtTimeGaps(const Track& track)
{
    TrackSplit split;
    std::vector<double> steps;
    for (std::size_t i = 1; i < track.size(); ++i)
        if (track[i].time > track[i - 1].time)
            steps.push_back(track[i].time - track[i - 1].time);
    if (!steps.empty())
        split.gapThreshold = std::max(split.gapThreshold, 8 * NthSmallest(steps, steps.size() / 2));
    for (std::size_t i = 0; i < track.size(); ++i) {
        if (const double step = i == 0 ? 0 : track[i].time - track[i - 1].time;
            !(step > 0 && step <= split.gapThreshold))
            split.segments.emplace_back();
        split.segments.back().push_back(track[i]);
    }
    return split;
}

std::vector<TrackSegmentGroup> StitchTrackSegments(std::vector<TrackSegmentGroup> groups)
{
    std::ranges::sort(groups, {}, [](const TrackSegmentGroup& group) {
        return std::tuple(group.points.front().time, group.points.back().time,
                          group.sourceFiles.front());
    });
    std::vector<TrackSegmentGroup> joined;
    for (TrackSegmentGroup& group : groups) {
        TrackSegmentGroup* last = joined.empty() ? nullptr : &joined.back();
        if (!last || std::ranges::count(last->sourceFiles, group.sourceFiles.front()) ||
            !(Continues(last->points, group.points) || Repeats(last->points, group.points))) {
            joined.push_back(std::move(group));
            continue;
        }
        const auto firstNew =
            std::ranges::upper_bound(group.points, last->points.back().time, {}, &TrackPoint::time);
        last->points.insert(last->points.end(), firstNew, group.points.end());
        last->sourceFiles.insert(last->sourceFiles.end(), group.sourceFiles.begin(),
                                 group.sourceFiles.end());
    }
    return joined;
}

std::optional<EastNorth> InterpolateTrackPosition(double time, const Track& track)
{
    if (track.empty())
        return {};
    const auto next = std::ranges::lower_bound(track, time, {}, &TrackPoint::time);
    const TrackPoint& before = next == track.begin() ? *next : next[-1];
    const TrackPoint& after = next == track.end() ? before : *next;
    if (!(std::abs(time - before.time) <= 0.25 && std::abs(after.time - time) <= 0.25))
        return {};
    return &before == &after ? before.at
                             : before.at + (after.at - before.at) *
                                               ((time - before.time) / (after.time - before.time));
}

} // namespace JqAlgorithm

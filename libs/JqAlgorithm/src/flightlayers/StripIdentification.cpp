#include "flightlayers/StripIdentification.h"

#include "AngleUnits.h"
#include "OrderStatistics.h"
#include "flightlayers/TrackSegments.h"
#include "gnss/GpsTime.h"
#include "trajectory/GpsWeekTime.h"

namespace JqAlgorithm {
namespace {

using JqDomain::FlightLayerStrip;

constexpr double ShortestStrip = 100;

double TravelDifference(double a, double b)
{
    return std::abs(std::remainder(a - b, 2 * std::numbers::pi));
}

/// A stretch of a track with its measures.
struct TrackRun {
    TrackRun(const Track& track, SampleRun run) : samples(run)
    {
        for (std::size_t i = run.first; i <= run.second; ++i) {
            points.push_back(track[i].at);
            centre = centre + track[i].at * (1.0 / (run.second - run.first + 1));
            pathLength += i > run.first ? track[i].at.DistanceTo(track[i - 1].at) : 0;
        }
        AxisMean spread;
        double variance = 0;
        for (const EastNorth point : points) {
            const double squared = std::pow(point.DistanceTo(centre), 2);
            spread.Add((point - centre).Direction(), squared);
            variance += squared;
        }
        linearity = variance > 0 ? (spread.doubled.Length() / variance + 1) / 2 : 0;
        principal = EastNorth::Towards(spread.Axis());
        if (Chord().Along(principal) < 0)
            principal = principal * -1;
    }

    EastNorth Chord() const { return points.back() - points.front(); }
    double ExtentAlong(EastNorth unit) const
    {
        const ValueSpan span = SpanAlong(points, unit);
        return span.high - span.low;
    }
    bool IsStraight() const
    {
        return ExtentAlong(principal) >= ShortestStrip && linearity >= 0.995;
    }

    SampleRun samples;
    EastNorthLine points;
    EastNorth centre;
    EastNorth principal; // in the direction of travel
    double linearity = 0;
    double pathLength = 0;
};

/// Over three samples to either side, which holds right up to a turn.
bool FollowsLocally(const Track& track, std::size_t i, double axis)
{
    const std::size_t from = std::max<std::size_t>(i, 3) - 3,
                      to = std::min(i + 3, track.size() - 1);
    const EastNorth chord = track[to].at - track[from].at;
    return chord.Length() > HoverStep * (to - from) &&
           AxialDifferenceDegrees(chord.Direction(), axis) <= 12;
}

std::vector<TrackRun> GrownRuns(const Track& track, double axis)
{
    std::vector<SampleRun> grown;
    for (auto [first, last] : AlignedRuns(MotionsOf(track), axis)) {
        while (first > 0 && FollowsLocally(track, first - 1, axis))
            --first;
        while (last + 1 < track.size() && FollowsLocally(track, last + 1, axis))
            ++last;
        if (grown.empty() || first > grown.back().second + 1)
            grown.emplace_back(first, last);
        grown.back().second = std::max(grown.back().second, last);
    }
    std::vector<TrackRun> runs;
    for (const SampleRun& run : grown)
        runs.emplace_back(track, run);
    return runs;
}

/// How far the pieces of one line may lie beside each other: about a third of the line spacing.
double SpacingTolerance(const std::vector<TrackRun>& runs, EastNorth axis)
{
    std::vector<double> spacings;
    const TrackRun* previous = nullptr;
    for (const TrackRun& run : runs) {
        if (!run.IsStraight())
            continue;
        if (previous && run.Chord().Along(previous->Chord()) <= 0)
            spacings.push_back(std::abs((run.centre - previous->centre).Across(axis)));
        previous = &run;
    }
    const double spacing = spacings.empty() ? 0 : NthSmallest(spacings, spacings.size() / 2);
    return spacing > 0 ? 0.35 * spacing : 10;
}

struct MergedTrackRun {
    SampleRun samples;
    double direction = 0; // of the last piece
    ValueSpan offsets;
    double alignedLength = 0;
    int runCount = 0;
};

std::vector<MergedTrackRun> MergePiecesOfLines(const std::vector<TrackRun>& runs, EastNorth axis,
                                               double tolerance)
{
    std::vector<MergedTrackRun> lines;
    for (const TrackRun& run : runs) {
        const double direction = run.Chord().Direction(), offset = run.centre.Across(axis);
        const auto fits = [&](const MergedTrackRun& line) {
            return TravelDifference(line.direction, direction) <= 12 * RadiansPerDegree &&
                   line.offsets.high - offset <= tolerance &&
                   offset - line.offsets.low <= tolerance;
        };
        if (lines.empty() || !fits(lines.back()))
            lines.push_back({run.samples});
        MergedTrackRun& line = lines.back();
        line = {{line.samples.first, run.samples.second},
                direction,
                {std::min(line.offsets.low, offset), std::max(line.offsets.high, offset)},
                line.alignedLength + run.pathLength,
                line.runCount + 1};
    }
    return lines;
}

std::optional<FlightLayerStrip> StripOf(const Track& track, const MergedTrackRun& line,
                                        double tolerance)
{
    const TrackRun whole(track, line.samples);
    const ValueSpan east = SpanAlong(whole.points, {1, 0}), north = SpanAlong(whole.points, {0, 1});
    FlightLayerStrip strip{.startGpsTime = track[line.samples.first].time,
                           .endGpsTime = track[line.samples.second].time,
                           .direction = whole.Chord().Direction(),
                           .length = whole.pathLength,
                           .extent = {east.low, east.high, north.low, north.high}};
    if (whole.pathLength < ShortestStrip)
        return {};
    if (whole.Chord().Length() / whole.pathLength >= 0.94)
        return strip;
    if (whole.IsStraight() && whole.ExtentAlong(whole.principal.Left()) <= tolerance) {
        strip.direction = whole.principal.Direction();
        strip.length = whole.ExtentAlong(whole.principal);
        return strip;
    }
    strip.length = line.alignedLength;
    return line.runCount > 1 && line.alignedLength >= ShortestStrip ? std::optional(strip)
                                                                    : std::nullopt;
}

/// The middle of the points' distances from where the drone was, if its times lack so many seconds.
double DistanceFromDrone(const std::vector<JqDomain::PointCloudPackagePoint>& cloud,
                         const std::vector<Track>& segments, double lacking)
{
    constexpr std::size_t PointsUsed = 2000;
    std::size_t count = 0;
    std::vector<double> distances;
    for (std::size_t i = 0; i < cloud.size(); i += cloud.size() / PointsUsed + 1) {
        const auto& point = cloud[i];
        if (!point.hasGpsTime)
            continue;
        ++count;
        const double time = UnwrapGpsTime(point.gpsTime, segments.front().front().time) - lacking;
        double nearest = INFINITY;
        for (const Track& track : segments)
            if (const auto drone = InterpolateTrackPosition(time, track))
                nearest = std::min(nearest, drone->DistanceTo({point.x, point.y}));
        if (std::isfinite(nearest))
            distances.push_back(nearest);
    }
    return distances.size() <= count / 2 ? INFINITY : MedianOf(std::move(distances));
}

} // namespace

std::vector<FlightLayerStrip> IdentifyTrajectoryStrips(const std::vector<Track>& segments,
                                                       const JqDomain::MapExtent& ground)
{
    std::vector<TrackMotion> motions;
    for (const Track& track : segments) {
        const auto all = MotionsOf(track);
        for (std::size_t i = 0; i < track.size(); ++i)
            if (ground.Contains(track[i].at.east, track[i].at.north))
                motions.push_back(all[i]);
    }
    Require(!motions.empty(),
            "航迹不在点云上方，请核对点云的坐标系。已转到地方坐标系的点云，请改用转换前的。");
    const auto axis = CommonestAxis(motions);
    Require(axis, "航迹中没有可用于识别航带的移动记录。");

    std::vector<FlightLayerStrip> strips;
    for (std::size_t segment = 0; segment < segments.size(); ++segment) {
        const auto runs = GrownRuns(segments[segment], *axis);
        const double tolerance = SpacingTolerance(runs, EastNorth::Towards(*axis));
        for (const MergedTrackRun& line :
             MergePiecesOfLines(runs, EastNorth::Towards(*axis), tolerance))
            if (const auto strip = StripOf(segments[segment], line, tolerance))
                strips.emplace_back(*strip).segmentIndex = segment;
    }
    Require(strips.size() >= 2, "至少需要从 SBET 航迹识别到两条有效航带。");
    std::ranges::sort(strips, {}, [](const FlightLayerStrip& strip) {
        return std::pair(strip.startGpsTime, strip.endGpsTime);
    });
    for (int index = 0; FlightLayerStrip & strip : strips)
        strip.index = index++;
    return strips;
}

int FindStripByTime(double time, const std::vector<FlightLayerStrip>& strips)
{
    const auto found = std::ranges::find_if(strips, [&](const FlightLayerStrip& strip) {
        return time >= strip.startGpsTime && time <= strip.endGpsTime;
    });
    return found == strips.end() ? -1 : found->index;
}

int FindStripOfPoint(double time, EastNorth place, const std::vector<FlightLayerStrip>& strips,
                     const std::vector<Track>& segments)
{
    int best = -1;
    double nearest = INFINITY;
    for (const FlightLayerStrip& strip : strips) {
        if (!ValueSpan{strip.startGpsTime, strip.endGpsTime}.Holds(time))
            continue;
        const auto drone = InterpolateTrackPosition(time, segments[strip.segmentIndex]);
        if (const double distance = drone ? drone->DistanceTo(place) : INFINITY;
            best < 0 || distance < nearest) {
            best = strip.index;
            nearest = distance;
        }
    }
    return best;
}

double UnwrapGpsTime(double time, double reference)
{
    return AlignToWeek(IsAdjustedTime(time) ? time + 1e9 : time, reference);
}

bool AreInUtc(const std::vector<Track>& segments,
              const std::vector<JqDomain::PointCloudPackagePoint>& cloud)
{
    return DistanceFromDrone(cloud, segments, JqDomain::Gnss::GpsMinusUtcSeconds) <
           DistanceFromDrone(cloud, segments, 0) / 2;
}

} // namespace JqAlgorithm

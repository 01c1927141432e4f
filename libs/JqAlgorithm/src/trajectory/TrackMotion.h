#pragma once

#include "trajectory/EastNorth.h"

#include <optional>

// Where a drone flies straight.
namespace JqAlgorithm {

struct TrackPoint {
    double time = 0; // of the GPS week
    EastNorth at;
    double height = 0;
    double roll = 0; // radians
    double pitch = 0;
    double heading = 0;
};

/// What a track is thinned to. Every count of samples below stands for a time at this rate; tracks
/// that were recorded more slowly are kept whole, and their counts last a little longer.
inline constexpr double TrackSamplesPerSecond = 20;

/// Of one SBET file.
using Track = std::vector<TrackPoint>;

/// All tracks that belong to one cloud.
struct SourceTrajectory {
    std::vector<Track> tracks;  // the earliest first
    double acquisitionTime = 0; // seconds since 1970
};

/// A shorter step from one sample to the next counts as hovering: 1.6 m/s.
inline constexpr double HoverStep = 1.6 / TrackSamplesPerSecond;

struct TrackMotion {
    double step = 0;            // from the sample before
    std::optional<double> axis; // over a second to either side; none when hovering or near an end

    bool Follows(double other, double degrees) const
    {
        return axis && AxialDifferenceDegrees(*axis, other) <= degrees;
    }
};

/// The first and the last sample of a stretch.
using SampleRun = std::pair<std::size_t, std::size_t>;

std::vector<TrackMotion> MotionsOf(const Track& track);

/// To 2°, the axis around which the longest way was flown.
std::optional<double> CommonestAxis(const std::vector<TrackMotion>& motions);

/// The stretches within 12° of the axis; a wobble of up to 1.5 s doesn't end one.
std::vector<SampleRun> AlignedRuns(const std::vector<TrackMotion>& motions, double axis);

} // namespace JqAlgorithm

#pragma once

#include "trajectory/TrackMotion.h"

// A sortie's files may have breaks and may overlap; strips are looked for in unbroken pieces.
namespace JqAlgorithm {

struct TrackSplit {
    std::vector<Track> segments;
    double gapThreshold = 0.5; // seconds: eight usual steps, and no less than this
};

TrackSplit SplitTrackAtTimeGaps(const Track& track);

struct TrackSegmentGroup {
    Track points; // not empty
    std::vector<int> sourceFiles;
    int sourcePart = -1;
};

/// In order of time; pieces of different files that continue or repeat each other become one.
std::vector<TrackSegmentGroup> StitchTrackSegments(std::vector<TrackSegmentGroup> groups);

/// Nothing when a sample that it needs is more than 0.25 s away.
std::optional<EastNorth> InterpolateTrackPosition(double time, const Track& track);

} // namespace JqAlgorithm

#pragma once

#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// Metres around a place that tell where its ground is.
inline constexpr double GroundReach = 25;

struct GroundFilterParameters {
    int maxRadius = 50;            // of the largest window, in pixels
    double slope = 0.3;            // the steepest ground expected, as a rise per metre
    double initialThreshold = 0.5; // metres that ground may stand out at any window size
};

/// Gives each invalid cell the height of the nearest valid one. False when none is valid.
bool FillDsmGaps(HeightGrid& heights, const MaskGrid& valid,
                 const JqShared::CancelCallback& canceled = {});

/// The ground under a surface without gaps, by openings with growing windows. It lies nowhere
/// deeper than the last window's threshold, which caps the heights of objects. Beyond the edges the
/// ground goes on, so that a slope doesn't end in an object there.
HeightGrid ProgressiveMorphologicalFilter(const GroundFilterParameters& parameters,
                                          const HeightGrid& surface, double pixelSize,
                                          const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

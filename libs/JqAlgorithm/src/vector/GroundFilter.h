#pragma once

#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// Metres around a place that tell where its ground is.
inline constexpr double GroundReach = 25;

struct GroundFilterParameters {
    int maxRadius = 50;            // of the largest window, in pixels
    double slope = 0.3;            // the steepest ground expected, as a rise per metre
    double initialThreshold = 0.5; // metres that ground may stand out at any window size
    int cellsAtOnce = 200'000'000; // a larger surface is filtered in strips, to spare memory
};

/// Gives each invalid cell the height of the nearest valid one. False when none is valid.
bool FillDsmGaps(HeightGrid& heights, const MaskGrid& valid,
                 const JqShared::CancelCallback& canceled = {});

/// Replaces the heights of a surface without gaps by those above its ground, which openings with
/// growing windows find. It lies nowhere deeper than the last window's threshold, which caps the
/// heights of objects. Beyond the edges the ground goes on, so that a slope doesn't end in an
/// object there.
///
/// Before each strip of rows is replaced, `visit(first row, heights above ground)` can still see
/// its surface and `maxRadius` rows on either side.
void LevelGround(HeightGrid& surface, const GroundFilterParameters& parameters, double pixelSize,
                 const std::function<void(int, const HeightGrid&)>& visit,
                 const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm

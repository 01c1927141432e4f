#pragma once

#include "raster/RasterTransformRun.h"

namespace DeVozIO {

/// In a surface model that doesn't mark its holes, they'd be moved and mixed with the ground beside
/// them, and ground that the warp doesn't find would lie at 0. Where other deep cells may be a
/// sea's or the rims of resampled holes, nothing is marked: readers would then take them all for
/// ground.
void TagHoles(RasterTransformRun& run, GDALDataType outputType);

} // namespace DeVozIO

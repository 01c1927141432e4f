#pragma once

#include "raster/GeoTiffWriter.h"

namespace DeVozIO {

inline constexpr char WarpProgressText[] = "正在重采样到目标坐标网格";

/// The run's source, resampled onto its output grid for a change of meridian: bilinearly, or by
/// nearest neighbour when it has a colour table. Positions are right to 0.01 pixel. Cells outside
/// the source are nodata when every band has such a value, else 0. Uses all cores; the run must
/// outlive it.
RowSource WarpToTargetGrid(const RasterTransformRun& run, GDALDataType type);

} // namespace DeVozIO

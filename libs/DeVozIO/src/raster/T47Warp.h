#pragma once

#include "raster/GeoTiffWriter.h"

namespace DeVozIO {

inline constexpr char WarpProgressText[] = "正在重采样到目标坐标网格";

/// A raster on the run's source grid, resampled onto its output grid for a change of plane:
/// bilinearly, or by nearest neighbour when it has a colour table. Positions are right to 0.01
/// pixel. Cells outside the source are nodata when every band has such a value, else 0. Uses all
/// cores; the arguments must outlive it.
RowSource WarpToTargetGrid(GDALDataset& source, const RasterPlacement& placement,
                           GDALDataType type);

} // namespace DeVozIO

#pragma once

#include "raster/RasterTransformRun.h"

// The four ways to write the raster of a run. Each writes it to `path`, a temporary name, with the
// output georeference, resampled when the meridian changes.
namespace DeVozIO {

/// GeoTIFF with the source's bands and type.
void WriteOrthophoto(RasterTransformRun& run, const QString& path);

/// The same, with every height but nodata sent through the set's height model. Whole numbers become
/// floats.
void WriteElevation(RasterTransformRun& run, const QString& path);

/// One band of 8 bits: grey, or a palette of 256 colours.
void WritePng(RasterTransformRun& run, const QString& path);

/// Grey or RGB, from 8 bits.
void WriteJpeg(RasterTransformRun& run, const QString& path);

} // namespace DeVozIO

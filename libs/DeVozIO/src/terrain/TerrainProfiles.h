#pragma once

#include "terrain/TerrainConversionRun.h"

// What a terrain conversion makes of a source that has passed its inspection. Each ends the run,
// and replaces the target only by a finished file.
namespace DeVozIO {

/// Tiles in degrees, for the globe.
void ConvertToTilePackage(TerrainConversionRun& run);

/// A tiled GeoTIFF with the source's own pixels, compared with them before it is put in place.
void ConvertToLosslessDsm(TerrainConversionRun& run);

/// A tiled GeoTIFF with half as many pixels each way, in steps of at least a centimetre.
void ConvertToDisplayDsm(TerrainConversionRun& run);

} // namespace DeVozIO

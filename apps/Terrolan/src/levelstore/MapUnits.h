#pragma once

#include "raster/RasterGeometry.h"

#include <string>

namespace Terrolan {

/// Throws the user's text for a raster in degrees: in the two map views, which measure in metres,
/// it would be a speck. `system` is its coordinate system as the file writes it, or empty.
void RequireMetres(const std::string& system, const JqDomain::GeoTransform& place, int width,
                   int height);

} // namespace Terrolan

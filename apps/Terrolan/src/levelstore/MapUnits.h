#pragma once

#include "raster/RasterGeometry.h"

#include <string>

namespace Terrolan {

/// For the user, about a picture that no map knows where to put.
inline constexpr char WithoutPlace[] =
    "影像没有坐标信息：请把同名的坐标文件（.tfw）放在它旁边再打开";

/// Throws the user's text for a raster in degrees: in the two map views, which measure in metres,
/// it would be a speck. `system` is its coordinate system as the file writes it, or empty.
void RequireMetres(const std::string& system, const JqDomain::GeoTransform& place, int width,
                   int height);

} // namespace Terrolan

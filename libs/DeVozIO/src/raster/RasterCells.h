#pragma once

#include <string>

namespace DeVozIO {

/// What the cells of a raster hold. Only colours are certain.
enum class RasterCells { Colours, LikelyColours, LikelyHeights, Unknown };

/// By its bands and their type. Unknown for a file that isn't read.
RasterCells GuessRasterCells(const std::string& path);

} // namespace DeVozIO

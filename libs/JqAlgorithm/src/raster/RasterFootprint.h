#pragma once

#include "raster/RasterGeometry.h"

#include <optional>

// Between the map and the pixels of a raster whose grid may be turned, as in a frame along the axes
// of a building.
namespace JqAlgorithm {

/// The lengths of a pixel's sides on the map, along its row and along its column.
JqDomain::RasterPoint PixelSides(const JqDomain::GeoTransform& place);
/// False for a grid whose pixels have no area; it leads nowhere.
bool CoversGround(const JqDomain::GeoTransform& place);

/// Whether a raster lies in degrees, as far as its own numbers tell.
std::optional<bool> LiesInDegrees(const JqDomain::GeoTransform& place, int width, int height);

/// Column and row, counted from the outer corner of the first pixel.
JqDomain::RasterPoint PixelAt(const JqDomain::GeoTransform& place, double east, double north);

/// The box on the map around a window.
JqDomain::MapExtent GroundAround(const JqDomain::GeoTransform& place,
                                 const JqDomain::PixelWindow& window);
/// The box of columns and rows around a piece of ground; it may reach beyond the raster.
JqDomain::MapExtent PixelsAround(const JqDomain::GeoTransform& place,
                                 const JqDomain::MapExtent& ground);

/// The place of a window that was resampled to `width` x `height`.
JqDomain::GeoTransform PlaceOfSamples(const JqDomain::GeoTransform& place,
                                      const JqDomain::PixelWindow& window, int width, int height);

} // namespace JqAlgorithm

#pragma once

#include "raster/RasterGeometry.h"

// Between the map and the pixels of a raster whose grid may be turned a little.
namespace JqAlgorithm {

/// Whether no axis of the grid is turned by more than 3°. That covers the results of a change of
/// meridian, as Drusket writes them; the views draw such rasters in their true place.
bool IsNearlyUpright(const JqDomain::GeoTransform& place);
/// Throws the user's text for any other.
void RequireNearlyUpright(const JqDomain::GeoTransform& place);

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

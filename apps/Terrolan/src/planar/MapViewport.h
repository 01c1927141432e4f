#pragma once

#include "raster/RasterGeometry.h"

namespace Terrolan {

/// X is east.
using MapExtent = JqDomain::RasterExtent;

/// The part of the map that a window shows, and the window's size in device pixels.
struct MapViewport {
    MapExtent extent;
    int width = 0;
    int height = 0;

    bool isValid() const
    {
        return width > 0 && height > 0 && extent.minX < extent.maxX && extent.minY < extent.maxY;
    }

    /// Map units along one pixel.
    double resolutionX() const { return (extent.maxX - extent.minX) / width; }
    double resolutionY() const { return (extent.maxY - extent.minY) / height; }

    bool operator==(const MapViewport&) const = default;
};

} // namespace Terrolan

#pragma once

#include "raster/RasterGeometry.h"

namespace Terrolan {

using JqDomain::MapExtent;

/// The part of the map that a window shows, and the window's size in device pixels.
struct MapViewport {
    MapExtent extent;
    int width = 0;
    int height = 0;

    bool isValid() const { return width > 0 && height > 0 && extent.HasArea(); }

    /// Map units along one pixel.
    double resolutionX() const { return extent.Width() / width; }
    double resolutionY() const { return extent.Height() / height; }

    bool operator==(const MapViewport&) const = default;
};

} // namespace Terrolan

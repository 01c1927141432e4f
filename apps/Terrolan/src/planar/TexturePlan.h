#pragma once

#include "planar/MapViewport.h"

#include <optional>
#include <vector>

// Which window of which level a raster layer reads for a view.
namespace Terrolan {

/// One resolution of a raster.
struct RasterLevel {
    int index = -1; ///< as its source counts
    int width = 0;
    int height = 0;
    double originX = 0; ///< the outer corner of the first pixel
    double originY = 0;
    double pixelSizeX = 1;
    double pixelSizeY = -1; ///< negative for north-up
    double eastPerRow = 0;  ///< these two are 0 unless the grid is turned
    double northPerColumn = 0;

    JqDomain::GeoTransform place() const;
    /// Map units along the longer side of a pixel.
    double pixelSize() const;
    JqDomain::PixelWindow whole() const { return {0, 0, width, height}; }
    MapExtent extentOf(const JqDomain::PixelWindow& window) const;
    /// The pixels that the extent touches; nothing beside the raster.
    std::optional<JqDomain::PixelWindow> windowOf(const MapExtent& extent) const;

    bool operator==(const RasterLevel&) const = default;
};

/// The finest first; never empty.
using RasterLevels = std::vector<RasterLevel>;

/// A texture of `width` x `height` texels that shows a window of a level.
struct TexturePlan {
    RasterLevel level;
    JqDomain::PixelWindow window;
    int width = 0;
    int height = 0;
    bool coarse = false; ///< the picture of the whole raster that lies underneath

    MapExtent extent() const { return level.extentOf(window); }
    /// Of the texels.
    JqDomain::GeoTransform place() const;
    /// Map units along the longer side of a texel.
    double texelSize() const;
    /// Whether it holds all of the raster that lies in the extent.
    bool covers(const MapExtent& extent) const;
    /// Whether its texels are as small as the view's pixels, or smaller.
    bool isFineEnough(const MapViewport& view) const;
    /// Whether reading `wanted` would show the view no better.
    bool makesNeedless(const TexturePlan& wanted, const MapViewport& view) const;

    bool operator==(const TexturePlan&) const = default;
};

/// The whole raster in at most `side` texels a side.
TexturePlan PlanCoarseTexture(const RasterLevels& levels, int side);
/// The same, one texel for each pixel of the finest level that fits. Nothing when none does.
std::optional<TexturePlan> PlanCoarseTiles(const RasterLevels& levels, int side);

/// The view, with a margin where the texture has room for one. Pixels that the view can't tell
/// apart are averaged. Nothing when the view lies beside the raster.
std::optional<TexturePlan> PlanWindowTexture(const RasterLevels& levels, const MapViewport& view);

/// The whole tiles under the view, one texel for each pixel.
std::optional<TexturePlan> PlanTileTexture(const RasterLevels& levels, const MapViewport& view,
                                           int tileSize);

} // namespace Terrolan

#pragma once

#include <osg/Vec4ub>

#include <cstdint>
#include <span>
#include <vector>

// Soft seams between rasters.
namespace Terrolan {

/// The borders of a window that are those of the raster.
struct RasterEdges {
    bool left = false;
    bool right = false;
    bool top = false;
    bool bottom = false;
};

/// For each cell, the steps along rows and columns to the nearest invalid one or across one of the
/// `edges`, but at most `most`.
std::vector<int> DistancesToHoles(std::span<const std::uint8_t> validity, int columns, int rows,
                                  int most, const RasterEdges& edges = {});

/// Gives transparent texels the colour of the picture beside them, and leaves them transparent.
/// Else a smooth texture has a dark rim around its holes.
void ExtendColours(std::span<osg::Vec4ub> texels, int columns, int rows);

/// From 0 to 1 as `t` does, without a kink at either end.
template <class Number>
Number SmoothStep(Number t)
{
    return t * t * (3 - 2 * t);
}

} // namespace Terrolan

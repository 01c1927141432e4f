#pragma once

#include "levelstore/ElevationSamples.h"
#include "raster/RasterGeometry.h"
#include "view/Feathering.h"

#include <osg/Image>
#include <osg/Vec4ub>

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Heights become texture images. Any thread may call these.
namespace Terrolan {

struct ElevationRange {
    double minimum = 0;
    double maximum = 255;
};

/// The lowest and highest of the valid samples that it was given.
class RangeFinder {
public:
    void add(std::span<const float> stored, const ElevationCoding& coding);
    /// Nothing unless so many samples were valid and they differ by more than `minSpread`.
    std::optional<ElevationRange> range(std::size_t minSamples = 2, double minSpread = 0) const;

private:
    ElevationRange m_range{HUGE_VAL, -HUGE_VAL};
    std::size_t m_count = 0;
};

/// RGBA bytes that are yet to be filled; row 0 is the window's first row.
osg::ref_ptr<osg::Image> MakeTextureImage(int width, int height);
std::span<osg::Vec4ub> TexelsOf(osg::Image& image);

/// Takes one sample for each texel. Colours by height, shaded by slope; no-data and height 0 are
/// transparent. `place` is that of the texels.
void ComposeRelief(osg::Image& image, std::span<const float> stored, const ElevationCoding& coding,
                   const ElevationRange& range, const JqDomain::GeoTransform& place);
/// Fades in over so many texels from these edges and from transparent texels.
void FeatherDsmAlpha(osg::Image& image, int featherWidth, const RasterEdges& edges);

} // namespace Terrolan

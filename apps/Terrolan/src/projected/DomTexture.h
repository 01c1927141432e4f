#pragma once

#include "projected/ImageLayerEntry.h"

#include <QStringList>

namespace Terrolan {

struct DomTexture {
    /// Null when no layer gave a texel, or the work was cancelled.
    osg::ref_ptr<osg::Texture2D> texture;
    /// What it covers: the extent asked for, widened to whole texels.
    MapExtent extent;
    std::vector<std::size_t> contributors; ///< places in the layer list
    QStringList problems;                  ///< why layers were left out
};

/// Merges the visible orthophotos into one texture, with soft seams. It is as sharp as the finest
/// of them, or as a screen whose pixels cover `unitsPerPixel` on the map. Any thread may call it.
/// Decoded .jdom tiles stay in a cache of 256 MiB for the next call.
DomTexture ComposeDomTexture(const ImageLayers& layers, const MapExtent& extent,
                             double unitsPerPixel, const std::atomic<bool>* cancel = nullptr);

} // namespace Terrolan

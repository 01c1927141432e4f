#pragma once

#include "projected/ImageLayerEntry.h"

namespace Terrolan {

/// Reads a whole DSM at once, to at most 512 x 512 nodes, and gives the layer that mesh and its
/// heights. A raster without usable heights gets a plane with its picture at the reference height.
void AddStandInSurface(ImageLayerEntry& layer, double referenceHeight);

} // namespace Terrolan

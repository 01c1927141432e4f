#pragma once

#include "projected/ImageLayerEntry.h"

namespace Terrolan {

/// The ground of the visible DSMs, taken together where they touch or lie close to each other. A
/// coarse surface of each site keeps its detail however far away the next one is.
std::vector<MapExtent> FindGroundSites(const ImageLayers& layers);

} // namespace Terrolan

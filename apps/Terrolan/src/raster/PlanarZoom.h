#pragma once

#include "planar/MapViewport.h"

class QString;

namespace Terrolan {

struct WorkbenchContext;

/// Brings the planar view to the front, fits the extent of the layer of that label, and logs it.
void ZoomToPlanarLayer(WorkbenchContext& context, const MapExtent& extent, const QString& label);

/// After a load: fits all rasters and models, or only the new layer where the others lie so far off
/// that it would be a speck. The log then says so.
void ShowLoadedPlanarLayer(WorkbenchContext& context, const MapExtent& extent,
                           const QString& label);

} // namespace Terrolan

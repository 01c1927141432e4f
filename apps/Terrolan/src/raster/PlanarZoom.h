#pragma once

#include "planar/MapViewport.h"

class QString;

namespace Terrolan {

struct WorkbenchContext;

/// Whether a view of all layers would hardly show this one, since others lie so far off.
bool IsSpeckIn(const MapExtent& all, const MapExtent& layer);

/// Brings the planar view to the front, fits the extent of the layer of that label, and logs it.
void ZoomToPlanarLayer(WorkbenchContext& context, const MapExtent& extent, const QString& label);

/// After a load: fits all rasters and models, or only the new layer where it would be a speck among
/// them. The log then says so.
void ShowLoadedPlanarLayer(WorkbenchContext& context, const MapExtent& extent,
                           const QString& label);

} // namespace Terrolan

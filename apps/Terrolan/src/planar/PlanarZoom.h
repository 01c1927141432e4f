#pragma once

#include "planar/MapViewport.h"

class QString;

namespace Terrolan {

struct WorkbenchContext;

/// Brings the planar view to the front, fits the extent of the layer of that label, and logs it.
void ZoomToPlanarLayer(WorkbenchContext& context, const MapExtent& extent, const QString& label);

} // namespace Terrolan

#pragma once

#include "vector/KmlRecords.h"
#include "vector/PolylineGeometry.h"

// The projected view shows vertices without a height on the ground that lies there. So place them
// anew whenever a layer of that view has come, gone or changed, when a model's finer tiles come,
// and when the heights of many vertices have been read.
namespace Terrolan {

class Projected3DWidget;

/// A vertex at the height 0 has none. Beside the ground a line goes on as high as it leaves it.
void PlaceOnGround(JqAlgorithm::Polyline& line, const Projected3DWidget& view);

/// The same by each feature's altitude mode. Lines on the ground follow it between their vertices,
/// too.
void PlaceOnGround(std::vector<JqDomain::KmlFeature>& features, Projected3DWidget& view);

/// Those of features on the ground.
void DropMeaninglessHeights(std::vector<JqDomain::KmlFeature>& features);

} // namespace Terrolan

#pragma once

#include "vector/PolylineGeometry.h"

namespace JqAlgorithm {

/// Gives a simplified, closed outline right angles along its main direction; `contour` is the
/// traced boundary that it was simplified from. An outline without a main direction, or one that
/// squaring would distort, comes back unchanged.
Polyline RegularizeOutline(PolylineView simplified, PolylineView contour);

} // namespace JqAlgorithm

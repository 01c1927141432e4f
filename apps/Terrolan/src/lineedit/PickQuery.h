#pragma once

#include "CoordinatePoint.h"

#include <QPointF>

#include <optional>

namespace Terrolan {

class ViewArea;

/// The place under the cursor, and how far from it a line still counts as hit.
struct PickQuery {
    JqDomain::CoordinatePoint point;
    double tolerance = 0;
    bool isOnSurface = false; ///< of the projected view, which gave the point its height
};

/// Ten pixels in map units, but at least 0.5.
double PickTolerance(double unitsPerPixel);

/// `position` is in the planar view's pixels. Nothing while that view has no size.
std::optional<PickQuery> BuildPlanarPickQuery(const ViewArea& views, QPointF position,
                                              double height = 0);

} // namespace Terrolan

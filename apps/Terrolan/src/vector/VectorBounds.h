#pragma once

#include "CoordinatePoint.h"
#include "view/ViewKind.h"

#include <osg/BoundingBox>

#include <span>

// From vertices to a view that shows them.
namespace Terrolan {

class ViewArea;

/// Vertices that aren't finite are left out.
void ExpandBounds(osg::BoundingBoxd& box, std::span<const JqDomain::CoordinatePoint> vertices);

/// On every side by that share of the box's extent, but at least by `minimum`.
osg::BoundingBoxd WidenedBounds(const osg::BoundingBoxd& box, double share, double minimum);

/// For the planar and the projected view. Whatever follows that camera hears of it.
void ZoomMapViewTo(ViewArea& views, ViewKind view, const osg::BoundingBoxd& box);

} // namespace Terrolan

#pragma once

#include "MapExtent.h"

#include <osg/BoundingBox>
#include <osg/Transform>

namespace Terrolan {

/// The box seen from above.
inline JqDomain::MapExtent PlanOf(const osg::BoundingBoxd& box)
{
    return {box.xMin(), box.xMax(), box.yMin(), box.yMax()};
}

/// For a transform that puts its children at map coordinates. Bounding spheres are floats, with
/// steps of up to 4 m there, so small things would be culled and missed by picks. This widens the
/// transform's sphere by what the rounding may cost.
void WidenBoundForMapCoordinates(osg::Transform& transform);

} // namespace Terrolan

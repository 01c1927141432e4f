#include "vector/VectorBounds.h"

#include "planar/OsgPlanarWidget.h"
#include "projected/Projected3DWidget.h"
#include "shell/ViewArea.h"
#include "view/MapBounds.h"

namespace Terrolan {

void ExpandBounds(osg::BoundingBoxd& box, std::span<const JqDomain::CoordinatePoint> vertices)
{
    for (const auto& vertex : vertices)
        if (vertex.IsFinite())
            box.expandBy(vertex.x, vertex.y, vertex.z);
}

osg::BoundingBoxd WidenedBounds(const osg::BoundingBoxd& box, double share, double minimum)
{
    osg::Vec3d margin;
    for (int axis = 0; axis < 3; ++axis)
        margin[axis] = std::max(share * (box._max[axis] - box._min[axis]), minimum);
    return {box._min - margin, box._max + margin};
}

void ZoomMapViewTo(ViewArea& views, ViewKind view, const osg::BoundingBoxd& box)
{
    if (view == ViewKind::Planar)
        views.view<OsgPlanarWidget>().zoomToExtent(PlanOf(box));
    else
        views.view<Projected3DWidget>().zoomToBounds(box);
    views.window(view)->update();
    views.reportCameraMoved(view);
}

} // namespace Terrolan

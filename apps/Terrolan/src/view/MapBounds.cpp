#include "view/MapBounds.h"

#include <limits>

namespace Terrolan {

namespace {

struct WidenedBound : osg::Node::ComputeBoundingSphereCallback {
    osg::BoundingSphere computeBound(const osg::Node& node) const override
    {
        osg::BoundingSphere sphere = node.computeBound();
        if (sphere.valid())
            sphere.radius() += 2 * std::numeric_limits<float>::epsilon() * sphere.center().length();
        return sphere;
    }
};

} // namespace

void WidenBoundForMapCoordinates(osg::Transform& transform)
{
    transform.setComputeBoundingSphereCallback(new WidenedBound);
}

} // namespace Terrolan

#include "projected/ViewRay.h"

#include <osgUtil/LineSegmentIntersector>

#include <cmath>

namespace Terrolan {

namespace {

constexpr double Reach = 1e8;

bool IsFinite(const osg::Vec3d& point)
{
    return std::isfinite(point.x()) && std::isfinite(point.y()) && std::isfinite(point.z());
}

} // namespace

ViewRay ViewRay::through(const osg::Matrixd& view, const osg::Matrixd& projection, double x,
                         double y)
{
    const osg::Matrixd eyeToMap = osg::Matrixd::inverse(view);
    const osg::Vec3d step((x + projection(2, 0)) / projection(0, 0),
                          (y + projection(2, 1)) / projection(1, 1), -1);
    return {eyeToMap.getTrans(), osg::Matrixd::transform3x3(step, eyeToMap)};
}

std::optional<osg::Vec3d> ViewRay::atHeight(double height) const
{
    if (std::abs(step.z()) <= 1e-12)
        return {};
    const double depth = (height - origin.z()) / step.z();
    const osg::Vec3d point(at(depth).x(), at(depth).y(), height);
    if (depth < 0 || !IsFinite(point))
        return {};
    return point;
}

std::optional<osg::Vec3d> ViewRay::firstHit(osg::Node& scene, Ground ground) const
{
    if (!IsFinite(origin) || !IsFinite(step))
        return {};
    // A ray exactly along the edge between two triangles can miss both; the one beside it can't.
    for (const osg::Vec3d& aside : {osg::Vec3d(), osg::Vec3d(1.3e-4, 0.7e-4, 0.3e-4)}) {
        const osg::ref_ptr segment =
            new osgUtil::LineSegmentIntersector(origin + aside, at(Reach) + aside);
        osgUtil::IntersectionVisitor visitor(segment);
        visitor.setTraversalMask(GroundBit);
        visitor.setNodeMaskOverride(ground == Ground::Loaded ? GroundBit : 0);
        scene.accept(visitor);
        if (!segment->containsIntersections())
            continue;
        // The hit itself is stored in floats; its place along the ray is a double.
        const osg::Vec3d point = at(Reach * segment->getFirstIntersection().ratio);
        return IsFinite(point) ? std::optional(point) : std::nullopt;
    }
    return {};
}

} // namespace Terrolan

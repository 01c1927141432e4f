#include "camera/GlobeCamera.h"

#include "tiles/Terrain.h"
#include "tiles/TileMesh.h"

#include <osgUtil/LineSegmentIntersector>

namespace Globe {

namespace {

double FarthestInSight(const osg::Camera& camera)
{
    const auto eye = ToGeographic(camera.getInverseViewMatrix().getTrans());
    return HorizonDistance(eye ? eye->height : 0) + HorizonDistance(HighestGround);
}

class HorizonClamp : public osg::CullSettings::ClampProjectionMatrixCallback {
public:
    explicit HorizonClamp(const osg::Camera& camera) : m_camera(camera) {}

    bool clampProjectionMatrixImplementation(osg::Matrixf& projection, double& near,
                                             double& far) const override
    {
        return clamp(projection, near, far);
    }

    bool clampProjectionMatrixImplementation(osg::Matrixd& projection, double& near,
                                             double& far) const override
    {
        return clamp(projection, near, far);
    }

private:
    template <class Matrix>
    bool clamp(Matrix& projection, double& near, double& far) const
    {
        if (far < near || far <= 0)
            return false;
        far = std::min(far * 1.02, FarthestInSight(m_camera));
        near = std::clamp(near * 0.95, far * m_camera.getNearFarRatio(), far * 0.9);
        projection(2, 2) = -(far + near) / (far - near);
        projection(3, 2) = -2 * far * near / (far - near);
        return true;
    }

    const osg::Camera& m_camera;
};

} // namespace

void LimitDepthToHorizon(osg::Camera& camera)
{
    camera.setClampProjectionMatrixCallback(new HorizonClamp(camera));
}

std::optional<GeoPoint> PickAlong(osg::Node& scene, const osg::Vec3d& from, const osg::Vec3d& to)
{
    osg::ref_ptr line = new osgUtil::LineSegmentIntersector(from, to);
    line->setPrecisionHint(osgUtil::Intersector::USE_DOUBLE_CALCULATIONS);
    osgUtil::IntersectionVisitor visitor(line);
    visitor.setTraversalMask(PickMask);
    scene.accept(visitor);
    if (!line->containsIntersections())
        return std::nullopt;

    const auto hit = line->getFirstIntersection();
    auto point = ToGeographic(hit.getWorldIntersectPoint());
    // Seen from afar, flat triangles cut hundreds of metres below the round ground they stand for,
    // and smooth the hills away.
    for (const osg::Node* node : hit.nodePath)
        if (const auto* terrain = dynamic_cast<const Terrain*>(node); terrain && point)
            point->height = terrain->exactHeightAt(point->longitude, point->latitude);
    return point;
}

std::optional<GeoPoint> PickAt(osg::Camera& camera, double x, double y)
{
    if (camera.getNumChildren() == 0)
        return std::nullopt;
    const osg::Matrixd& projection = camera.getProjectionMatrix();
    const osg::Matrixd toWorld = camera.getInverseViewMatrix();
    const osg::Vec3d direction(x / projection(0, 0), y / projection(1, 1), -1);
    return PickAlong(*camera.getChild(0), toWorld.getTrans(),
                     direction * FarthestInSight(camera) * toWorld);
}

} // namespace Globe

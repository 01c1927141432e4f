#include "pointcloud/PointDisplayArrays.h"

#include "view/SceneState.h"

#include <osgUtil/CullVisitor>

#include <utility>

namespace Terrolan {

namespace {

struct KeepSmallFeatures : osg::NodeCallback {
    void operator()(osg::Node* node, osg::NodeVisitor* visitor) override
    {
        osgUtil::CullVisitor* cull = visitor->asCullVisitor();
        const auto mask = cull->getCurrentCullingSet().getCullingMask();
        cull->getCurrentCullingSet().setCullingMask(mask & ~osg::CullingSet::SMALL_FEATURE_CULLING);
        traverse(node, visitor);
        cull->getCurrentCullingSet().setCullingMask(mask);
    }
};

} // namespace

osg::ref_ptr<osg::Vec3Array>
BuildPointColorArray(const osg::Vec3Array* positions,
                     std::span<const PointDisplayAttributes> attributes,
                     const PointColoring& coloring, double originZ)
{
    osg::ref_ptr colors = new osg::Vec3Array;
    if (!positions || positions->size() != attributes.size())
        return colors;
    colors->reserve(attributes.size());
    for (std::size_t i = 0; i < attributes.size(); ++i) {
        const auto [red, green, blue] =
            PointDisplayColor(coloring, attributes[i], (*positions)[i].z() + originZ);
        colors->push_back({red, green, blue});
    }
    return colors;
}

void DisplayPoints::reserve(std::size_t count)
{
    positions->reserve(count);
    attributes.reserve(count);
}

void DisplayPoints::add(const JqDomain::PointCloudPackagePoint& point, const osg::Vec3d& origin)
{
    positions->push_back(osg::Vec3d(point.x, point.y, point.z) - origin);
    attributes.push_back(PointDisplayAttributes::Of(point));
}

PointBlockNode::PointBlockNode(osg::Vec3Array* positions)
    : m_colors(new osg::Vec4ubArray(unsigned(positions->size())))
{
    m_colors->setNormalize(true);
    UseBufferObjects(*m_geometry);
    m_geometry->setVertexArray(positions);
    m_geometry->setColorArray(m_colors, osg::Array::BIND_PER_VERTEX);
    m_geometry->addPrimitiveSet(new osg::DrawArrays(GL_POINTS, 0, int(positions->size())));
    m_node->addDrawable(m_geometry);
    m_node->getBound();
}

osg::ref_ptr<osg::Group> MakePointBlockRoot()
{
    osg::ref_ptr root = new osg::Group;
    root->setCullCallback(new KeepSmallFeatures);
    return root;
}

osg::Vec3d DisplayOriginOf(const JqDomain::PointCloudBounds& bounds)
{
    return osg::Vec3d(bounds.minX + bounds.maxX, bounds.minY + bounds.maxY,
                      bounds.minZ + bounds.maxZ) *
           0.5;
}

void PointDisplayArrays::setColorMode(int mode)
{
    if (std::exchange(m_colorMode, mode) != mode)
        rebuildColors();
}

void PointDisplayArrays::describeCloud(const JqDomain::PointCloudBounds& bounds, bool hasRgb)
{
    m_bounds = bounds;
    m_hasRgb = hasRgb;
    m_view = m_overview = std::make_shared<Set>();
}

void PointDisplayArrays::setOverview(DisplayPoints points)
{
    m_whiteIntensity = JqAlgorithm::WhiteIntensityOf(points.attributes);
    setViewPoints(std::move(points));
    m_overview = m_view;
}

void PointDisplayArrays::setViewPoints(DisplayPoints points)
{
    m_view = std::make_shared<Set>(Set{std::move(points), nullptr});
    paint(*m_view);
}

void PointDisplayArrays::rebuildColors()
{
    paint(*m_overview);
    if (m_view != m_overview)
        paint(*m_view);
}

void PointDisplayArrays::paint(Set& set) const
{
    set.colors = BuildPointColorArray(set.points.positions, set.points.attributes, coloring(),
                                      displayOrigin().z());
}

} // namespace Terrolan

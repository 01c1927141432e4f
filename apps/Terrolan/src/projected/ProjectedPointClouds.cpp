#include "projected/ProjectedPointClouds.h"

#include "projected/ProjectedPrograms.h"
#include "projected/ViewRay.h"
#include "view/MapBounds.h"
#include "view/SceneState.h"

#include <algorithm>

namespace Terrolan {

ProjectedPointClouds::Layer::Layer()
{
    WidenBoundForMapCoordinates(*transform);
    transform->addChild(geode);
    UseBufferObjects(*geometry);
    geode->addDrawable(geometry);
}

void ProjectedPointClouds::Layer::fill(osg::Vec3Array* newVertices, osg::Vec3Array* newColors)
{
    if (newVertices == vertices && newColors == colors)
        return;
    vertices = newVertices;
    colors = newColors;

    // A shorter colour array would be read past its end.
    const bool colored = pointCount() > 0 && colors && colors->size() == pointCount();
    geometry->setVertexArray(vertices);
    geometry->setColorArray(colored ? colors.get() : nullptr, osg::Array::BIND_PER_VERTEX);
    geometry->removePrimitiveSet(0, geometry->getNumPrimitiveSets());
    if (pointCount() > 0)
        geometry->addPrimitiveSet(new osg::DrawArrays(GL_POINTS, 0, int(pointCount())));
    SetHasPerVertexColor(*geometry->getOrCreateStateSet(), colored);
}

ProjectedPointClouds::ProjectedPointClouds()
{
    ApplyPointState(*m_group->getOrCreateStateSet(), 2);
    setPointCloudVisible(true);
}

void ProjectedPointClouds::setPointCloudLayer(const LayerId& id, const osg::Vec3d& origin,
                                              osg::Vec3Array* vertices, osg::Vec3Array* colors,
                                              bool visible)
{
    const auto [place, isNew] = m_layers.try_emplace(id);
    Layer& layer = place->second;
    if (isNew)
        m_group->addChild(layer.transform);
    if (isNew || origin != layer.origin() || vertices != layer.vertices ||
        visible != (layer.transform->getNodeMask() != 0))
        m_index.reset();
    layer.transform->setMatrix(osg::Matrixd::translate(origin));
    layer.fill(vertices, colors);
    SetNodeVisible(*layer.transform, visible);
}

void ProjectedPointClouds::setPointCloudLayerNode(const LayerId& id, osg::Node* node,
                                                  bool keepGeometry)
{
    const auto place = m_layers.find(id);
    if (place == m_layers.end() || node == place->second.streamNode)
        return;
    Layer& layer = place->second;
    layer.transform->removeChild(layer.streamNode);
    layer.streamNode = node;
    if (node)
        layer.transform->addChild(node);
    SetNodeVisible(*layer.geode, !node || keepGeometry);
}

void ProjectedPointClouds::removePointCloudLayer(const LayerId& id)
{
    const auto place = m_layers.find(id);
    if (place == m_layers.end())
        return;
    m_group->removeChild(place->second.transform);
    m_layers.erase(place);
    m_index.reset();
}

void ProjectedPointClouds::setPointCloudVisible(bool shown)
{
    m_group->setNodeMask(shown ? ShownButNotGround : 0);
}

void ProjectedPointClouds::setPointSize(float size)
{
    SetPointSizeUniform(*m_group->getStateSet(), size);
}

bool ProjectedPointClouds::hasPointCloudVertices() const
{
    return isVisible() && std::ranges::any_of(m_layers, [](const auto& entry) {
               return entry.second.showsPoints();
           });
}

std::optional<double> ProjectedPointClouds::pointCloudHeightNear(double east, double north,
                                                                 double radius)
{
    return hasPointCloudVertices() ? index().heightNear(east, north, radius) : std::nullopt;
}

std::optional<double> ProjectedPointClouds::heightOver(double east, double north,
                                                       std::optional<double> surface, Ground ground)
{
    return ground == Ground::Loaded || hasPointCloudVertices()
               ? index().heightOver(east, north, surface)
               : surface;
}

const PointHeightIndex& ProjectedPointClouds::index()
{
    if (!m_index)
        m_index = buildIndex();
    return *m_index;
}

/// Of what is shown; while that is nothing, of what is hidden.
PointHeightIndex ProjectedPointClouds::buildIndex() const
{
    std::vector<const Layer*> shown;
    std::size_t count = 0;
    const bool hidden = !hasPointCloudVertices();
    for (const auto& [id, layer] : m_layers) {
        if (layer.showsPoints() || (hidden && layer.pointCount() > 0)) {
            shown.push_back(&layer);
            count += layer.pointCount();
        }
    }
    const osg::Vec3d origin = shown.empty() ? osg::Vec3d() : shown.front()->origin();
    if (shown.size() == 1)
        return {shown.front()->vertices, origin};
    const osg::ref_ptr merged = new osg::Vec3Array;
    merged->reserve(count);
    for (const Layer* layer : shown)
        for (const osg::Vec3& vertex : *layer->vertices)
            merged->push_back(osg::Vec3d(vertex) + (layer->origin() - origin));
    return {merged, origin};
}

} // namespace Terrolan

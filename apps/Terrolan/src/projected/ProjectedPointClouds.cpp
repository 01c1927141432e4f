#include "projected/ProjectedPointClouds.h"

#include "projected/ProjectedPrograms.h"
#include "projected/ViewRay.h"
#include "view/MapBounds.h"
#include "view/SceneState.h"

#include <algorithm>

namespace Terrolan {

bool ProjectedPointClouds::PointSet::fill(osg::Vec3Array* newVertices, osg::Vec3Array* newColors)
{
    const bool moved = newVertices != vertices;
    if (!moved && newColors == colors)
        return false;
    vertices = newVertices;
    colors = newColors;

    // A shorter colour array would be read past its end.
    const bool colored = size() > 0 && colors && colors->size() == size();
    geometry->setVertexArray(vertices);
    geometry->setColorArray(colored ? colors.get() : nullptr, osg::Array::BIND_PER_VERTEX);
    geometry->removePrimitiveSet(0, geometry->getNumPrimitiveSets());
    if (size() > 0)
        geometry->addPrimitiveSet(new osg::DrawArrays(GL_POINTS, 0, int(size())));
    SetHasPerVertexColor(*geometry->getOrCreateStateSet(), colored);
    return moved;
}

ProjectedPointClouds::PointCloudLayerNodes::PointCloudLayerNodes()
{
    WidenBoundForMapCoordinates(*transform);
    transform->addChild(geode);
    for (PointSet* points : {&primary, &secondary}) {
        UseBufferObjects(*points->geometry);
        geode->addDrawable(points->geometry);
    }
}

bool ProjectedPointClouds::PointCloudLayerNodes::moveTo(const osg::Vec3d& newOrigin)
{
    if (newOrigin == origin())
        return false;
    transform->setMatrix(osg::Matrixd::translate(newOrigin));
    return true;
}

ProjectedPointClouds::ProjectedPointClouds()
{
    m_single.transform->setName("ProjectedPointCloudTransform");
    m_group->addChild(m_single.transform);
    ApplyPointState(*m_group->getOrCreateStateSet(), 2);
    setVisible(true);
}

void ProjectedPointClouds::setVertices(osg::Vec3Array* vertices)
{
    if (m_single.primary.fill(vertices, m_single.primary.colors))
        m_index.reset();
}

void ProjectedPointClouds::setColors(osg::Vec3Array* colors)
{
    m_single.primary.fill(m_single.primary.vertices, colors);
}

void ProjectedPointClouds::setOrigin(const osg::Vec3d& origin)
{
    if (m_single.moveTo(origin))
        m_index.reset();
}

void ProjectedPointClouds::setLayer(const QString& id, const osg::Vec3d& origin,
                                    osg::Vec3Array* primaryVertices, osg::Vec3Array* primaryColors,
                                    osg::Vec3Array* secondaryVertices,
                                    osg::Vec3Array* secondaryColors, bool visible)
{
    const auto [place, isNew] = m_layers.try_emplace(id);
    PointCloudLayerNodes& layer = place->second;
    if (isNew)
        m_group->addChild(layer.transform);
    if (secondaryVertices == primaryVertices)
        secondaryVertices = secondaryColors = nullptr;

    bool changed = isNew || visible != layer.isVisible();
    changed |= layer.moveTo(origin);
    changed |= layer.primary.fill(primaryVertices, primaryColors);
    changed |= layer.secondary.fill(secondaryVertices, secondaryColors);
    if (changed)
        m_index.reset();
    SetNodeVisible(*layer.transform, visible);
    m_single.transform->setNodeMask(0);
}

void ProjectedPointClouds::setLayerNode(const QString& id, osg::Node* node, bool keepGeometry)
{
    const auto place = m_layers.find(id);
    if (place == m_layers.end() || node == place->second.streamNode)
        return;
    PointCloudLayerNodes& layer = place->second;
    layer.transform->removeChild(layer.streamNode);
    layer.streamNode = node;
    if (node)
        layer.transform->addChild(node);
    SetNodeVisible(*layer.geode, !node || keepGeometry);
}

void ProjectedPointClouds::removeLayer(const QString& id)
{
    const auto place = m_layers.find(id);
    if (place == m_layers.end())
        return;
    m_group->removeChild(place->second.transform);
    m_layers.erase(place);
    m_index.reset();
    SetNodeVisible(*m_single.transform, m_layers.empty());
}

void ProjectedPointClouds::setVisible(bool shown)
{
    m_group->setNodeMask(shown ? ShownButNotGround : 0);
}

void ProjectedPointClouds::setPointSize(float size)
{
    SetPointSizeUniform(*m_group->getStateSet(), size);
}

bool ProjectedPointClouds::hasVertices() const
{
    const auto shows = [](const PointCloudLayerNodes& layer) {
        return layer.isVisible() && layer.primary.size() > 0;
    };
    return isVisible() && (shows(m_single) || std::ranges::any_of(m_layers, [&](const auto& entry) {
                               return shows(entry.second);
                           }));
}

std::optional<double> ProjectedPointClouds::heightNear(double east, double north, double radius)
{
    if (!m_index)
        m_index = buildIndex();
    return m_index->heightNear(east, north, radius);
}

PointHeightIndex ProjectedPointClouds::buildIndex() const
{
    std::vector<std::pair<const osg::Vec3Array*, osg::Vec3d>> sets;
    std::size_t count = 0;
    const auto gather = [&](const PointCloudLayerNodes& layer) {
        for (const PointSet* points : {&layer.primary, &layer.secondary}) {
            if (layer.isVisible() && points->size() > 0) {
                sets.emplace_back(points->vertices, layer.origin());
                count += points->size();
            }
        }
    };
    gather(m_single);
    for (const auto& [id, layer] : m_layers)
        gather(layer);

    const osg::Vec3d origin = sets.empty() ? osg::Vec3d() : sets.front().second;
    if (sets.size() == 1)
        return {sets.front().first, origin};
    const osg::ref_ptr merged = new osg::Vec3Array;
    merged->reserve(count);
    for (const auto& [vertices, ownOrigin] : sets)
        for (const osg::Vec3& vertex : *vertices)
            merged->push_back(osg::Vec3d(vertex) + (ownOrigin - origin));
    return {merged, origin};
}

} // namespace Terrolan

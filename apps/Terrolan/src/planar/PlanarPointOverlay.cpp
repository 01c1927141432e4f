#include "planar/PlanarPointOverlay.h"

#include "app/Log.h"
#include "view/SceneState.h"

#include <algorithm>
#include <utility>

namespace Terrolan {

using JqShared::Log;

namespace {

constexpr float DefaultPointSize = 2;
const osg::Vec3f Grey(0.72f, 0.72f, 0.72f);

} // namespace

PlanarPointOverlay::PlanarPointOverlay(osg::Group& parent)
{
    for (const LocalGeometry* overlay : {&m_cloud, &m_points}) {
        ApplyOverlayPointState(*overlay->transform->getOrCreateStateSet(), DefaultPointSize);
        parent.addChild(overlay->transform);
    }
}

void PlanarPointOverlay::setPlanarPointCloudOverlay(std::vector<osg::Vec3d> positions,
                                                    std::vector<osg::Vec3f> colors,
                                                    std::vector<int> sourceIds)
{
    m_positions = std::move(positions);
    m_colors = std::move(colors);
    m_sourceIds = std::move(sourceIds);
    rebuildPointCloudOverlay();
    const osg::Node& node = *m_points.transform;
    Log::WriteLog(
        QString(
            "setPlanarPointCloudOverlay 点数=%1 根子节点=%2 变换在根=%3 节点掩码=%4 几何掩码=%5")
            .arg(m_positions.size())
            .arg(node.getParent(0)->getNumChildren())
            .arg(node.getNumParents())
            .arg(node.getNodeMask(), 0, 16)
            .arg(m_points.geode->getNodeMask(), 0, 16));
}

void PlanarPointOverlay::setHighlightedPointCloudSource(int source)
{
    if (std::exchange(m_highlightedSource, source) != source)
        rebuildPointCloudOverlay();
}

void PlanarPointOverlay::clearPointCloudOverlay()
{
    m_positions = {};
    m_colors = {};
    m_sourceIds = {};
    m_highlightedSource = -1;
    rebuildPointCloudOverlay();
}

osg::Vec4f PlanarPointOverlay::colorOf(std::size_t index) const
{
    const osg::Vec3f own = m_colors.size() == m_positions.size() ? m_colors[index] : Grey;
    if (m_highlightedSource < 0 || m_sourceIds.size() != m_positions.size())
        return {own, 1};
    return {m_sourceIds[index] == m_highlightedSource ? osg::Vec3f(1, 1, 0) : own * 0.25f, 1};
}

void PlanarPointOverlay::rebuildPointCloudOverlay()
{
    LocalOrigin origin;
    origin.add(m_positions);
    m_points.setOrigin(origin.value());
    OverlayBuilder builder(origin.value(), 4);
    for (std::size_t i = 0; i < m_positions.size(); ++i)
        builder.addPoint(m_positions[i], colorOf(i));
    builder.endRun(GL_POINTS);
    builder.applyTo(*m_points.geometry);
    Log::WriteLog(QString("rebuildPointCloudOverlay 顶点=%1 本地原点=(%2,%3) 包围球r=%4")
                      .arg(m_points.geometry->getVertexArray()->getNumElements())
                      .arg(origin.value().x(), 0, 'f', 1)
                      .arg(origin.value().y(), 0, 'f', 1)
                      .arg(m_points.geometry->getBound().radius(), 0, 'f', 1));
}

void PlanarPointOverlay::setLoadedPointCloud(osg::Node* node, const osg::Vec3d& origin,
                                             osg::Vec3Array* vertices, osg::Array* colors)
{
    if (node != m_cloudNode) {
        m_cloud.transform->removeChild(m_cloudNode);
        m_cloudNode = node;
        if (node)
            m_cloud.transform->addChild(node);
    }
    m_cloud.transform->setMatrix(osg::Matrixd::scale(1, 1, 1e-6) *
                                 osg::Matrixd::translate(origin.x(), origin.y(), 3));

    osg::Geometry& geometry = *m_cloud.geometry;
    if (vertices == geometry.getVertexArray() && colors == m_cloudColors)
        return;
    m_cloudColors = colors;
    const unsigned count = vertices ? vertices->size() : 0;
    geometry.removePrimitiveSet(0, geometry.getNumPrimitiveSets());
    geometry.setVertexArray(vertices);
    if (colors && colors->getNumElements() == count) {
        colors->setNormalize(true);
        geometry.setColorArray(colors, osg::Array::BIND_PER_VERTEX);
    } else {
        const osg::Vec4f grey(Grey, 1);
        geometry.setColorArray(new osg::Vec4Array(1, &grey), osg::Array::BIND_OVERALL);
    }
    if (count > 0)
        geometry.addPrimitiveSet(new osg::DrawArrays(GL_POINTS, 0, int(count)));
}

void PlanarPointOverlay::setLoadedPointCloudOverlayVisible(bool visible)
{
    SetNodeVisible(*m_cloud.transform, visible);
}

void PlanarPointOverlay::setLoadedPointCloudPointSize(float size)
{
    ApplyOverlayPointState(*m_cloud.transform->getStateSet(), std::clamp(size, 1.0f, 10.0f));
}

void PlanarPointOverlay::clearLoadedPointCloudOverlay()
{
    setLoadedPointCloud(nullptr, {}, nullptr, nullptr);
    m_cloud.setOrigin({});
    setLoadedPointCloudOverlayVisible(true);
}

} // namespace Terrolan

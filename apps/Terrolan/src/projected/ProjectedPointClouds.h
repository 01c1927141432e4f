#pragma once

#include "projected/PointHeightIndex.h"

#include <QString>
#include <osg/Geode>
#include <osg/Geometry>
#include <osg/MatrixTransform>

#include <map>

namespace Terrolan {

/// The points of the projected view: one single cloud, or any number of layers in its place.
/// `Projected3DWidget` describes the operations.
class ProjectedPointClouds {
public:
    ProjectedPointClouds();

    osg::Node* node() const { return m_group; }

    void setVertices(osg::Vec3Array* vertices);
    void setColors(osg::Vec3Array* colors);
    void setOrigin(const osg::Vec3d& origin);

    void setLayer(const QString& id, const osg::Vec3d& origin, osg::Vec3Array* primaryVertices,
                  osg::Vec3Array* primaryColors, osg::Vec3Array* secondaryVertices,
                  osg::Vec3Array* secondaryColors, bool visible);
    void setLayerNode(const QString& id, osg::Node* node, bool keepGeometry);
    void removeLayer(const QString& id);

    void setVisible(bool shown);
    bool isVisible() const { return m_group->getNodeMask() != 0; }
    void setPointSize(float size);

    /// No layer, shown or hidden, and no single cloud.
    bool isEmpty() const { return m_layers.empty() && m_single.primary.size() == 0; }
    bool hasVertices() const;

    /// False after a change, until the next search has paid for a new index.
    bool isIndexed() const { return m_index.has_value(); }
    std::optional<double> heightNear(double east, double north, double radius);

private:
    struct PointSet {
        osg::ref_ptr<osg::Geometry> geometry = new osg::Geometry;
        osg::ref_ptr<osg::Vec3Array> vertices;
        osg::ref_ptr<osg::Vec3Array> colors;

        /// True when the vertices are other ones than before.
        bool fill(osg::Vec3Array* newVertices, osg::Vec3Array* newColors);
        std::size_t size() const { return vertices ? vertices->size() : 0; }
    };

    struct PointCloudLayerNodes {
        PointCloudLayerNodes();

        osg::ref_ptr<osg::MatrixTransform> transform = new osg::MatrixTransform;
        osg::ref_ptr<osg::Geode> geode = new osg::Geode;
        PointSet primary;
        PointSet secondary;
        osg::ref_ptr<osg::Node> streamNode;

        osg::Vec3d origin() const { return transform->getMatrix().getTrans(); }
        bool isVisible() const { return transform->getNodeMask() != 0; }
        /// True when it has moved.
        bool moveTo(const osg::Vec3d& newOrigin);
    };

    PointHeightIndex buildIndex() const;

    osg::ref_ptr<osg::Group> m_group = new osg::Group;
    PointCloudLayerNodes m_single;
    std::map<QString, PointCloudLayerNodes> m_layers;
    std::optional<PointHeightIndex> m_index;
};

} // namespace Terrolan

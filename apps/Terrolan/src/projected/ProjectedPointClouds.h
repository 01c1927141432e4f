#pragma once

#include "layers/LayerId.h"
#include "projected/PointHeightIndex.h"
#include "projected/ViewRay.h"

#include <osg/Geode>
#include <osg/Geometry>
#include <osg/MatrixTransform>

#include <map>

namespace Terrolan {

/// The point clouds of the projected view, in layers. Vertices are offsets from a layer's origin;
/// colours are RGB from 0 to 1, and all points are white unless there is one for each. Either array
/// may be null. Arrays are shared and told apart by their address, so never change one that has
/// been handed over.
class ProjectedPointClouds {
public:
    ProjectedPointClouds();

    osg::Node* node() const { return m_group; }

    /// Adds or updates a layer.
    void setPointCloudLayer(const LayerId& id, const osg::Vec3d& origin, osg::Vec3Array* vertices,
                            osg::Vec3Array* colors, bool visible);
    /// Hangs a node of coloured points, or none, at the layer's origin. It needs no state of its
    /// own. Unless `keepGeometry`, it hides the vertices, which then only serve height queries.
    void setPointCloudLayerNode(const LayerId& id, osg::Node* node, bool keepGeometry);
    void removePointCloudLayer(const LayerId& id);

    void setPointCloudVisible(bool shown);
    bool isVisible() const { return m_group->getNodeMask() != 0; }
    void setPointSize(float size);

    /// No layer, shown or hidden.
    bool isEmpty() const { return m_layers.empty(); }
    /// Whether a layer has points and is shown.
    bool hasPointCloudVertices() const;

    /// False after a change, until the next search has paid for a new index.
    bool isIndexed() const { return m_index.has_value(); }
    /// The height of the point that is nearest in plan, if one lies within the radius.
    std::optional<double> pointCloudHeightNear(double east, double north, double radius);
    /// Of the ground at a place, given that of the surfaces there. See `PointHeightIndex`.
    std::optional<double> heightOver(double east, double north, std::optional<double> surface,
                                     Ground ground);

private:
    struct Layer {
        Layer();

        osg::ref_ptr<osg::MatrixTransform> transform = new osg::MatrixTransform;
        osg::ref_ptr<osg::Geode> geode = new osg::Geode;
        osg::ref_ptr<osg::Geometry> geometry = new osg::Geometry;
        osg::ref_ptr<osg::Vec3Array> vertices;
        osg::ref_ptr<osg::Vec3Array> colors;
        osg::ref_ptr<osg::Node> streamNode;

        osg::Vec3d origin() const { return transform->getMatrix().getTrans(); }
        bool showsPoints() const { return transform->getNodeMask() && pointCount() > 0; }
        std::size_t pointCount() const { return vertices ? vertices->size() : 0; }
        void fill(osg::Vec3Array* newVertices, osg::Vec3Array* newColors);
    };

    const PointHeightIndex& index();
    PointHeightIndex buildIndex() const;

    osg::ref_ptr<osg::Group> m_group = new osg::Group;
    std::map<LayerId, Layer> m_layers;
    std::optional<PointHeightIndex> m_index;
};

} // namespace Terrolan

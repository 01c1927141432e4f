#pragma once

#include "planar/CoordinateGrid.h"
#include "planar/OsgPlanarImageLayer.h"
#include "planar/PlanarMergeOverlay.h"
#include "planar/PlanarPointOverlay.h"
#include "planar/PlanarVectorOverlay.h"

#include <osg/PositionAttitudeTransform>

namespace Terrolan {

/// Puts a model at place `index` of `count` models, 0 on top: each gets a slice of the depth range.
void ApplyPlanarLayerDrawOrder(osg::Node* node, int index, int count);

/// Around a model that `PlanarScene::addOsgbModel` has placed; nothing for an empty one.
std::optional<MapExtent> PlanarModelExtent(const osg::Node& placed);

/// What the planar view shows, from the bottom up: grid, surface models, orthophotos, OSGB models,
/// points, lines. Coordinates are those of the map, X east. GUI thread only. Whoever changes the
/// scene calls the view's `update()` afterwards.
class PlanarScene {
public:
    PlanarScene();

    osg::Group* rootGroup() const { return m_root; }

    CoordinateGrid& grid() { return m_grid; }
    PlanarPointOverlay& points() { return m_points; }
    PlanarMergeOverlay& merge() { return m_merge; }
    PlanarVectorOverlay& vectors() { return m_vectors; }

    /// The scene owns the layer. Null, and the reason in `error`, when the file can't be shown.
    OsgPlanarImageLayer* addImageLayer(const std::string& path, std::string* error = nullptr);
    /// Deletes the layer, after its read has stopped.
    bool removeImageLayer(const OsgPlanarImageLayer* layer);

    /// Shown layers take up their finished reads and start what the view needs; hidden ones stop.
    void refreshImageLayers(const MapViewport& view);
    void cancelPendingReads();
    bool anyLayerReadReady() const;
    bool anyLayerReadPending() const;
    bool anyLayerWantsFollowUpRead() const;

    /// Gives the node that places the model.
    osg::PositionAttitudeTransform* addOsgbModel(osg::Node& model, const osg::Vec3d& position);
    bool removeOsgbModel(osg::PositionAttitudeTransform* model);

    /// Around all rasters and models, hidden ones too; nothing without any.
    std::optional<MapExtent> dataExtent() const;

private:
    osg::ref_ptr<osg::Group> m_root;
    osg::ref_ptr<osg::Group> m_osgbGroup;
    CoordinateGrid m_grid;
    osg::ref_ptr<osg::Group> m_imageGroup;
    PlanarPointOverlay m_points;
    PlanarMergeOverlay m_merge;
    PlanarVectorOverlay m_vectors;
    std::vector<std::unique_ptr<OsgPlanarImageLayer>> m_imageLayers;
};

} // namespace Terrolan

#pragma once

#include "map/Map.h"
#include "tiles/LayerFeed.h"

#include <osg/Group>

namespace Globe {

/// The ground of a map, as a node of a geocentric scene. In each frame it chooses the tiles that
/// the camera needs, which become its children, and has their heights and pictures loaded. Nothing
/// waits for data: without any layer it is the bare ellipsoid.
///
/// It serves one camera of a single-threaded viewer. GUI thread only.
class Terrain : public osg::Group {
public:
    explicit Terrain(std::shared_ptr<const Map> map, const RetryTimes& retry = {});

    /// One frame's work, which the cull traversal does by itself.
    void update(const osg::Matrixd& view, const osg::Matrixd& projection, double viewportHeight);

    /// The height of the finest ground that is loaded there.
    double heightAt(double longitude, double latitude) const;
    /// The best height that the layers have there, however coarse the loaded ground is.
    double exactHeightAt(double longitude, double latitude) const;

    /// Has a layer asked again for these tiles; null stands for all layers. What is shown follows
    /// changes of the map by itself: this is for a layer that has new data.
    void invalidate(const Layer* layer, const GeoExtent& extent, int minLevel, int maxLevel);

    /// Changes while tiles are loaded or replaced.
    unsigned changeCount() const;
    /// Changes when heights do.
    unsigned heightChangeCount() const;
    /// The last frame changed nothing, and no job waits or runs.
    bool isSettled() const;
    /// The keys of the children.
    std::vector<TileKey> chosenTiles() const;
    std::size_t residentTileCount() const;

    /// For good. Waits up to 500 ms for the running jobs; false when one had to be abandoned.
    bool cancelJobs();

    void traverse(osg::NodeVisitor& visitor) override;
    osg::BoundingSphere computeBound() const override;

private:
    struct Impl;

    ~Terrain() override;

    std::unique_ptr<Impl> m;
};

} // namespace Globe

#pragma once

#include "map/Map.h"
#include "tiles/ImageFeed.h"
#include "tiles/TileTree.h"

namespace Globe {

/// Keeps the pictures of the tree's tiles in step with the map's image layers. Workers blend what
/// has come so far, and again when more has. GUI thread only.
class PictureLoader {
public:
    PictureLoader(TileTree& tree, const RetryTimes& retry) : m_tree(tree), m_retry(retry) {}

    /// At the start of a frame: follows the map and hands out a few finished pictures. `middle` is
    /// the place in the middle of the view.
    void update(const Map& map, std::uint64_t frame, const GeoPoint& middle);
    /// For each tile in view, the split ones too: their pictures stand in for their children's.
    void want(Tile& tile, double distance);
    void submit();

    /// Has the layer asked again for these tiles; null stands for all layers.
    void invalidate(const Layer* layer, const GeoExtent& extent, int minLevel, int maxLevel);

    /// Rises whenever an image or a picture has come.
    unsigned revision() const { return m_revision; }
    std::vector<TileQueue*> queues();

private:
    struct Recipe;

    void followMap(const Map& map);
    Recipe recipeFor(const TileKey& key, double distance);

    TileTree& m_tree;
    RetryTimes m_retry;
    std::vector<std::unique_ptr<ImageFeed>> m_feeds; // from the bottom up
    /// The layers that can be drawn, with their opacity. Each new stack is a new generation.
    std::vector<std::pair<ImageFeed*, float>> m_stack;
    std::uint64_t m_generation = 1;
    std::vector<TileJob> m_blends;
    TileQueue m_blender{2};
    unsigned m_revision = 0;
};

} // namespace Globe

#pragma once

#include "map/Map.h"
#include "tiles/LayerFeed.h"
#include "tiles/TileTree.h"

namespace Globe {

/// Keeps the heights of the tree's tiles in step with the map's elevation layers. Local layers go
/// before online ones, and within each kind the upper before the lower. GUI thread only.
class HeightLoader {
public:
    HeightLoader(TileTree& tree, const RetryTimes& retry) : m_tree(tree), m_retry(retry) {}

    /// At the start of a frame: follows the map, takes the answers and renews what they touch.
    void update(const Map& map);
    /// For a tile that has just been split.
    void startChildren(Tile& tile);
    /// For each tile that is needed in this frame, parents first.
    void want(Tile& tile, double distance);
    void submit();

    /// From the layer that counts there. Nothing when it has only tiles, or when none has data.
    std::optional<double> exactHeightAt(double longitude, double latitude) const;
    /// Where the tile's ground may yet turn out to be.
    HeightRange possibleRange(const Tile& tile) const;
    /// Has the layer asked again for these tiles; null stands for all layers.
    void invalidate(const Layer* layer, const GeoExtent& extent, int minLevel, int maxLevel);

    /// Rises whenever a tile's heights or the exact ones have changed.
    unsigned revision() const { return m_revision; }
    std::vector<TileQueue*> queues();

private:
    struct Feed : LayerFeed {
        using LayerFeed::LayerFeed;
        bool hasTile(const TileKey& key) const;

        std::uint64_t generation = 0;
        int fieldsGiven = 0;
    };

    void followMap(const Map& map);
    void takeAnswers(Feed& feed);
    bool isDue(const Feed& feed, const HeightAnswer& answer) const;
    void markStale(const GeoExtent& extent, int fromLevel);
    void renew(Tile& tile);
    bool compose(Tile& tile) const;
    HeightRange reachOf(const Tile& tile) const;

    TileTree& m_tree;
    RetryTimes m_retry;
    std::vector<std::unique_ptr<Feed>> m_feeds; // in the order in which they count
    bool m_anyStale = true;
    unsigned m_revision = 0;
};

} // namespace Globe

#pragma once

#include "tiles/TileMesh.h"
#include "tiles/TileQueue.h"
#include "tiles/TileView.h"

#include <map>

namespace Globe {

/// What one elevation layer has said about a tile.
struct HeightAnswer {
    GeoHeightField field;
    Outcome outcome = Outcome::Answered;
    Clock::time_point time;
    /// How many fields the layer had given by then.
    int layerProgress = 0;
    /// It still serves, until the new answer is there.
    bool outdated = false;
};

/// A node of the quadtree. It always has heights and something to show, its parent's if need be.
struct Tile {
    TileKey key;
    Tile* parent = nullptr;
    /// None or four, by `TileKey::quarter`.
    std::vector<Tile> children;
    std::uint64_t lastSplitFrame = 0;

    std::map<const void*, HeightAnswer> answers; // by the feed that gave them
    HeightGrid heights{};
    bool heightsStale = true;
    HeightRange range;
    /// Also of its descendants, and of data that is known to come at deeper levels.
    HeightRange reach;
    std::optional<TileBox> box;

    /// Null: the nearest ancestor's is drawn.
    osg::ref_ptr<osg::Texture2D> picture;
    /// Tells what the picture was made of.
    std::uint64_t pictureRecipe = 0;
    /// For this generation of the layer stack, nothing more will come.
    std::uint64_t finalGeneration = 0;

    /// Made when the tile is first drawn.
    osg::ref_ptr<TileMesh> mesh;
};

/// The geodetic quadtree with its two roots. A tile stays where it is until it is pruned.
class TileTree {
public:
    TileTree();

    std::vector<Tile>& roots() { return m_roots; }
    std::size_t size() const { return m_size; }

    void addChildren(Tile& tile);
    /// Null when the tree doesn't hold it.
    Tile* find(const TileKey& key);
    /// The tile of this key, or the ancestor of it that wasn't split in this frame.
    const Tile& drawnAt(const TileKey& key, std::uint64_t frame) const;
    const Tile& deepestAt(double longitude, double latitude) const;
    /// Parents before their children.
    void forEach(const std::function<void(Tile&)>& visit);

    /// Drops the tiles that were used longest ago, but none that is used in this frame.
    void prune(std::size_t keep, std::uint64_t frame);

private:
    std::vector<Tile> m_roots;
    std::size_t m_size = 2;
};

} // namespace Globe

#include "tiles/TileTree.h"

namespace Globe {

namespace {

/// From the root towards the key, as long as the tile on the way lets it.
template <class Roots, class Test>
auto& Descend(Roots& roots, const TileKey& key, Test goOn)
{
    auto* tile = &roots[key.ancestor(0).x];
    while (tile->key.level < key.level && !tile->children.empty() && goOn(*tile))
        tile = &tile->children[key.ancestor(tile->key.level + 1).quarter()];
    return *tile;
}

bool Always(const Tile&)
{
    return true;
}

void VisitAll(std::vector<Tile>& tiles, const std::function<void(Tile&)>& visit)
{
    for (Tile& tile : tiles) {
        visit(tile);
        VisitAll(tile.children, visit);
    }
}

} // namespace

TileTree::TileTree() : m_roots(2)
{
    m_roots[1].key.x = 1;
}

void TileTree::addChildren(Tile& tile)
{
    tile.children = std::vector<Tile>(4);
    for (int quarter = 0; quarter < 4; ++quarter) {
        tile.children[quarter].key = tile.key.child(quarter);
        tile.children[quarter].parent = &tile;
    }
    m_size += 4;
}

Tile* TileTree::find(const TileKey& key)
{
    Tile& tile = Descend(m_roots, key, Always);
    return tile.key == key ? &tile : nullptr;
}

const Tile& TileTree::drawnAt(const TileKey& key, std::uint64_t frame) const
{
    return Descend(m_roots, key,
                   [frame](const Tile& tile) { return tile.lastSplitFrame == frame; });
}

const Tile& TileTree::deepestAt(double longitude, double latitude) const
{
    return Descend(m_roots, TileAt(longitude, latitude, DeepestLevel), Always);
}

void TileTree::forEach(const std::function<void(Tile&)>& visit)
{
    VisitAll(m_roots, visit);
}

void TileTree::prune(std::size_t keep, std::uint64_t frame)
{
    if (m_size <= keep)
        return;
    std::vector<Tile*> unused;
    forEach([&](Tile& tile) {
        if (!tile.children.empty() && tile.lastSplitFrame != frame)
            unused.push_back(&tile);
    });
    // No tile was split later than its parent, so this order takes the leaves first.
    std::ranges::sort(unused, {},
                      [](Tile* tile) { return std::pair(tile->lastSplitFrame, -tile->key.level); });
    for (Tile* tile : unused) {
        if (m_size <= keep)
            break;
        tile->children = std::vector<Tile>();
        m_size -= 4;
    }
}

} // namespace Globe

#include "tiles/Terrain.h"

#include "tiles/HeightLoader.h"
#include "tiles/PictureLoader.h"

#include <osgUtil/CullVisitor>

namespace Globe {

namespace {

constexpr double SplitPixels = 384;
constexpr int FinestLevel = 21;
/// Every level doubles the tiles that meet at a pole, and all of them are in view at once.
constexpr int FinestLevelAtPoles = 6;
constexpr std::size_t ResidentTiles = 1000;
/// Of the tile's length: how far a skirt reaches below the lowest ground around.
constexpr double SkirtShare = 0.02;

bool CanSplit(const TileKey& key)
{
    const bool touchesPole = key.y == 0 || key.y == (1 << key.level) - 1;
    return key.level < (touchesPole ? FinestLevelAtPoles : FinestLevel);
}

} // namespace

struct Terrain::Impl {
    Impl(std::shared_ptr<const Map> shownMap, const RetryTimes& retry)
        : map(std::move(shownMap)), heights(tree, retry), pictures(tree, retry)
    {
    }

    std::shared_ptr<const Map> map;
    TileTree tree;
    HeightLoader heights;
    PictureLoader pictures;
    std::vector<Tile*> chosen;
    std::uint64_t frame = 0;
    unsigned splits = 0;
    bool lastFrameChanged = true;

    std::vector<TileQueue*> queues()
    {
        std::vector<TileQueue*> all = heights.queues();
        std::ranges::copy(pictures.queues(), std::back_inserter(all));
        return all;
    }

    void choose(Tile& tile, const TileView& view)
    {
        if (const HeightRange range = heights.possibleRange(tile);
            !tile.box || tile.box->heights != range)
            tile.box.emplace(tile.key, range);
        // The ground below the eye is loaded even when it isn't seen, to keep the eye above it.
        const bool seen = view.sees(tile.key, *tile.box);
        if (!seen && !view.isAbove(tile.key))
            return;

        const auto [distance, pixels] = view.sizeOf(tile.key, tile.reach);
        heights.want(tile, distance);
        if (seen)
            pictures.want(tile, distance);
        if (pixels > SplitPixels && CanSplit(tile.key)) {
            split(tile);
            for (Tile& child : tile.children)
                choose(child, view);
        } else if (seen) {
            chosen.push_back(&tile);
        }
    }

    void split(Tile& tile)
    {
        tile.lastSplitFrame = frame;
        if (tile.children.empty()) {
            tree.addChildren(tile);
            heights.startChildren(tile);
            ++splits;
        }
    }

    /// Fits light and skirt to the tiles that are drawn around.
    void joinToNeighbours(const Tile& tile) const
    {
        const auto& [level, x, y] = tile.key;
        const int rows = 1 << level;
        const TileKey around[] = {{level, (x + 1) % (2 * rows), y},
                                  {level, (x + 2 * rows - 1) % (2 * rows), y},
                                  {level, x, std::max(y - 1, 0)},
                                  {level, x, std::min(y + 1, rows - 1)}};
        HeightRim rim;
        // A neighbour whose heights haven't come, or are coarser, may lie kilometres lower.
        float lowest = tile.range.low;
        for (int side = 0; side < 4; ++side) {
            const TileKey& key = around[side];
            const Tile& beside = tree.drawnAt(key, frame);
            lowest = std::min(lowest, beside.reach.low);
            // From the common edge. At a pole there is only the tile's own edge.
            const double in = key == tile.key ? 1 : 1.0 / (GridSize - 1);
            for (int i = 0; i < GridSize; ++i) {
                const double along = i / (GridSize - 1.0);
                const double across = side == 0 ? in : side == 1 ? 1 - in : along;
                const double up = side == 2 ? in : side == 3 ? 1 - in : along;
                rim[side][i] = HeightIn(key, across, up, beside.heights, beside.key);
            }
        }
        tile.mesh->setRim(tile.heights, rim);
        tile.mesh->setSkirtBottom(float(lowest - SkirtShare * TileLength(level)));
    }

    TileMesh* meshOf(Tile& tile) const
    {
        if (!tile.mesh)
            tile.mesh = new TileMesh(tile.key, tile.heights);
        const Tile* owner = &tile;
        while (!owner->picture && owner->parent)
            owner = owner->parent;
        tile.mesh->setPicture(owner->picture, owner->key);
        joinToNeighbours(tile);
        return tile.mesh;
    }
};

Terrain::Terrain(std::shared_ptr<const Map> map, const RetryTimes& retry)
    : m(std::make_unique<Impl>(std::move(map), retry))
{
    setStateSet(MakeTerrainState());
    setCullingActive(false);
}

Terrain::~Terrain() = default;

void Terrain::update(const osg::Matrixd& view, const osg::Matrixd& projection,
                     double viewportHeight)
{
    const unsigned before = changeCount();
    ++m->frame;
    const TileView tileView(view, projection, viewportHeight);
    const GeoPoint& place = tileView.place();
    m->heights.update(*m->map);
    m->pictures.update(*m->map, m->frame,
                       tileView.middle(heightAt(place.longitude, place.latitude)));

    m->chosen.clear();
    for (Tile& root : m->tree.roots())
        m->choose(root, tileView);
    m->heights.submit();
    m->pictures.submit();

    removeChildren(0, getNumChildren());
    for (Tile* tile : m->chosen)
        addChild(m->meshOf(*tile));
    m->tree.prune(ResidentTiles, m->frame);
    m->lastFrameChanged = changeCount() != before;
}

double Terrain::exactHeightAt(double longitude, double latitude) const
{
    return m->heights.exactHeightAt(longitude, latitude).value_or(heightAt(longitude, latitude));
}

double Terrain::heightAt(double longitude, double latitude) const
{
    const Tile& tile = m->tree.deepestAt(longitude, latitude);
    const GeoExtent extent = tile.key.extent();
    return InterpolateHeight(tile.heights.data(), GridSize, GridSize,
                             (longitude - extent.west) / extent.width(),
                             (latitude - extent.south) / extent.height());
}

void Terrain::invalidate(const Layer* layer, const GeoExtent& extent, int minLevel, int maxLevel)
{
    m->heights.invalidate(layer, extent, minLevel, maxLevel);
    m->pictures.invalidate(layer, extent, minLevel, maxLevel);
    m->lastFrameChanged = true;
}

unsigned Terrain::changeCount() const
{
    return m->splits + m->heights.revision() + m->pictures.revision();
}

unsigned Terrain::heightChangeCount() const
{
    return m->heights.revision();
}

bool Terrain::isSettled() const
{
    return !m->lastFrameChanged && std::ranges::all_of(m->queues(), &TileQueue::isIdle);
}

std::vector<TileKey> Terrain::chosenTiles() const
{
    std::vector<TileKey> keys;
    for (const Tile* tile : m->chosen)
        keys.push_back(tile->key);
    return keys;
}

std::size_t Terrain::residentTileCount() const
{
    return m->tree.size();
}

bool Terrain::cancelJobs()
{
    const auto deadline = Clock::now() + std::chrono::milliseconds(500);
    std::ranges::for_each(m->queues(), &TileQueue::cancel);
    return std::ranges::all_of(m->queues(),
                               [&](TileQueue* queue) { return queue->waitForThreads(deadline); });
}

void Terrain::traverse(osg::NodeVisitor& visitor)
{
    if (osgUtil::CullVisitor* cull = visitor.asCullVisitor())
        update(*cull->getModelViewMatrix(), *cull->getProjectionMatrix(),
               cull->getViewport()->height());
    Group::traverse(visitor);
}

osg::BoundingSphere Terrain::computeBound() const
{
    return {{0, 0, 0}, float(EquatorRadius + 10 * HighestGround)};
}

} // namespace Globe

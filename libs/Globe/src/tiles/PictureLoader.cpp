#include "tiles/PictureLoader.h"

namespace Globe {

namespace {

constexpr qsizetype ImageBytes = 128 << 20;
constexpr std::size_t PicturesPerFrame = 24;

} // namespace

struct PictureLoader::Recipe {
    std::vector<LayerPieces> layers;
    /// Changes when the picture is worth blending again; never 0.
    std::uint64_t signature = 0;
    /// Without an image of the tile's own level, the parent's picture shows all there is.
    bool addsDetail = false;
    bool isFinal = true;
};

void PictureLoader::update(const Map& map, std::uint64_t frame, const GeoPoint& middle)
{
    followMap(map);
    std::vector<std::pair<ImageFeed*, float>> stack;
    for (const auto& feed : m_feeds) {
        m_revision += feed->takeImages(frame, middle);
        if (feed->coverage())
            stack.emplace_back(feed.get(), feed->layer().opacity());
    }
    m_generation += stack != m_stack;
    m_stack = std::move(stack);

    for (const TileResult& result : m_blender.takeResults(PicturesPerFrame)) {
        Tile* tile = m_tree.find(result.key);
        if (!tile || result.image.isNull())
            continue;
        // It may be outdated already, but is newer than what the tile has. `want` sees to the rest.
        tile->picture = MakeTileTexture(result.image);
        tile->pictureRecipe = result.generation;
        tile->finalGeneration = 0;
        ++m_revision;
    }
}

void PictureLoader::followMap(const Map& map)
{
    auto before = std::exchange(m_feeds, {});
    for (const auto& layer : map.layers()) {
        if (!layer->isOpen() || !layer->isVisible() || !dynamic_cast<ImageLayer*>(layer.get()))
            continue;
        const auto kept = std::ranges::find_if(
            before, [&](const auto& feed) { return feed && &feed->layer() == layer.get(); });
        m_feeds.push_back(kept != before.end() ? std::move(*kept)
                                               : std::make_unique<ImageFeed>(layer, m_retry));
    }
}

PictureLoader::Recipe PictureLoader::recipeFor(const TileKey& key, double distance)
{
    using enum ImageFeed::Progress;
    Recipe recipe{.signature = m_generation};
    for (const auto& [feed, opacity] : m_stack) {
        LayerPieces layer{feed->coverage()->profile, opacity};
        for (const TileKey& wanted : CoveringTiles(layer.profile, key)) {
            const auto [piece, progress] = feed->bestFor(wanted, distance);
            const bool hasImage = !piece.image.isNull();
            if (hasImage)
                layer.pieces.push_back(piece);
            recipe.addsDetail |= hasImage && (piece.key == wanted || key.level == 0);
            recipe.isFinal &= progress == Final;
            // The ancestors that arrive on the way to an image are no reason to blend again.
            const int state = hasImage && progress != Loading ? piece.key.level + 1 : 0;
            recipe.signature = qHashMulti(recipe.signature, state) | 1;
        }
        recipe.layers.push_back(std::move(layer));
    }
    return recipe;
}

void PictureLoader::want(Tile& tile, double distance)
{
    if (tile.finalGeneration == m_generation)
        return;
    Recipe recipe = recipeFor(tile.key, distance);
    if (recipe.addsDetail && recipe.signature != tile.pictureRecipe) {
        m_blends.push_back({tile.key, distance, recipe.signature,
                            [layers = std::move(recipe.layers)](TileRequest&, TileResult& result) {
                                result.image = BlendTile(result.key, layers);
                            }});
        return;
    }
    if (!recipe.addsDetail && tile.picture) {
        tile.picture = nullptr;
        tile.pictureRecipe = 0;
        ++m_revision;
    }
    if (recipe.isFinal)
        tile.finalGeneration = m_generation;
}

void PictureLoader::submit()
{
    m_blender.replaceJobs(std::exchange(m_blends, {}));
    for (const auto& feed : m_feeds) {
        feed->submit();
        feed->trim(ImageBytes / qsizetype(m_feeds.size()));
    }
}

void PictureLoader::invalidate(const Layer* layer, const GeoExtent& extent, int minLevel,
                               int maxLevel)
{
    for (const auto& feed : m_feeds) {
        if (!layer || layer == &feed->layer()) {
            feed->forget(extent, minLevel, maxLevel);
            ++m_generation;
        }
    }
}

std::vector<TileQueue*> PictureLoader::queues()
{
    std::vector<TileQueue*> all = {&m_blender};
    for (const auto& feed : m_feeds)
        all.push_back(&feed->queue());
    return all;
}

} // namespace Globe

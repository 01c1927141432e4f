#include "tiles/HeightLoader.h"

#include <ranges>

namespace Globe {

namespace {

/// Online terrain may be flat above this level and as high as any mountain from there on.
constexpr int FirstTellingLevel = 10;

const HeightAnswer* AnswerOf(const Tile* tile, const void* feed)
{
    if (!tile)
        return nullptr;
    const auto found = tile->answers.find(feed);
    return found == tile->answers.end() ? nullptr : &found->second;
}

} // namespace

bool HeightLoader::Feed::hasTile(const TileKey& key) const
{
    return coverage() && key.level >= coverage()->minLevel && key.level <= coverage()->maxLevel &&
           coverage()->touches(key);
}

void HeightLoader::update(const Map& map)
{
    followMap(map);
    for (const auto& feed : m_feeds)
        takeAnswers(*feed);
    if (std::exchange(m_anyStale, false))
        for (Tile& root : m_tree.roots())
            renew(root);
}

void HeightLoader::followMap(const Map& map)
{
    std::vector<std::shared_ptr<Layer>> shown;
    for (const auto& layer : map.layers() | std::views::reverse)
        if (layer->isOpen() && layer->isVisible() && dynamic_cast<ElevationLayer*>(layer.get()))
            shown.push_back(layer);
    std::ranges::stable_partition(shown, [](const auto& layer) { return !layer->isOnline(); });
    const auto layerOf = [](const auto& feed) { return feed ? &feed->layer() : nullptr; };
    if (std::ranges::equal(shown, m_feeds, {}, &std::shared_ptr<Layer>::get, layerOf))
        return;

    auto before = std::exchange(m_feeds, {});
    for (const auto& layer : shown) {
        const auto kept = std::ranges::find(before, layer.get(), layerOf);
        m_feeds.push_back(kept != before.end() ? std::move(*kept)
                                               : std::make_unique<Feed>(layer, m_retry));
    }
    m_tree.forEach([&](Tile& tile) {
        for (const auto& gone : before)
            tile.answers.erase(gone.get());
    });
    markStale(GeoExtent::world(), 0);
    // Exact heights change at once, those of coarse tiles perhaps never.
    ++m_revision;
}

void HeightLoader::takeAnswers(Feed& feed)
{
    const int givenBefore = feed.fieldsGiven;
    for (const TileResult& result : feed.takeResults()) {
        Tile* tile = m_tree.find(result.key);
        if (!tile)
            continue;
        const bool isFirst = !AnswerOf(tile, &feed);
        HeightAnswer& answer = tile->answers[&feed];
        const bool differs = isFirst || answer.field.heightField() != result.heights.heightField();
        answer = {result.heights, result.outcome, Clock::now(), givenBefore,
                  result.generation != feed.generation};
        if (result.heights.isValid() && result.outcome == Outcome::Answered)
            ++feed.fieldsGiven;
        if (differs)
            m_anyStale = tile->heightsStale = true;
        if (differs && result.key.level == feed.coverage()->maxLevel)
            markStale(result.key.extent(), result.key.level);
    }
}

void HeightLoader::markStale(const GeoExtent& extent, int fromLevel)
{
    m_anyStale = true;
    m_tree.forEach([&](Tile& tile) {
        tile.heightsStale |= tile.key.level >= fromLevel && extent.overlaps(tile.key.extent());
    });
}

void HeightLoader::renew(Tile& tile)
{
    const bool changed = tile.heightsStale && compose(tile);
    m_revision += changed;
    for (Tile& child : tile.children) {
        child.heightsStale |= changed;
        renew(child);
    }
    tile.reach = reachOf(tile);
}

void HeightLoader::startChildren(Tile& tile)
{
    for (Tile& child : tile.children) {
        compose(child);
        child.reach = reachOf(child);
    }
}

/// True when the heights have changed.
bool HeightLoader::compose(Tile& tile) const
{
    std::vector<GeoHeightField> fields;
    for (const auto& feed : m_feeds) {
        // An ancestor's answer serves beyond the layer's last level, and until the tile's own
        // comes.
        const Tile* holder = &tile;
        while (holder && !AnswerOf(holder, feed.get()))
            holder = holder->parent;
        if (const HeightAnswer* answer = AnswerOf(holder, feed.get());
            answer && answer->field.isValid())
            fields.push_back(answer->field);
    }
    const bool slopes = tile.parent && tile.parent->range != HeightRange();
    const HeightGrid heights =
        slopes || !fields.empty()
            ? ComposeHeights(tile.key, fields, slopes ? &tile.parent->heights : nullptr)
            : HeightGrid{};
    tile.heightsStale = false;
    if (heights == tile.heights)
        return false;
    const auto [low, high] = std::ranges::minmax(heights);
    tile.heights = heights;
    tile.range = {low, high};
    tile.mesh = nullptr;
    return true;
}

HeightRange HeightLoader::reachOf(const Tile& tile) const
{
    HeightRange reach = tile.range;
    for (const Tile& child : tile.children)
        reach = reach.united(child.reach);
    // A small survey high up leaves no trace in coarse tiles, which must be split to find it.
    for (const auto& feed : m_feeds) {
        const auto& coverage = feed->coverage();
        if (coverage && coverage->heights && tile.key.level < coverage->maxLevel &&
            coverage->touches(tile.key) &&
            TileLength(tile.key.level) * 8 >
                TileLength(0) / 180 * std::min(coverage->extent.width(), coverage->extent.height()))
            reach = reach.united(*coverage->heights);
    }
    return reach;
}

std::optional<double> HeightLoader::exactHeightAt(double longitude, double latitude) const
{
    for (const auto& feed : m_feeds) {
        if (!feed->coverage() || !feed->coverage()->extent.contains(longitude, latitude))
            continue;
        const auto& layer = dynamic_cast<const ElevationLayer&>(feed->layer());
        const std::optional<float> height = layer.exactHeightAt(longitude, latitude);
        if (!height || !IsNoData(*height))
            return height;
    }
    return std::nullopt;
}

HeightRange HeightLoader::possibleRange(const Tile& tile) const
{
    const bool mayChange = std::ranges::any_of(m_feeds, [&](const auto& feed) {
        return feed->hasTile(tile.key) &&
               (tile.key.level < FirstTellingLevel || !AnswerOf(&tile, feed.get()));
    });
    if (!mayChange)
        return tile.reach;
    const auto margin = float(TileLength(tile.key.level) / 2);
    return tile.reach.united({std::max(tile.reach.low - margin, LowestGround),
                              std::min(tile.reach.high + margin, HighestGround)});
}

void HeightLoader::want(Tile& tile, double distance)
{
    for (const auto& feed : m_feeds) {
        const HeightAnswer* answer = AnswerOf(&tile, feed.get());
        if (!feed->hasTile(tile.key) || (answer && !isDue(*feed, *answer)))
            continue;
        if (feed->layer().isOnline() && tile.key.level > feed->coverage()->minLevel) {
            const HeightAnswer* above = AnswerOf(tile.parent, feed.get());
            if (!above || above->outdated || above->outcome == Outcome::Failed)
                continue;
            if (above->outcome == Outcome::Missing) {
                tile.answers[feed.get()] = {.outcome = Outcome::Missing};
                continue;
            }
        }
        feed->ask(tile.key, distance, feed->generation);
    }
}

bool HeightLoader::isDue(const Feed& feed, const HeightAnswer& answer) const
{
    const Clock::duration age = Clock::now() - answer.time;
    if (answer.outdated || (answer.outcome == Outcome::Failed && age >= m_retry.afterFailure))
        return true;
    // A layer that was busy is free again once it has given another field.
    const bool declined = answer.outcome == Outcome::Answered && !answer.field.isValid();
    return declined && feed.layer().isOnline() &&
           (age >= m_retry.afterDecline || feed.fieldsGiven != answer.layerProgress);
}

void HeightLoader::submit()
{
    for (const auto& feed : m_feeds)
        feed->submit();
}

void HeightLoader::invalidate(const Layer* layer, const GeoExtent& extent, int minLevel,
                              int maxLevel)
{
    for (const auto& feed : m_feeds) {
        if (layer && layer != &feed->layer())
            continue;
        ++feed->generation;
        m_tree.forEach([&](Tile& tile) {
            const auto answer = tile.answers.find(feed.get());
            if (answer != tile.answers.end() && tile.key.level >= minLevel &&
                tile.key.level <= maxLevel && extent.overlaps(tile.key.extent()))
                answer->second.outdated = true;
        });
    }
}

std::vector<TileQueue*> HeightLoader::queues()
{
    std::vector<TileQueue*> all;
    for (const auto& feed : m_feeds)
        all.push_back(&feed->queue());
    return all;
}

} // namespace Globe

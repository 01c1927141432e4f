#include "pointcloud/JlasBlockPlan.h"

#include "pointcloud/PackageLevelPlan.h"

#include <cmath>

namespace Terrolan {

using namespace JqDomain;
using JqAlgorithm::ClampedGridIndex;

namespace {

constexpr std::uint64_t PlannedBytes = 256 << 20;
constexpr std::uint64_t ShownBytes = 288 << 20;
constexpr std::uint64_t CachedBytes = 384 << 20;

/// Twice as many as a tile usually has at most.
constexpr std::uint64_t MostTilePoints = 500'000;
/// Of a tile that is divided.
constexpr std::uint64_t MostPartPoints = 100'000;
/// With fewer sample points than that, a half would be guesswork.
constexpr std::size_t LeastSample = 32;

/// The screen is -1 to 1; blocks are kept ready a little beyond it.
constexpr double Reach = 1.4;
constexpr MapExtent InReach = {-Reach, Reach, -Reach, Reach};
constexpr MapExtent Screen = {-1, 1, -1, 1};

/// Both ends belong to the tile, so it ends just below where the next one begins.
std::pair<double, double> TileSpan(double min, double max, int count, double tile)
{
    count = std::max(count, 1);
    const double size = std::max(max - min, 1.0) / count;
    const auto edge = [&](double number) { return std::fma(number, size, min); };
    return {edge(tile), tile + 1 == count ? max : std::nextafter(edge(tile + 1), -HUGE_VAL)};
}

using TileNumber = std::pair<std::uint32_t, std::uint32_t>;

std::uint32_t TileAt(double min, double max, int count, double position)
{
    return ClampedGridIndex((position - min) / std::max(max - min, 1.0) * count, count);
}

/// Whether the tile is far denser than usual, or lies beside a much denser one.
bool IsUneven(const JlasTileSummary& tile, const std::map<TileNumber, std::uint64_t>& counts)
{
    if (tile.pointCount > MostTilePoints)
        return true;
    for (const int x : {-1, 0, 1})
        for (const int y : {-1, 0, 1})
            if (const auto near = counts.find({tile.tileX + x, tile.tileY + y});
                near != counts.end() && near->second / 2 > tile.pointCount)
                return true;
    return false;
}

/// In normalised device coordinates. Nothing for a box that is wholly beyond one side.
std::optional<MapExtent> ScreenBox(const PointCloudBounds& box, const PointCloudViewProjection& m)
{
    PointCloudBounds seen = PointCloudBounds::Empty();
    int beyondForAll = 31;
    bool passesCamera = false;
    for (int corner = 0; corner < 8; ++corner) {
        const double x = corner & 1 ? box.maxX : box.minX;
        const double y = corner & 2 ? box.maxY : box.minY;
        const double z = corner & 4 ? box.maxZ : box.minZ;
        const auto clip = [&](int c) { return x * m[c] + y * m[4 + c] + z * m[8 + c] + m[12 + c]; };
        const double cx = clip(0), cy = clip(1), w = clip(3);
        if (!std::isfinite(cx + cy + w))
            return {};
        beyondForAll &= (w <= 0) | (cx < -Reach * w) << 1 | (cx > Reach * w) << 2 |
                        (cy < -Reach * w) << 3 | (cy > Reach * w) << 4;
        if (w > 0)
            seen.Include(cx / w, cy / w, 0);
        else
            passesCamera = true;
    }
    if (beyondForAll)
        return {};
    return passesCamera ? InReach : seen.Range();
}

double AreaInReach(const MapExtent& box)
{
    const MapExtent near = box.Intersected(InReach);
    return std::max(near.Width(), 0.0) * std::max(near.Height(), 0.0);
}

/// How much of the block is near the screen: 1 for one without area.
double VisibleShare(const MapExtent& box)
{
    const double share = AreaInReach(box) / (box.Width() * box.Height());
    return share < 1 ? share : 1;
}

double BudgetFor(const MapExtent& box, double pixels)
{
    return std::clamp(AreaInReach(box) * pixels / 2, 1024.0, 1'500'000.0);
}

double PriorityFor(const MapExtent& box, bool onScreen)
{
    const double x = std::clamp((box.minX + box.maxX) / 2, -2.0, 2.0);
    const double y = std::clamp((box.minY + box.maxY) / 2, -2.0, 2.0);
    return (onScreen ? 0 : 100) + x * x + y * y;
}

} // namespace

JlasBlockPlan::JlasBlockPlan(const PointCloudPackageInfo& info,
                             std::span<const PointCloudPackagePoint> sample)
{
    if (info.levels.empty())
        return;
    for (const JlasLevelRecord& level : info.levels)
        m_steps.push_back(std::max<std::uint64_t>(level.sampleStep, 1));
    const JlasLevelRecord& finest = info.levels.front();
    std::map<TileNumber, Sample> samples;
    for (const PointCloudPackagePoint& point : sample)
        samples[{TileAt(info.minX, info.maxX, finest.tileCountX, point.x),
                 TileAt(info.minY, info.maxY, finest.tileCountY, point.y)}]
            .push_back({point.x, point.y});
    std::map<TileNumber, std::uint64_t> counts;
    for (const JlasTileSummary& tile : info.finestTiles)
        counts[{tile.tileX, tile.tileY}] = tile.pointCount;
    for (const JlasTileSummary& tile : info.finestTiles) {
        const auto [west, east] = TileSpan(info.minX, info.maxX, finest.tileCountX, tile.tileX);
        const auto [south, north] = TileSpan(info.minY, info.maxY, finest.tileCountY, tile.tileY);
        addDivided({.tile = int(&tile - info.finestTiles.data()),
                    .bounds = {west, east, south, north, tile.minZ, tile.maxZ},
                    .pointCount = tile.pointCount,
                    .isUneven = IsUneven(tile, counts)},
                   samples[{tile.tileX, tile.tileY}]);
    }
}

/// Halves an uneven block, by its sample, until its parts are small enough.
void JlasBlockPlan::addDivided(Block block, std::span<Sample::value_type> sample)
{
    if (block.isUneven && block.pointCount > MostPartPoints && sample.size() >= LeastSample) {
        const MapExtent box = block.bounds.Range();
        const int axis = box.Width() < box.Height();
        const auto along = [axis](const auto& point) { return point[axis]; };
        const auto middle = sample.begin() + sample.size() / 2;
        std::ranges::nth_element(sample, middle, {}, along);
        const double cut = (*middle)[axis];
        const auto upper =
            std::ranges::partition(sample, [&](const auto& point) { return point[axis] < cut; });
        const std::size_t lowerSize = sample.size() - upper.size();
        if (lowerSize > 0) { // else they all lie on one line
            Block lower = block;
            (axis ? lower.bounds.maxY : lower.bounds.maxX) = std::nextafter(cut, -HUGE_VAL);
            (axis ? block.bounds.minY : block.bounds.minX) = cut;
            lower.pointCount =
                std::uint64_t(double(block.pointCount) * double(lowerSize) / double(sample.size()));
            block.pointCount -= lower.pointCount;
            addDivided(std::move(lower), sample.first(lowerSize));
            return addDivided(std::move(block), upper);
        }
    }
    m_blocks.push_back(std::move(block));
}

void JlasBlockPlan::select(const PointCloudViewProjection& viewProjection, int width, int height,
                           double densityScale)
{
    const double scale = std::max(densityScale, 1.0);
    const double pixels = double(width) * height * scale * scale;
    std::vector<Wish> wishes;
    for (int i = 0; i < blockCount(); ++i) {
        const auto box = ScreenBox(m_blocks[i].bounds, viewProjection);
        if (!box)
            continue;
        // A level may leave only half a point for each pixel, and fewer in a sparse corner. Beside
        // ground with all its points, that would show as a seam.
        const double budget = BudgetFor(*box, pixels) * (m_blocks[i].isUneven ? 2 : 1);
        const bool onScreen = !box->Misses(Screen);
        wishes.push_back({{i, levelFor(m_blocks[i], VisibleShare(*box), budget, onScreen)},
                          PriorityFor(*box, onScreen),
                          budget});
    }
    std::ranges::stable_sort(wishes, {}, &Wish::priority);

    clearSelection();
    m_selection = std::move(wishes);
    coarsenToFitMemory();
    for (const Wish& wish : m_selection)
        m_blocks[wish.key.block].wish = wish;
}

void JlasBlockPlan::clearSelection()
{
    for (const Wish& wish : m_selection)
        m_blocks[wish.key.block].wish.reset();
    m_selection.clear();
}

int JlasBlockPlan::levelFor(const Block& block, double visibleShare, double budget,
                            bool onScreen) const
{
    const auto pointsAt = [&](int level) {
        return double(block.pointCount) * visibleShare / double(m_steps[level]);
    };
    int level = 0;
    while (level < coarsest() && pointsAt(level) > budget)
        ++level;
    if (!onScreen)
        level = std::min(level + 1, coarsest());

    // A small move across a threshold changes nothing, or the block would flicker.
    if (const auto& last = block.wish; last && std::abs(level - last->key.level) == 1 &&
                                       budget >= last->budget / 1.25 &&
                                       budget <= last->budget * 1.25) {
        const double points = pointsAt(last->key.level);
        if (points < budget * 1.4 && points > budget / 5.6)
            return last->key.level;
    }
    return level;
}

void JlasBlockPlan::coarsenToFitMemory()
{
    double planned = 0; // a package may claim any count
    for (Wish& wish : m_selection) {
        JlasBlockKey& key = wish.key;
        const auto bytes = [&] {
            return (double(m_blocks[key.block].pointCount / m_steps[key.level]) + 1) *
                   BytesPerPoint;
        };
        while (key.level < coarsest() && planned + bytes() > PlannedBytes)
            ++key.level;
        planned += bytes();
    }
}

std::vector<JlasBlockKey> JlasBlockPlan::missing(std::size_t most) const
{
    std::vector<JlasBlockKey> keys;
    for (const Wish& wish : m_selection) {
        if (keys.size() == most)
            break;
        const Block& block = m_blocks[wish.key.block];
        if (!block.cached.contains(wish.key.level) &&
            std::ranges::count(block.failed, wish.key.level) == 0)
            keys.push_back(wish.key);
    }
    return keys;
}

void JlasBlockPlan::addLoaded(JlasBlockKey key, std::uint64_t pointCount)
{
    const Cached entry = {pointCount * BytesPerPoint, ++m_useClock};
    if (m_blocks[key.block].cached.emplace(key.level, entry).second)
        m_cacheBytes += entry.bytes;
}

void JlasBlockPlan::addFailed(JlasBlockKey key)
{
    m_blocks[key.block].failed.push_back(key.level);
}

JlasBlockPlan::Changes JlasBlockPlan::apply()
{
    Changes changes;
    for (int i = 0; i < blockCount(); ++i)
        if (m_blocks[i].shown && !m_blocks[i].wish)
            show(i, {}, changes);

    std::vector<JlasBlockKey> waiting;
    for (const Wish& wish : m_selection)
        if (!showIfRoom(wish.key, changes))
            waiting.push_back(wish.key);
    // Later blocks may have made room by becoming coarser.
    for (const JlasBlockKey key : waiting)
        showIfRoom(key, changes);

    evict(changes);
    return changes;
}

/// False only when it is cached and there is no room.
bool JlasBlockPlan::showIfRoom(JlasBlockKey key, Changes& changes)
{
    Block& block = m_blocks[key.block];
    const auto cached = block.cached.find(key.level);
    if (cached == block.cached.end())
        return true;
    cached->second.lastUse = ++m_useClock;
    if (block.shown == key.level)
        return true;
    const std::uint64_t replaced = block.shown ? block.cached.at(*block.shown).bytes : 0;
    if (m_shownBytes - replaced + cached->second.bytes > ShownBytes)
        return false;
    show(key.block, key.level, changes);
    return true;
}

void JlasBlockPlan::show(int index, std::optional<int> level, Changes& changes)
{
    Block& block = m_blocks[index];
    changes.switches.push_back({index, block.shown, level});
    if (block.shown)
        m_shownBytes -= block.cached.at(*block.shown).bytes;
    if (level)
        m_shownBytes += block.cached.at(*level).bytes;
    block.shown = level;
}

void JlasBlockPlan::evict(Changes& changes)
{
    if (m_cacheBytes <= CachedBytes)
        return;
    // What is wanted stays even while it isn't shown: it would only be loaded again, for ever.
    std::vector<std::pair<std::uint64_t, JlasBlockKey>> spare;
    for (int i = 0; i < blockCount(); ++i) {
        const Block& block = m_blocks[i];
        for (const auto& [level, cached] : block.cached)
            if (block.shown != level && !(block.wish && block.wish->key.level == level))
                spare.emplace_back(cached.lastUse, JlasBlockKey{i, level});
    }
    std::ranges::sort(spare);
    for (const auto& [lastUse, key] : spare) {
        if (m_cacheBytes <= CachedBytes)
            break;
        m_cacheBytes -= m_blocks[key.block].cached.extract(key.level).mapped().bytes;
        changes.evicted.push_back(key);
    }
}

} // namespace Terrolan

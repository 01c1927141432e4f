#include "tiles/ImageFeed.h"

namespace Globe {

namespace {

constexpr std::size_t MostEntries = 50000;

} // namespace

bool ImageFeed::takeImages(std::uint64_t frame, const GeoPoint& middle)
{
    m_frame = frame;
    m_middle = middle;
    bool any = false;
    for (const TileResult& result : takeResults()) {
        if (result.generation != m_generation)
            continue;
        const bool isEmpty = result.outcome == Outcome::Answered && result.image.isNull();
        Entry& entry = m_entries[result.key.id()];
        m_bytes += result.image.sizeInBytes() - entry.image.sizeInBytes();
        entry = {result.key, isEmpty ? Outcome::Missing : result.outcome, result.image,
                 Clock::now(), frame};
        any |= result.outcome != Outcome::Failed;
    }
    return any;
}

ImageFeed::Entry* ImageFeed::entryOf(const TileKey& key)
{
    const auto found = m_entries.find(key.id());
    return found == m_entries.end() ? nullptr : &found->second;
}

ImageFeed::Best ImageFeed::bestFor(const TileKey& wanted, double distance)
{
    if (wanted.level < coverage()->minLevel || !coverage()->touches(wanted))
        return {{}, Progress::Final};
    const TileKey target = wanted.ancestor(std::min(wanted.level, coverage()->maxLevel));
    const Progress progress = pursue(target, distance);
    for (int level = target.level; level >= coverage()->minLevel; --level) {
        if (Entry* entry = entryOf(target.ancestor(level)); entry && !entry->image.isNull()) {
            entry->lastUsedFrame = m_frame;
            return {{wanted, entry->key, entry->image}, progress};
        }
    }
    return {{}, progress};
}

/// Asks for the next tile on the way to the best image.
ImageFeed::Progress ImageFeed::pursue(TileKey target, double distance)
{
    if (const Entry* own = entryOf(target); own && !own->image.isNull())
        return Progress::Final;

    // A server is asked level by level, so that one that ends at some level gets no request below
    // it, and a dead one a handful rather than hundreds.
    const bool isOnline = layer().isOnline();
    const int first = std::min(
        std::max(coverage()->minLevel, MatchingLevel(coverage()->profile, 0)), target.level);
    const Entry* above = nullptr;
    bool hasPicture = false;
    for (int level = first; level <= target.level; ++level) {
        const TileKey key = target.ancestor(level);
        const Entry* entry = entryOf(key);
        const bool isAboveMissing = above && above->outcome == Outcome::Missing;
        above = entry;
        if (entry && entry->outcome == Outcome::Missing) {
            if (hasPicture || level == target.level)
                return level == first ? Progress::Final : pursue(key.parent(), distance);
            continue;
        }
        if (entry && entry->outcome == Outcome::Failed) {
            if (Clock::now() - entry->time >= m_retryAfter)
                ask(key, distance, m_generation);
            return Progress::Stalled;
        }
        hasPicture |= entry != nullptr;
        if (level < target.level && (entry || !isOnline))
            continue;
        // Orthophotos and regional maps begin at a fine level, which has to be searched for. Were
        // every tile to take part, a server that has nothing here would get hundreds of requests.
        if (isOnline && !hasPicture && level > first && !isBesidePicture(key) &&
            !(isAboveMissing && isInTheMiddle(key)))
            continue;
        ask(key, distance, m_generation);
        return Progress::Loading;
    }
    return Progress::Stalled;
}

bool ImageFeed::isBesidePicture(const TileKey& key)
{
    for (int x = key.x - 1; x <= key.x + 1; ++x)
        for (int y = key.y - 1; y <= key.y + 1; ++y)
            if (const Entry* entry = entryOf({key.level, x, y});
                entry && entry->outcome == Outcome::Answered)
                return true;
    return false;
}

/// True for four tiles of each level.
bool ImageFeed::isInTheMiddle(const TileKey& key) const
{
    const Profile profile = coverage()->profile;
    const GeoExtent extent = key.extent(profile);
    const double east = std::remainder(m_middle.longitude - extent.west - extent.width() / 2, 360);
    const double south = std::ldexp(RowFraction(profile, m_middle.latitude), key.level) - key.y;
    return std::abs(east) < extent.width() && std::abs(south - 0.5) < 1;
}

void ImageFeed::trim(qsizetype bytes)
{
    if (m_entries.size() > MostEntries)
        std::erase_if(m_entries, [](const auto& item) { return item.second.image.isNull(); });
    if (m_bytes <= bytes)
        return;
    std::vector<Entry*> unused;
    for (auto& [id, entry] : m_entries)
        if (!entry.image.isNull() && entry.lastUsedFrame != m_frame)
            unused.push_back(&entry);
    std::ranges::sort(unused, {}, &Entry::lastUsedFrame);
    for (Entry* entry : unused) {
        if (m_bytes <= bytes)
            break;
        m_bytes -= std::exchange(entry->image, {}).sizeInBytes();
    }
}

void ImageFeed::forget(const GeoExtent& extent, int minLevel, int maxLevel)
{
    ++m_generation;
    std::erase_if(m_entries, [&](const auto& item) {
        const Entry& entry = item.second;
        const int level = entry.key.level - MatchingLevel(coverage()->profile, 0);
        const bool goes = level >= minLevel && level <= maxLevel &&
                          extent.overlaps(entry.key.extent(coverage()->profile));
        if (goes)
            m_bytes -= entry.image.sizeInBytes();
        return goes;
    });
}

} // namespace Globe

#include "levelstore/RasterBlockCache.h"

namespace Terrolan {

RasterBlockPtr RasterBlockCache::find(const BlockKey& key)
{
    const std::lock_guard lock(m_mutex);
    const auto found = m_index.find(key);
    if (found == m_index.end())
        return nullptr;
    m_entries.splice(m_entries.begin(), m_entries, found->second);
    return found->second->second;
}

void RasterBlockCache::insert(const BlockKey& key, RasterBlockPtr block)
{
    const std::int64_t bytes = std::ssize(block->data);
    if (bytes == 0 || bytes > m_budgetBytes)
        return;
    const std::lock_guard lock(m_mutex);
    if (const auto found = m_index.find(key); found != m_index.end())
        return m_entries.splice(m_entries.begin(), m_entries, found->second);
    m_entries.emplace_front(key, std::move(block));
    m_index.emplace(key, m_entries.begin());
    m_cachedBytes += bytes;
    while (m_cachedBytes > m_budgetBytes)
        erase(std::prev(m_entries.end()));
}

void RasterBlockCache::purge(const std::string& storeKey)
{
    const std::lock_guard lock(m_mutex);
    for (auto entry = m_entries.begin(); entry != m_entries.end();)
        entry = entry->first.storeKey == storeKey ? erase(entry) : std::next(entry);
}

RasterBlockCache::Entries::iterator RasterBlockCache::erase(Entries::iterator entry)
{
    m_cachedBytes -= std::ssize(entry->second->data);
    m_index.erase(entry->first);
    return m_entries.erase(entry);
}

} // namespace Terrolan

#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <mutex>

namespace DeVozIO {

/// Keeps the values that were last used, up to a number of bytes. For any thread; what is dropped
/// stays alive for those who hold it.
template <class Key, class Value>
class SharedCache {
public:
    using Pointer = std::shared_ptr<const Value>;

    explicit SharedCache(std::uint64_t limitBytes) : m_limit(limitBytes) {}

    Pointer Find(const Key& key)
    {
        const std::lock_guard lock(m_mutex);
        return Use(key);
    }

    /// Returns the value of another thread, if that was faster. One beyond the limit isn't kept.
    Pointer Insert(const Key& key, Pointer value, std::uint64_t bytes)
    {
        const std::lock_guard lock(m_mutex);
        if (Pointer known = Use(key))
            return known;
        if (bytes > m_limit)
            return value;
        while (m_total + bytes > m_limit)
            Erase(std::prev(m_recent.end()));
        m_recent.push_front({key, value, bytes});
        m_total += bytes;
        m_places.emplace(key, m_recent.begin());
        return value;
    }

    void DropIf(const auto& isUnwantedKey)
    {
        const std::lock_guard lock(m_mutex);
        for (Place entry = m_recent.begin(); entry != m_recent.end();)
            entry = isUnwantedKey(entry->key) ? Erase(entry) : std::next(entry);
    }

private:
    struct Entry {
        Key key;
        Pointer value;
        std::uint64_t bytes;
    };
    using Place = typename std::list<Entry>::iterator;

    Pointer Use(const Key& key)
    {
        const auto found = m_places.find(key);
        if (found == m_places.end())
            return {};
        m_recent.splice(m_recent.begin(), m_recent, found->second);
        return found->second->value;
    }

    Place Erase(Place entry)
    {
        m_total -= entry->bytes;
        m_places.erase(entry->key);
        return m_recent.erase(entry);
    }

    const std::uint64_t m_limit;
    std::mutex m_mutex;
    std::list<Entry> m_recent; // the last used first
    std::map<Key, Place> m_places;
    std::uint64_t m_total = 0;
};

} // namespace DeVozIO

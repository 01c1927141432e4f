#pragma once

#include "geo/GeoHeightField.h"
#include "geo/TileKey.h"

#include <QCache>

#include <mutex>

namespace Terrolan {

/// The tiles of an elevation layer that were used last. Any thread may use it.
class HeightFieldCache {
public:
    explicit HeightFieldCache(int capacity) : m_fields(capacity) {}

    /// Invalid when it isn't there.
    Globe::GeoHeightField find(const Globe::TileKey& key)
    {
        const std::lock_guard lock(m_mutex);
        const Globe::GeoHeightField* field = m_fields.object(key.id());
        return field ? *field : Globe::GeoHeightField();
    }

    /// Gives the field back.
    Globe::GeoHeightField store(const Globe::TileKey& key, const Globe::GeoHeightField& field)
    {
        const std::lock_guard lock(m_mutex);
        m_fields.insert(key.id(), new Globe::GeoHeightField(field));
        return field;
    }

private:
    std::mutex m_mutex;
    QCache<std::uint64_t, Globe::GeoHeightField> m_fields;
};

} // namespace Terrolan

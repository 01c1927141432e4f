#pragma once

#include "net/HttpClient.h"

#include <QDateTime>

#include <optional>

namespace Globe {

/// A tile as a server gave it, with what it said about asking again.
struct CachedTile {
    CachedTile() = default;
    explicit CachedTile(const HttpResponse& response);

    /// Empty: the server has no such tile.
    QByteArray body;
    QByteArray entityTag;
    std::chrono::seconds lifetime{};
    /// Set by reading.
    QDateTime checked;

    bool isDue() const;
};

/// The tiles of one source on disk. Any thread may use it.
class TileCache {
public:
    /// With an empty folder nothing is kept.
    explicit TileCache(QString folder = {}) : m_folder(std::move(folder)) {}

    std::optional<CachedTile> read(const QString& name) const;
    void write(const QString& name, const CachedTile& tile) const;

private:
    QString m_folder;
};

} // namespace Globe

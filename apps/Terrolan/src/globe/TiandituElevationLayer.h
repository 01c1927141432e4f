#pragma once

#include "globe/HeightFieldCache.h"
#include "map/Layer.h"

#include <QDeadlineTimer>
#include <QHash>

namespace Terrolan {

/// The online terrain of Tianditu, in tiles of 65 x 65 heights.
///
/// Levels 0 to 9 are flat. Level 10 is fetched, and serves 11 to 13 too. Level 14, which serves all
/// deeper ones, is only ever read from the disk cache. One request runs at a time; meanwhile, while
/// fetching is suspended, and for 8 s after a tile has failed, tiles that need one are declined.
/// The first events of each kind go to "data/runtime.log", never with the token.
class TiandituElevationLayer final : public Globe::ElevationLayer {
public:
    struct Options {
        QString token;
        /// Scheme and host; {s} stands for the number of one of its eight servers.
        QString host;
        /// Not sent when empty.
        QString referer;
    };

    explicit TiandituElevationLayer(Options options);

    /// From any thread.
    void setRemoteFetchSuspended(bool suspended) { m_suspended = suspended; }

    bool isOnline() const override { return true; }
    /// One may wait for the server while the other answers from the caches.
    int loaderCount() const override { return 2; }
    Globe::GeoHeightField createHeightFieldImplementation(const Globe::TileKey& key,
                                                          Globe::TileRequest& request) override;

private:
    struct Question;

    Globe::Status openImplementation() override;

    Globe::GeoHeightField fetchRemote(const Question& question);
    QByteArray download(const Question& question) const;
    QString tileRequestUrl(const Globe::TileKey& source) const;
    QString masked(QString text) const;

    Globe::GeoHeightField decodeSource(const Question& question, const QByteArray& payload);
    Globe::GeoHeightField deriveRequestTile(const Question& question,
                                            const Globe::GeoHeightField& source);
    Globe::GeoHeightField fail(const Question& question);
    Globe::GeoHeightField resampleFromAncestor(const Question& question);
    Globe::GeoHeightField loadSourceTile(const Globe::TileKey& key);

    QString diskCachePath(const Globe::TileKey& key) const;
    QByteArray readDiskCache(const Globe::TileKey& key) const;
    bool recentlyFailed(const Globe::TileKey& source);

    const Options m_options;
    const QString m_cacheFolder;
    HeightFieldCache m_cache{2048};
    std::atomic<bool> m_suspended = false;
    std::mutex m_fetchSlot;
    std::mutex m_failuresMutex;
    QHash<std::uint64_t, QDeadlineTimer> m_failures;
};

} // namespace Terrolan

#pragma once

#include "net/TileCache.h"
#include "net/TileRequest.h"

#include <atomic>

namespace Globe {

/// Whether an address is for the web rather than a file.
bool IsWebAddress(const QString& address);

/// Gets the files of one tile source from the web or from a folder. Web tiles are kept on disk
/// where that is possible, and renewed when their time has passed and the server answers. Any
/// thread may use it.
class TileFetcher {
public:
    /// Takes the bytes if they are what was asked for: servers send error pages with code 200.
    using Decoder = std::function<bool(const QByteArray&)>;

    /// `source` tells this source from others in `cacheFolder`, which may be empty. Only its hash
    /// is written, since it may hold a token.
    TileFetcher(const QString& source, HttpHeaders headers, const QString& cacheFolder);

    /// From the cache, where the file is called `name`, else from the address. When it is false,
    /// the request's outcome says why, and what `decode` may have taken no longer holds.
    bool fetch(const QString& address, const QString& name, const Decoder& decode,
               TileRequest& request) const;
    /// Asks the server in any case: the cache serves only when it doesn't answer.
    bool fetchFresh(const QString& address, const QString& name, const Decoder& decode,
                    TileRequest& request) const;

private:
    using Clock = std::chrono::steady_clock;

    Outcome fetchFromWeb(const QString& address, const QString& name, const Decoder& decode,
                         const TileRequest& request, bool always) const;
    HttpResponse ask(const QString& address, const std::optional<CachedTile>& kept,
                     const TileRequest& request) const;

    QByteArray m_sourceHash;
    HttpHeaders m_headers;
    TileCache m_cache;
    /// After a silence of the server: what is cached serves until then.
    mutable std::atomic<Clock::time_point> m_silentUntil = Clock::time_point();
};

} // namespace Globe

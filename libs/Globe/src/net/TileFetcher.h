#pragma once

#include "net/HttpClient.h"
#include "net/TileRequest.h"

namespace Globe {

/// Whether an address is for the web rather than a file.
bool IsWebAddress(const QString& address);

/// Gets the files of one tile source from the web or from a folder. Web tiles are kept on disk
/// where that is possible. Any thread may use it.
class TileFetcher {
public:
    /// Takes the bytes if they are what was asked for: servers send error pages with code 200.
    using Decoder = std::function<bool(const QByteArray&)>;

    /// `source` tells this source from others in `cacheFolder`, which may be empty. Only its hash
    /// is written, since it may hold a token.
    TileFetcher(const QString& source, HttpHeaders headers, const QString& cacheFolder);

    /// From the cache, where the file is called `name`, else from the address. When `decode` has
    /// taken nothing, the request's outcome says why.
    bool fetch(const QString& address, const QString& name, const Decoder& decode,
               TileRequest& request) const;
    /// For a file that may change: the cache serves only when the address fails.
    bool fetchFresh(const QString& address, const QString& name, const Decoder& decode,
                    TileRequest& request) const;

private:
    bool readCache(const QString& name, const Decoder& decode) const;
    /// An empty file stands for a tile that the server didn't have.
    bool isKnownMissing(const QString& name) const;
    void writeCache(const QString& name, const QByteArray& bytes) const;
    Outcome download(const QString& address, const QString& name, const Decoder& decode,
                     const TileRequest& request) const;

    HttpHeaders m_headers;
    QString m_folder;
};

} // namespace Globe

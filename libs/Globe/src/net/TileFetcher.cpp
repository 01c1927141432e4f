#include "net/TileFetcher.h"

#include <QCryptographicHash>
#include <QFile>
#include <QUrl>

namespace Globe {

namespace {

using namespace std::chrono_literals;

/// How long a cached tile that is due waits for its server, and for how long it is spared that
/// after a silence.
constexpr auto Patience = 3s;
constexpr auto RestAfterSilence = 1min;

Outcome ReadFile(const QString& address, const TileFetcher::Decoder& decode)
{
    QFile file(address.startsWith("file:") ? QUrl(address).toLocalFile() : address);
    if (!file.exists())
        return Outcome::Missing;
    const bool taken = file.size() <= HttpRequest().maximumBytes &&
                       file.open(QIODevice::ReadOnly) && decode(file.read(file.size()));
    return taken ? Outcome::Answered : Outcome::Failed;
}

Outcome Use(const CachedTile& tile, const TileFetcher::Decoder& decode)
{
    return tile.body.isEmpty() ? Outcome::Missing
           : decode(tile.body) ? Outcome::Answered
                               : Outcome::Failed;
}

} // namespace

bool IsWebAddress(const QString& address)
{
    return address.startsWith("http://", Qt::CaseInsensitive) ||
           address.startsWith("https://", Qt::CaseInsensitive);
}

TileFetcher::TileFetcher(const QString& source, HttpHeaders headers, const QString& cacheFolder)
    : m_sourceHash(QCryptographicHash::hash(source.toUtf8(), QCryptographicHash::Sha256)),
      m_headers(std::move(headers))
{
    if (!cacheFolder.isEmpty() && IsWebAddress(source))
        m_cache = TileCache(cacheFolder + "/" + m_sourceHash.toHex().left(24) + "/");
}

bool TileFetcher::fetch(const QString& address, const QString& name, const Decoder& decode,
                        TileRequest& request) const
{
    request.outcome = IsWebAddress(address) ? fetchFromWeb(address, name, decode, request, false)
                                            : ReadFile(address, decode);
    return request.outcome == Outcome::Answered;
}

bool TileFetcher::fetchFresh(const QString& address, const QString& name, const Decoder& decode,
                             TileRequest& request) const
{
    request.outcome = IsWebAddress(address) ? fetchFromWeb(address, name, decode, request, true)
                                            : ReadFile(address, decode);
    return request.outcome == Outcome::Answered;
}

Outcome TileFetcher::fetchFromWeb(const QString& address, const QString& name,
                                  const Decoder& decode, const TileRequest& request,
                                  bool always) const
{
    std::optional<CachedTile> kept = m_cache.read(name);
    const Outcome before = kept ? Use(*kept, decode) : Outcome::Failed;
    if (before == Outcome::Failed)
        kept.reset();
    // Pictures that begin at a fine level are found past the missing ones, without a network too.
    const bool isDue = always || before == Outcome::Missing || !kept || kept->isDue();
    if (kept && (!isDue || Clock::now() < m_silentUntil.load()))
        return before;

    const HttpResponse response = ask(address, kept, request);
    CachedTile tile(response);
    if (response.code == 304 && kept) {
        tile.body = kept->body;
        tile.entityTag = kept->entityTag;
        m_cache.write(name, tile);
        return before;
    }
    if (response.code == 404 || response.code == 204) {
        m_cache.write(name, {});
        return Outcome::Missing;
    }
    if (response.ok && decode(response.body)) {
        m_cache.write(name, tile);
        return Outcome::Answered;
    }
    return kept ? Use(*kept, decode) : Outcome::Failed;
}

HttpResponse TileFetcher::ask(const QString& address, const std::optional<CachedTile>& kept,
                              const TileRequest& request) const
{
    HttpRequest question{.url = address, .headers = m_headers, .line = m_sourceHash};
    if (kept) {
        // Without the tag, the date would have to do. But many servers answer 304 to any tile that
        // is older than the date, and a folder of new pictures may well be.
        question.headers.append({"If-None-Match", kept->entityTag});
        question.patience = Patience;
    }
    const HttpResponse response = HttpClient::get(question, request.canceled());
    if (response.code != 0)
        m_silentUntil = Clock::time_point();
    else if (!request.isCanceled())
        m_silentUntil = Clock::now() + RestAfterSilence;
    return response;
}

} // namespace Globe

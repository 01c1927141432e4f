#include "net/TileFetcher.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QUrl>

namespace Globe {

namespace {

Outcome ReadFile(const QString& address, const TileFetcher::Decoder& decode)
{
    QFile file(address.startsWith("file:") ? QUrl(address).toLocalFile() : address);
    if (!file.exists())
        return Outcome::Missing;
    const bool taken = file.size() <= HttpRequest().maximumBytes &&
                       file.open(QIODevice::ReadOnly) && decode(file.read(file.size()));
    return taken ? Outcome::Answered : Outcome::Failed;
}

} // namespace

bool IsWebAddress(const QString& address)
{
    return address.startsWith("http://", Qt::CaseInsensitive) ||
           address.startsWith("https://", Qt::CaseInsensitive);
}

TileFetcher::TileFetcher(const QString& source, HttpHeaders headers, const QString& cacheFolder)
    : m_headers(std::move(headers))
{
    const QByteArray hash = QCryptographicHash::hash(source.toUtf8(), QCryptographicHash::Sha256);
    if (!cacheFolder.isEmpty() && IsWebAddress(source))
        m_folder = cacheFolder + "/" + hash.toHex().left(24) + "/";
}

bool TileFetcher::fetch(const QString& address, const QString& name, const Decoder& decode,
                        TileRequest& request) const
{
    request.outcome =
        readCache(name, decode) ? Outcome::Answered : download(address, name, decode, request);
    // Pictures that begin at a fine level are found past the missing ones, without a network too.
    if (request.outcome == Outcome::Missing)
        writeCache(name, {});
    else if (request.outcome == Outcome::Failed && isKnownMissing(name))
        request.outcome = Outcome::Missing;
    return request.outcome == Outcome::Answered;
}

bool TileFetcher::fetchFresh(const QString& address, const QString& name, const Decoder& decode,
                             TileRequest& request) const
{
    request.outcome = download(address, name, decode, request);
    if (request.outcome == Outcome::Failed && readCache(name, decode))
        request.outcome = Outcome::Answered;
    return request.outcome == Outcome::Answered;
}

bool TileFetcher::readCache(const QString& name, const Decoder& decode) const
{
    return !m_folder.isEmpty() && ReadFile(m_folder + name, decode) == Outcome::Answered;
}

bool TileFetcher::isKnownMissing(const QString& name) const
{
    const QFileInfo file(m_folder + name);
    return !m_folder.isEmpty() && file.exists() && file.size() == 0;
}

void TileFetcher::writeCache(const QString& name, const QByteArray& bytes) const
{
    if (m_folder.isEmpty() || !QDir().mkpath(QFileInfo(m_folder + name).path()))
        return;
    QSaveFile file(m_folder + name);
    if (file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush())
        file.commit();
}

Outcome TileFetcher::download(const QString& address, const QString& name, const Decoder& decode,
                              const TileRequest& request) const
{
    if (!IsWebAddress(address))
        return ReadFile(address, decode);
    const HttpResponse response = HttpClient::get({address, m_headers}, request.canceled());
    if (response.code == 404 || response.code == 204)
        return Outcome::Missing;
    if (!response.ok || !decode(response.body))
        return Outcome::Failed;
    writeCache(name, response.body);
    return Outcome::Answered;
}

} // namespace Globe

#include "net/TileCache.h"

#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QSaveFile>

namespace Globe {

namespace {

using std::chrono::seconds;

constexpr seconds CustomaryLifetime = std::chrono::hours(12);

/// Files of earlier versions don't begin with it: they hold the body alone.
constexpr char Mark[] = "JqTile1";

std::optional<seconds> MaxAgeOf(const QByteArray& cacheControl)
{
    std::optional<seconds> age;
    for (const QByteArray& part : cacheControl.toLower().split(',')) {
        const QByteArray term = part.trimmed();
        if (term == "no-cache" || term == "no-store")
            return seconds(0);
        if (term.startsWith("max-age="))
            age = seconds(term.mid(8).replace('"', "").toLongLong());
    }
    return age;
}

seconds LifetimeOf(const HttpResponse& response)
{
    if (const auto age = MaxAgeOf(response.header("Cache-Control")))
        return std::max(*age - seconds(response.header("Age").toLongLong()), seconds(0));
    const QByteArray expires = response.header("Expires");
    if (expires.isEmpty())
        return CustomaryLifetime;
    const auto timeOf = [](const QByteArray& text) {
        QDateTime time =
            QLocale::c().toDateTime(QString::fromLatin1(text), "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
        time.setTimeSpec(Qt::UTC);
        return time;
    };
    // By the server's own clock. A time that can't be read, such as 0, is past.
    const QDateTime end = timeOf(expires), sent = timeOf(response.header("Date"));
    const QDateTime now = sent.isValid() ? sent : QDateTime::currentDateTimeUtc();
    return seconds(end.isValid() ? std::max(now.secsTo(end), qint64(0)) : 0);
}

} // namespace

CachedTile::CachedTile(const HttpResponse& response)
    : body(response.body), entityTag(response.header("ETag")), lifetime(LifetimeOf(response))
{
}

bool CachedTile::isDue() const
{
    const seconds age(checked.secsTo(QDateTime::currentDateTimeUtc()));
    return age < seconds(0) || age >= lifetime; // the clock may have been set back
}

std::optional<CachedTile> TileCache::read(const QString& name) const
{
    QFile file(m_folder + name);
    if (m_folder.isEmpty() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    CachedTile tile;
    tile.checked = file.fileTime(QFileDevice::FileModificationTime);
    if (file.peek(sizeof Mark) != QByteArray(Mark, sizeof Mark)) {
        tile.body = file.readAll();
        tile.lifetime = CustomaryLifetime;
        return tile;
    }
    file.skip(sizeof Mark);
    QDataStream stream(&file);
    stream.setVersion(QDataStream::Qt_6_0);
    qint64 lifetime = 0;
    QByteArray unused;
    stream >> lifetime >> tile.entityTag >> unused >> tile.body;
    tile.lifetime = seconds(lifetime);
    return stream.status() == QDataStream::Ok ? std::optional(tile) : std::nullopt;
}

void TileCache::write(const QString& name, const CachedTile& tile) const
{
    if (m_folder.isEmpty() || !QDir().mkpath(QFileInfo(m_folder + name).path()))
        return;
    QSaveFile file(m_folder + name);
    if (!file.open(QIODevice::WriteOnly))
        return;
    file.write(Mark, sizeof Mark);
    QDataStream stream(&file);
    stream.setVersion(QDataStream::Qt_6_0);
    stream << qint64(tile.lifetime.count()) << tile.entityTag << QByteArray() << tile.body;
    if (stream.status() == QDataStream::Ok)
        file.commit();
}

} // namespace Globe

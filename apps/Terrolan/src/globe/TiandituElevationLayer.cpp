#include "globe/TiandituElevationLayer.h"

#include "app/ProgramFolders.h"
#include "files/AtomicFile.h"
#include "globe/TiandituPayload.h"
#include "net/HttpClient.h"
#include "shell/RuntimeLog.h"

#include <QRegularExpression>

namespace Terrolan {

using Globe::GeoHeightField;
using Globe::TileKey;

namespace {

constexpr int TileSize = 65;
constexpr int FetchedLevel = 10;
constexpr int CachedOnlyLevel = 14;
constexpr int FailurePauseMs = 8000;
constexpr qsizetype MostFailures = 1024;
constexpr qsizetype SmallestBody = 1000;
constexpr qsizetype LargestBody = 1 << 20;

/// Lets only the first lines of a kind into the log, over the whole run.
struct LogQuota {
    std::atomic<int> left;

    template <class MakeText>
    void log(MakeText text)
    {
        if (left > 0 && left-- > 0)
            AppendRuntimeLog(text());
    }
};

LogQuota flatNotices{8};
LogQuota resultNotices{24};
LogQuota warnings{24};

QString HeightStatsText(const GeoHeightField& field)
{
    const auto [low, high] = std::ranges::minmax(field.heightField()->getHeightList());
    return QString("min=%1 max=%2").arg(low, 0, 'f', 3).arg(high, 0, 'f', 3);
}

/// Fills the first three places of a text.
QString WithKey(const QString& text, const TileKey& key)
{
    return text.arg(key.level).arg(key.x).arg(key.y);
}

GeoHeightField CreateFlatHeightField(const TileKey& key)
{
    return {GeoHeightField::allocate(TileSize, 0), key.extent()};
}

} // namespace

/// A tile that is asked for, and the tile that it is cut from.
struct TiandituElevationLayer::Question {
    TileKey key;
    TileKey source;
    Globe::TileRequest& request;

    QString withLevels(const QString& text) const { return text.arg(key.level).arg(source.level); }
    QString withSource(const QString& text) const { return WithKey(text.arg(key.level), source); }
};

TiandituElevationLayer::TiandituElevationLayer(Options options)
    : m_options(std::move(options)),
      m_cacheFolder(JqShared::ProgramDirectory() + "/cache/terrain/tianditu_elv_c_v3")
{
    setName("天地图地形");
    setCoverage({});
}

Globe::Status TiandituElevationLayer::openImplementation()
{
    if (m_options.token.isEmpty())
        return {Globe::Status::ConfigurationError, "天地图真实高程图层缺少 token"};
    return {};
}

GeoHeightField TiandituElevationLayer::createHeightFieldImplementation(const TileKey& key,
                                                                       Globe::TileRequest& request)
{
    if (key.level < FetchedLevel) {
        flatNotices.log([&] {
            return WithKey("天地图地形使用平面档：lod=%1 x=%2 y=%3 flatMax=%4", key)
                .arg(FetchedLevel - 1);
        });
        return CreateFlatHeightField(key);
    }
    if (const GeoHeightField cached = m_cache.find(key); cached.isValid()) {
        resultNotices.log([&] {
            return WithKey("天地图地形命中请求缓存：lod=%1 x=%2 y=%3 %4", key)
                .arg(HeightStatsText(cached));
        });
        return cached;
    }

    const Question question{
        key, key.ancestor(key.level < CachedOnlyLevel ? FetchedLevel : CachedOnlyLevel), request};
    if (const GeoHeightField source = m_cache.find(question.source); source.isValid()) {
        resultNotices.log([&] {
            return question
                .withSource(
                    "天地图地形命中档位缓存：requestLod=%1 sourceLod=%2 sourceX=%3 sourceY=%4 %5")
                .arg(HeightStatsText(source));
        });
        return deriveRequestTile(question, source);
    }

    const QByteArray payload = readDiskCache(question.source);
    if (payload.isEmpty())
        return fetchRemote(question);
    resultNotices.log([&] {
        return question.withSource(
            "天地图地形命中磁盘缓存：requestLod=%1 sourceLod=%2 sourceX=%3 sourceY=%4");
    });
    if (const GeoHeightField source = decodeSource(question, payload); source.isValid())
        return deriveRequestTile(question, source);
    QFile::remove(diskCachePath(question.source));
    return fail(question);
}

GeoHeightField TiandituElevationLayer::fetchRemote(const Question& question)
{
    if (m_suspended)
        return {};
    if (question.source.level >= CachedOnlyLevel) {
        warnings.log([&] {
            return question.withSource(
                "天地图地形细档仅读缓存：requestLod=%1 sourceLod=%2 sourceX=%3 sourceY=%4");
        });
        return {};
    }
    if (recentlyFailed(question.source))
        return {};
    const std::unique_lock slot(m_fetchSlot, std::try_to_lock);
    if (!slot) {
        warnings.log([&] {
            return question
                .withSource("天地图地形暂缓远程请求：requestLod=%1 sourceLod=%2 sourceX=%3 "
                            "sourceY=%4 activeFetches=%5")
                .arg(1);
        });
        return {};
    }

    const QByteArray payload = download(question);
    if (question.request.isCanceled())
        return {};
    const GeoHeightField source =
        payload.isEmpty() ? GeoHeightField() : decodeSource(question, payload);
    if (!source.isValid())
        return fail(question);
    if (const QString path = diskCachePath(question.source); JqIO::EnsureParentDirectory(path))
        std::ignore = JqIO::SaveFile(path, payload);
    return deriveRequestTile(question, source);
}

/// The inflated payload; empty after a failure, which is logged.
QByteArray TiandituElevationLayer::download(const Question& question) const
{
    const QString url = tileRequestUrl(question.source);
    const Globe::HttpResponse response = Globe::HttpClient::get(
        {url,
         {{"Referer", m_options.referer.toUtf8()},
          {"Accept-Language", "zh-CN,zh;q=0.9"},
          {"User-Agent", "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, "
                         "like Gecko) Chrome/123.0.0.0 Safari/537.36"}},
         LargestBody},
        question.request.canceled());
    if (question.request.isCanceled())
        return {};
    if (response.code == 404)
        question.request.outcome = Globe::Outcome::Missing;

    const QString size = QString::number(response.body.size());
    if (!response.ok || response.body.isEmpty()) {
        warnings.log([&] {
            return question
                .withLevels("天地图地形无有效返回：requestLod=%1 sourceLod=%2 code=%3 message=%4 "
                            "parts=%5 part0=%6 mime=%7 url=%8")
                .arg(QString::number(response.code), masked(response.message),
                     response.body.isEmpty() ? "0" : "1", size, response.mimeType, masked(url));
        });
        return {};
    }
    if (response.body.size() < SmallestBody) {
        warnings.log([&] {
            return question
                .withLevels("天地图地形压缩包过小：requestLod=%1 sourceLod=%2 size=%3 url=%4")
                .arg(size, masked(url));
        });
        return {};
    }
    const QByteArray payload = InflatePayload(response.body);
    if (payload.isEmpty())
        AppendRuntimeLog(
            question.withLevels("天地图地形解压失败：requestLod=%1 sourceLod=%2 url=%3")
                .arg(masked(url)));
    return payload;
}

QString TiandituElevationLayer::tileRequestUrl(const TileKey& source) const
{
    return QString(m_options.host).replace("{s}", QString::number((source.x + source.y) & 7)) +
           QString("/mapservice/swdx?T=elv_c&x=%1&y=%2&l=%3&tk=")
               .arg(source.x)
               .arg(source.y)
               .arg(source.level + 1) +
           m_options.token;
}

/// Qt's error texts hold the whole address, perhaps encoded.
QString TiandituElevationLayer::masked(QString text) const
{
    return text.replace("tk=" + m_options.token, "tk=")
        .replace(QRegularExpression("tk=\\S*"), "tk=***");
}

/// Also keeps it in memory. Invalid for a payload of the wrong size.
GeoHeightField TiandituElevationLayer::decodeSource(const Question& question,
                                                    const QByteArray& payload)
{
    const GeoHeightField source(DecodePayload(payload, TileSize), question.source.extent());
    if (!source.isValid()) {
        AppendRuntimeLog(
            question.withLevels("天地图地形载荷尺寸不支持：requestLod=%1 sourceLod=%2 size=%3")
                .arg(payload.size()));
        return {};
    }
    resultNotices.log([&] {
        return question
            .withSource(
                "天地图地形生成档位高程：requestLod=%1 sourceLod=%2 sourceX=%3 sourceY=%4 %5")
            .arg(HeightStatsText(source));
    });
    const std::lock_guard lock(m_failuresMutex);
    m_failures.remove(question.source.id());
    return m_cache.store(question.source, source);
}

GeoHeightField TiandituElevationLayer::deriveRequestTile(const Question& question,
                                                         const GeoHeightField& source)
{
    if (question.key == question.source)
        return source;
    return m_cache.store(question.key, source.createSubSample(question.key.extent(), TileSize));
}

/// A stand-in, which the outcome marks as one.
GeoHeightField TiandituElevationLayer::fail(const Question& question)
{
    if (question.request.outcome != Globe::Outcome::Missing)
        question.request.outcome = Globe::Outcome::Failed;
    {
        const std::lock_guard lock(m_failuresMutex);
        if (m_failures.size() >= MostFailures)
            m_failures.clear();
        m_failures[question.source.id()] = QDeadlineTimer(FailurePauseMs, Qt::PreciseTimer);
    }
    return resampleFromAncestor(question);
}

GeoHeightField TiandituElevationLayer::resampleFromAncestor(const Question& question)
{
    const TileKey& source = question.source;
    for (int level = source.level - 1; level >= std::max(source.level - 2, FetchedLevel); --level) {
        const TileKey ancestor = source.ancestor(level);
        const GeoHeightField resampled =
            loadSourceTile(ancestor).createSubSample(source.extent(), TileSize);
        if (!resampled.isValid())
            continue;
        resultNotices.log([&] {
            const QString text = question.withSource(
                "天地图地形回退父层重采样：requestLod=%1 sourceLod=%2 sourceX=%3 sourceY=%4 "
                "ancestorLod=%5 ancestorX=%6 ancestorY=%7 %8");
            return WithKey(text, ancestor).arg(HeightStatsText(resampled));
        });
        return deriveRequestTile(question, m_cache.store(source, resampled));
    }
    return CreateFlatHeightField(question.key);
}

GeoHeightField TiandituElevationLayer::loadSourceTile(const TileKey& key)
{
    if (const GeoHeightField cached = m_cache.find(key); cached.isValid())
        return cached;
    const GeoHeightField read(DecodePayload(readDiskCache(key), TileSize), key.extent());
    return read.isValid() ? m_cache.store(key, read) : read;
}

QString TiandituElevationLayer::diskCachePath(const TileKey& key) const
{
    return m_cacheFolder + WithKey("/%1/%2/%3.bin", key);
}

QByteArray TiandituElevationLayer::readDiskCache(const TileKey& key) const
{
    QFile file(diskCachePath(key));
    return file.open(QIODevice::ReadOnly) ? file.read(LargestTiandituPayload + 1) : QByteArray();
}

bool TiandituElevationLayer::recentlyFailed(const TileKey& source)
{
    const std::lock_guard lock(m_failuresMutex);
    return !m_failures.value(source.id()).hasExpired();
}

} // namespace Terrolan

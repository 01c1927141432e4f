#include "map/TileLayers.h"

#include "map/GdalRasters.h"

#include <QBuffer>
#include <QImageReader>

#include <map>

namespace Globe {

namespace {

constexpr int LargestTileSide = 2048;

QString CacheName(const TileKey& key)
{
    return QString("%1/%2/%3").arg(key.level).arg(key.x).arg(key.y);
}

TileFetcher::Decoder DecodeInto(QImage& image)
{
    return [&image](QByteArray bytes) {
        QBuffer buffer(&bytes);
        QImageReader reader(&buffer);
        if (!reader.canRead())
            image = DecodeRasterImage(bytes, LargestTileSide);
        else if (std::max(reader.size().width(), reader.size().height()) <= LargestTileSide)
            image = reader.read().convertToFormat(ImageLayer::PixelFormat);
        return !image.isNull();
    };
}

/// A place in a grid of heights as a share of the way from its first sample to its last. Grids of
/// 65 or 257 samples reach from edge to edge; those of 256 are pictures, with a sample in the
/// middle of each pixel.
double BetweenSamples(double share, int count)
{
    return count % 2 == 1 ? share : (share * count - 0.5) / (count - 1);
}

Status CheckOptions(const TileSourceOptions& options)
{
    if (options.url.isEmpty())
        return {Status::ConfigurationError, "图源地址为空"};
    if (!options.profile.isEmpty() && !ProfileNamed(options.profile))
        return {Status::ConfigurationError, QString("未知的瓦片剖分：%1").arg(options.profile)};
    return {};
}

} // namespace

XYZImageLayer::XYZImageLayer(TileSourceOptions options)
    : m_options(std::move(options)),
      m_fetcher(m_options.url, m_options.headers, m_options.cacheFolder)
{
}

Status XYZImageLayer::openImplementation()
{
    const Profile profile = ProfileNamed(m_options.profile).value_or(Profile::SphericalMercator);
    setCoverage({.profile = profile, .minLevel = MatchingLevel(profile, 0)});
    return CheckOptions(m_options);
}

QImage XYZImageLayer::createImage(const TileKey& key, TileRequest& request)
{
    const QString address = QString(m_options.url)
                                .replace("{z}", QString::number(key.level))
                                .replace("{x}", QString::number(key.x))
                                .replace("{y}", QString::number(key.y));
    QImage image;
    return m_fetcher.fetch(address, CacheName(key), DecodeInto(image), request) ? image : QImage();
}

TileMapSource::TileMapSource(TileSourceOptions options)
    : m_options(std::move(options)),
      m_fetcher(m_options.url, m_options.headers, m_options.cacheFolder)
{
}

Status TileMapSource::open()
{
    if (const Status status = CheckOptions(m_options); !status.isOk() || isOnline())
        return status;
    TileRequest request;
    readTileMap(request);
    if (request.outcome == Outcome::Missing)
        return {Status::ResourceUnavailable, "TMS 瓦片地图文件不存在"};
    return tileMap() ? Status() : Status{Status::ConfigurationError, "TMS 瓦片地图无效"};
}

void TileMapSource::readTileMap(TileRequest& request)
{
    const auto decode = [this](const QByteArray& xml) {
        const auto parsed = TileMap::parse(xml, m_options.url, ProfileNamed(m_options.profile));
        const std::lock_guard lock(m_mutex);
        if (parsed)
            m_tileMap = std::make_shared<TileMap>(*parsed);
        return parsed.has_value();
    };
    m_fetcher.fetchFresh(m_options.url, "tilemap.xml", decode, request);
}

std::shared_ptr<const TileMap> TileMapSource::tileMap() const
{
    const std::lock_guard lock(m_mutex);
    return m_tileMap;
}

bool TileMapSource::fetch(const TileKey& key, const TileFetcher::Decoder& decode,
                          TileRequest& request) const
{
    const auto map = tileMap();
    const QString address = map ? map->addressOf(key) : QString();
    if (address.isEmpty()) {
        request.outcome = Outcome::Missing;
        return false;
    }
    return m_fetcher.fetch(address, CacheName(key), decode, request);
}

Status TMSImageLayer::openImplementation()
{
    const Status status = m_source.open();
    takeCoverage();
    return status;
}

void TMSImageLayer::findCoverage(TileRequest& request)
{
    m_source.readTileMap(request);
    takeCoverage();
}

void TMSImageLayer::takeCoverage()
{
    if (const auto map = m_source.tileMap())
        setCoverage(map->coverage);
}

QImage TMSImageLayer::createImage(const TileKey& key, TileRequest& request)
{
    QImage image;
    return m_source.fetch(key, DecodeInto(image), request) ? image : QImage();
}

Status TMSElevationLayer::openImplementation()
{
    const Status status = m_source.open();
    takeCoverage();
    return status;
}

void TMSElevationLayer::findCoverage(TileRequest& request)
{
    m_source.readTileMap(request);
    takeCoverage();
}

void TMSElevationLayer::takeCoverage()
{
    if (const auto map = m_source.tileMap()) {
        const int shift = MatchingLevel(map->coverage.profile, 0);
        setCoverage({.minLevel = std::max(map->coverage.minLevel - shift, 0),
                     .maxLevel = map->coverage.maxLevel - shift,
                     .extent = map->coverage.extent});
    }
}

GeoHeightField TMSElevationLayer::createHeightFieldImplementation(const TileKey& key,
                                                                  TileRequest& request)
{
    const auto map = m_source.tileMap();
    if (!map)
        return {};
    const Profile profile = map->coverage.profile;
    const int level = MatchingLevel(profile, key.level);

    std::map<int, osg::ref_ptr<osg::HeightField>> grids; // by row
    for (const TileKey& source : CoveringTiles(profile, key)) {
        osg::ref_ptr<osg::HeightField> grid;
        const auto decode = [&](const QByteArray& bytes) {
            return (grid = DecodeRasterHeights(bytes, LargestTileSide)).valid();
        };
        if (m_source.fetch(source, decode, request))
            grids[source.y] = grid;
        else if (request.outcome == Outcome::Failed)
            return {};
    }
    request.outcome = grids.empty() ? Outcome::Missing : Outcome::Answered;
    if (grids.empty())
        return {};

    // The last level also serves all deeper tiles, so it keeps its detail.
    const int size = level < map->coverage.maxLevel ? GridSize : 257;
    const GeoExtent extent = key.extent();
    const auto field = GeoHeightField::allocate(size);
    for (int row = 0; row < size; ++row) {
        const double latitude = extent.south + extent.height() * row / (size - 1);
        const double sourceRow = std::ldexp(RowFraction(profile, latitude), level);
        for (const auto& [y, grid] : grids) {
            if (sourceRow < y || sourceRow > y + 1)
                continue;
            const int columns = grid->getNumColumns();
            const int rows = grid->getNumRows();
            const double up = BetweenSamples(y + 1 - sourceRow, rows);
            for (int column = 0; column < size; ++column)
                field->setHeight(column, row,
                                 InterpolateHeight(grid->getHeightList().data(), columns, rows,
                                                   BetweenSamples(column / (size - 1.0), columns),
                                                   up));
        }
    }
    return {field, extent};
}

} // namespace Globe

#include "globe/LocalJqtElevationLayer.h"

#include "app/ProgramFolders.h"
#include "geo/Geodesy.h"
#include "globe/HeightFieldCache.h"
#include "layers/LayerPaths.h"
#include "terrain/TerrainPackageFile.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>

namespace Terrolan {

using Globe::GeoHeightField;
using Globe::Status;

namespace {

constexpr int CachedTiles = 8192;

/// Over all layers and the whole run.
class Statistics {
public:
    enum Answer { CacheHit, ExactHit, NoData, OutOfRange };

    void recordDecode(qint64 micros)
    {
        const std::lock_guard lock(m_mutex);
        m_decodes.add(micros);
    }

    void recordRequest(Answer answer, qint64 micros)
    {
        const std::lock_guard lock(m_mutex);
        ++m_answers[answer];
        m_calls.add(micros);
        if (m_calls.count % 100 == 0)
            writeLine();
    }

private:
    struct Durations {
        qint64 count = 0;
        qint64 total = 0;
        qint64 longest = 0;

        void add(qint64 micros) { *this = {count + 1, total + micros, std::max(longest, micros)}; }
        qint64 mean() const { return count > 0 ? total / count : 0; }
    };

    void writeLine() const
    {
        QString line =
            QString("[%1] 本地高程性能: 请求=%2 缓存命中=%3 精确命中=%4 无数据=%5 越界=%6 | "
                    "解码avg=%7us max=%8us | 调用avg=%9us max=%10us\n")
                .arg(QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss"));
        for (const qint64 figure : {m_calls.count, m_answers[CacheHit], m_answers[ExactHit],
                                    m_answers[NoData], m_answers[OutOfRange], m_decodes.mean(),
                                    m_decodes.longest, m_calls.mean(), m_calls.longest})
            line = line.arg(figure);
        QFile file(JqShared::SystemDirectoryPath() + "/jqt-perf.log");
        if (file.open(QIODevice::Append | QIODevice::Text))
            file.write(line.toUtf8());
    }

    std::mutex m_mutex;
    qint64 m_answers[4] = {};
    Durations m_decodes;
    Durations m_calls;
};

Statistics statistics;

Globe::Coverage CoverageOf(const JqDomain::TerrainPackageInfo& info)
{
    Globe::Coverage coverage{
        .minLevel = std::clamp(info.minLod, 0, Globe::DeepestLevel),
        .maxLevel = std::clamp(info.maxLod, 0, Globe::DeepestLevel),
    };
    if (const Globe::GeoExtent extent{info.minX, info.minY, info.maxX, info.maxY}; extent.isValid())
        coverage.extent = extent;
    for (const JqDomain::TerrainTileRecord& tile : info.tiles) {
        const Globe::HeightRange range{tile.minHeight, tile.maxHeight};
        if (tile.hasData() && range.low >= Globe::LowestGround &&
            range.high <= Globe::HighestGround)
            coverage.heights = coverage.heights.value_or(range).united(range);
    }
    return coverage;
}

std::pair<QDateTime, qint64> StampOf(const QString& path)
{
    const QFileInfo file(path);
    return {file.lastModified(), file.size()};
}

} // namespace

struct LocalJqtElevationLayer::Package {
    explicit Package(const QString& path) : stamp(StampOf(path)), file(path.toStdString()) {}

    const std::pair<QDateTime, qint64> stamp;
    const DeVozIO::TerrainPackageFile file;
    HeightFieldCache cache{CachedTiles};

    std::pair<GeoHeightField, Statistics::Answer> answer(const Globe::TileKey& key)
    {
        if (const GeoHeightField cached = cache.find(key); cached.isValid())
            return {cached, Statistics::CacheHit};
        if (key.level > file.Info().maxLod)
            return {{}, Statistics::OutOfRange};
        const JqDomain::TerrainTileRecord* record = file.Find({key.level, key.x, key.y});
        if (!record)
            return {{}, Statistics::NoData};

        const auto field = decode(*record);
        if (!field)
            return {{}, Statistics::NoData};
        return {cache.store(key, {field, key.extent()}), Statistics::ExactHit};
    }

    osg::ref_ptr<osg::HeightField> decode(const JqDomain::TerrainTileRecord& record) const
    {
        QElapsedTimer timer;
        timer.start();
        const auto heights = file.ReadHeights(record);
        if (!heights)
            return nullptr;
        const auto field = GeoHeightField::allocate(file.Info().sampleCount);
        // A damaged file may hold any bits, and the globe's bounds can't take infinity.
        std::ranges::transform(*heights, field->getHeightList().begin(), [](float height) {
            return std::abs(height) < 1e6f ? height : Globe::NoDataHeight;
        });
        if (record.dataSize > 0)
            statistics.recordDecode(timer.nsecsElapsed() / 1000);
        return field;
    }
};

void LocalJqtElevationLayer::setFilePath(const QString& path)
{
    m_path = CleanLayerPath(path);
}

bool LocalJqtElevationLayer::isOutdated() const
{
    const auto package = m_package.load();
    return package && QFileInfo::exists(m_path) && StampOf(m_path) != package->stamp;
}

Status LocalJqtElevationLayer::openImplementation()
{
    if (m_path.isEmpty())
        return {Status::ConfigurationError, "本地 jqt 文件路径为空"};
    const auto package = std::make_shared<Package>(m_path);
    const JqDomain::TerrainPackageInfo& info = package->file.Info();
    if (!info.exists)
        return {Status::ResourceUnavailable, "本地 jqt 文件不存在"};
    if (!info.valid)
        return {Status::ConfigurationError,
                info.message.empty() ? "本地 jqt 文件无效" : ToQString(info.message)};
    if (info.sampleCount <= 1)
        return {Status::ConfigurationError, "本地 jqt 采样尺寸无效"};
    m_package = package;
    setCoverage(CoverageOf(info));
    return {};
}

GeoHeightField LocalJqtElevationLayer::createHeightFieldImplementation(const Globe::TileKey& key,
                                                                       Globe::TileRequest&)
{
    const auto package = m_package.load();
    if (!package || package->file.Info().tiles.empty())
        return {};
    QElapsedTimer timer;
    timer.start();
    const auto [field, answer] = package->answer(key);
    statistics.recordRequest(answer, timer.nsecsElapsed() / 1000);
    return field;
}

std::optional<float> LocalJqtElevationLayer::exactHeightAt(double longitude, double latitude) const
{
    const auto package = m_package.load();
    if (!package)
        return Globe::NoDataHeight;
    const Globe::TileKey finest = Globe::TileAt(longitude, latitude, coverage()->maxLevel);
    const GeoHeightField field = package->answer(finest).first;
    return field.isValid() ? field.nearestHeightAt(longitude, latitude) : Globe::NoDataHeight;
}

} // namespace Terrolan

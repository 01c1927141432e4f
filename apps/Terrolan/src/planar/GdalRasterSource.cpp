#include "Errors.h"
#include "app/Log.h"
#include "levelstore/MapUnits.h"
#include "levelstore/OverviewCache.h"
#include "levelstore/PictureReader.h"
#include "planar/PlanarRasterSource.h"
#include "raster/BandSamples.h"
#include "raster/RasterFootprint.h"
#include "raster/RasterSidecars.h"
#include "text/Utf8.h"

#include <QRegularExpression>

namespace Terrolan {

using JqShared::Log;

namespace {

bool HoldsHeights(GDALDataType type)
{
    return type != GDT_Byte && type != GDT_Unknown && !GDALDataTypeIsComplex(type);
}

QString Describe(const ElevationRange& range)
{
    return QString::asprintf("%.1f ~ %.1f", range.minimum, range.maximum);
}

RasterLevel MakeLevel(int index, int width, int height, const JqDomain::GeoTransform& g)
{
    return {index, width, height, g[0], g[3], g[1], g[5], g[2], g[4]};
}

RasterLevel FullResolutionOf(GDALDataset& dataset)
{
    JqDomain::GeoTransform g;
    Require(dataset.GetGeoTransform(g.data()) == CE_None, WithoutPlace);
    const int width = dataset.GetRasterXSize();
    const int height = dataset.GetRasterYSize();
    Require(width > 0 && height > 0 && dataset.GetRasterCount() > 0, "影像尺寸无效");
    Require(JqAlgorithm::CoversGround(g), "影像尺寸无效");
    return MakeLevel(-1, width, height, g);
}

std::optional<ElevationRange> StoredRange(GDALRasterBand& band, const ElevationCoding& coding)
{
    double low = 0;
    double high = 0;
    if (band.GetStatistics(FALSE, FALSE, &low, &high, nullptr, nullptr) != CE_None ||
        !(low < high) || coding.isNoData(float(low)) || coding.isNoData(float(high)))
        return std::nullopt;
    const auto [minimum, maximum] = std::minmax({coding.height(low), coding.height(high)});
    return ElevationRange{minimum, maximum};
}

class GdalRasterSource final : public PlanarRasterSource {
public:
    explicit GdalRasterSource(const std::string& path);

    bool isElevation() const override { return m_isElevation; }
    bool beginsCoarse() const override { return true; }
    QString remark() const override { return m_hasUntaggedHoles ? DeVozIO::UntaggedHolesNote : ""; }

    std::optional<TexturePlan> planTexture(const MapViewport& view) const override
    {
        return PlanWindowTexture(m_levels, view);
    }

    std::optional<TexturePlan> planCoarseTexture(const MapViewport& view) const override
    {
        return PlanCoarseTexture(m_levels,
                                 std::clamp(std::max(view.width, view.height), 1024, 2048));
    }

    osg::ref_ptr<osg::Image> read(const TexturePlan& plan, int featherWidth,
                                  const std::atomic<bool>& cancel) override;
    QString describeStart(const TexturePlan& plan) const override;
    QString describeEnd(const TexturePlan& plan, qint64 elapsedMs) const override;

    QString describeFailure(const QString& message) const override
    {
        return QString("二维 TIFF 后台读取失败：%1").arg(message);
    }

private:
    void openStore(const std::string& path);
    void findElevationRange(GDALRasterBand& band);
    void refineElevationRange(std::span<const float> samples);
    void readRelief(osg::Image& image, const TexturePlan& plan, LevelRead request,
                    const std::atomic<bool>& cancel);

    std::shared_ptr<RasterLevelStore> m_store;
    /// A pyramid will soon replace the first picture, for which an average would read all pixels.
    bool m_awaitsPyramid = false;
    bool m_isElevation = false;
    /// What is shown is a picture, and no relief of heights.
    bool m_isPicture = true;
    DeVozIO::PictureColours m_colours;
    ElevationCoding m_coding;
    bool m_hasUntaggedHoles = false;
    // Once the source is open, only `read` touches these two.
    ElevationRange m_range;
    bool m_rangeNeedsRefine = false;
};

GdalRasterSource::GdalRasterSource(const std::string& path)
{
    EnsureGdalInitialized();
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    // A dataset of its own, since the store's may be busy with a long read of the other view.
    const JqGdal::Dataset dataset = JqGdal::OpenRaster(path);
    Require(dataset, "GDALOpen 失败：" + JqGdal::LastGdalError("未知错误"));
    m_levels = {FullResolutionOf(*dataset)};
    const RasterLevel& full = m_levels[0];
    m_system = DeVozIO::DeclaredRasterSystem(*dataset, ToQString(path));
    RequireMetres(m_system, full.place(), full.width, full.height);
    openStore(path);

    GDALRasterBand& band = *dataset->GetRasterBand(1);
    const int bandCount = dataset->GetRasterCount();
    const GDALDataType type = band.GetRasterDataType();
    m_isElevation = IsElevationRasterPath(path) || (bandCount == 1 && HoldsHeights(type));
    m_isPicture = !m_isElevation || bandCount >= 3 || type == GDT_Byte;
    m_coding = ReadElevationCoding(band);
    Log::WriteLog(QString("栅格元数据：%1×%2 band=%3 type=%4")
                      .arg(band.GetXSize())
                      .arg(band.GetYSize())
                      .arg(bandCount)
                      .arg(GDALGetDataTypeName(type)));
    if (m_coding.hasNoData)
        Log::WriteLog(QString("栅格 NoData：%1").arg(m_coding.noData, 0, 'f', 3));

    if (m_isPicture)
        m_colours = DeVozIO::ChoosePictureColours(*dataset);
    else
        findElevationRange(band);
    if (m_isElevation)
        m_colours.fillHoles();
    Log::WriteLog("loadFromFile 成功完成");
}

void GdalRasterSource::openStore(const std::string& path)
{
    try {
        m_store = RasterLevelStore::OpenAnyRaster(path);
    } catch (...) {
        ThrowRuntimeError("TIFF 内存分层数据源打开失败：" + JqShared::CurrentErrorText());
    }
    Log::WriteLog(QString("TIFF 以只读内存 LOD 加载：%1").arg(ToQString(path)));

    m_awaitsPyramid = !IsDisplayPyramidReady(path);

    // The store's overviews, which may be those of the overview cache.
    const RasterLevel full = m_levels[0];
    int index = 0;
    for (const QSize& size : m_store->OverviewSizes(1))
        m_levels.push_back(MakeLevel(
            index++, size.width(), size.height(),
            JqAlgorithm::PlaceOfSamples(full.place(), full.whole(), size.width(), size.height())));
    std::erase_if(m_levels, [](const RasterLevel& level) { return !level.width || !level.height; });
    std::ranges::stable_sort(m_levels, {}, &RasterLevel::pixelSize);
}

void GdalRasterSource::findElevationRange(GDALRasterBand& band)
{
    if (const auto stored = StoredRange(band, m_coding)) {
        m_range = *stored;
    } else {
        const DeVozIO::BandSamples samples = DeVozIO::SampleBand(band);
        m_hasUntaggedHoles = std::ranges::any_of(
            samples.values, std::bind_front(&ElevationCoding::isUntaggedHole, &m_coding));
        RangeFinder finder;
        finder.add(samples.values, m_coding);
        m_range = finder.range().value_or(ElevationRange{});
        m_rangeNeedsRefine = !samples.fromOverview || !finder.range();
        Log::WriteLog(samples.fromOverview ? "高程统计：使用最粗内部概览快速估算"
                                           : "高程统计：无内部概览，使用 5x5 稀疏窗口估算");
    }
    Log::WriteLog("高程范围：" + Describe(m_range));
}

void GdalRasterSource::refineElevationRange(std::span<const float> samples)
{
    RangeFinder finder;
    finder.add(samples, m_coding);
    if (const auto range = finder.range(16, 0.001)) {
        m_range = *range;
        m_rangeNeedsRefine = false;
        Log::WriteLog("二维 DSM 首屏修正高程范围：" + Describe(m_range));
    }
}

osg::ref_ptr<osg::Image> GdalRasterSource::read(const TexturePlan& plan, int featherWidth,
                                                const std::atomic<bool>& cancel)
{
    const JqDomain::PixelWindow& window = plan.window;
    const auto coarse = m_awaitsPyramid ? GRIORA_NearestNeighbour : GRIORA_Average;
    LevelRead request{plan.level.index, window,   plan.width,
                      plan.height,      GDT_Byte, plan.coarse ? coarse : GRIORA_Bilinear};
    const osg::ref_ptr image = MakeTextureImage(plan.width, plan.height);
    if (m_isPicture)
        ReadPicture(*m_store, m_colours, request, TexelsOf(*image), &cancel);
    else
        readRelief(*image, plan, request, cancel);
    if (m_isElevation)
        FeatherDsmAlpha(*image, featherWidth,
                        {window.x == 0, window.x + window.width == plan.level.width, window.y == 0,
                         window.y + window.height == plan.level.height});
    ExtendColours(TexelsOf(*image), plan.width, plan.height);
    return image;
}

void GdalRasterSource::readRelief(osg::Image& image, const TexturePlan& plan, LevelRead request,
                                  const std::atomic<bool>& cancel)
{
    request.dataType = GDT_Float32;
    request.resampling = GRIORA_NearestNeighbour; // an average would take untagged holes in
    const RasterBlockPtr block = m_store->ReadWindow(1, request, &cancel);
    const auto samples = block->samples<float>();
    if (m_rangeNeedsRefine)
        refineElevationRange(samples);
    ComposeRelief(image, samples, m_coding, m_range, plan.place());
}

QString GdalRasterSource::describeStart(const TexturePlan& plan) const
{
    return QString("二维 TIFF 后台读取已启动：读取=%1 类型=%2 源=%3x%4 纹理=%5x%6")
        .arg(plan.coarse ? "内存全图粗层" : "整窗", m_isElevation ? "DSM" : "影像")
        .arg(plan.window.width)
        .arg(plan.window.height)
        .arg(plan.width)
        .arg(plan.height);
}

QString GdalRasterSource::describeEnd(const TexturePlan& plan, qint64 elapsedMs) const
{
    return QString("二维 TIFF 后台读取完成：纹理=%1x%2 耗时=%3ms")
        .arg(plan.width)
        .arg(plan.height)
        .arg(elapsedMs);
}

} // namespace

bool IsElevationRasterPath(const std::string& path)
{
    return ToQString(path).toLower().contains(QRegularExpression("dsm|dem|dtm|elevation|高程"));
}

std::unique_ptr<PlanarRasterSource> OpenGdalSource(const std::string& path)
{
    return std::make_unique<GdalRasterSource>(path);
}

} // namespace Terrolan

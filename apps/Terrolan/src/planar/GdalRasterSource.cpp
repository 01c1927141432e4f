#include "Errors.h"
#include "app/Log.h"
#include "levelstore/TiffMemoryLodStore.h"
#include "planar/PlanarRasterSource.h"
#include "raster/RasterFootprint.h"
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
    Require(dataset.GetGeoTransform(g.data()) == CE_None, "GetGeoTransform 失败");
    const int width = dataset.GetRasterXSize();
    const int height = dataset.GetRasterYSize();
    Require(width > 0 && height > 0 && dataset.GetRasterCount() > 0, "影像尺寸无效");
    JqAlgorithm::RequireNearlyUpright(g);
    Require(std::isfinite(g[0] + g[3]) && std::isnormal(g[1] * g[5]), "影像尺寸无效");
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

GDALRasterBand* SmallestOverview(GDALRasterBand& band)
{
    const auto pixels = [](GDALRasterBand* of) { return double(of->GetXSize()) * of->GetYSize(); };
    GDALRasterBand* smallest = nullptr;
    for (int i = 0; i < band.GetOverviewCount(); ++i) {
        GDALRasterBand* overview = band.GetOverview(i);
        if (overview && pixels(overview) > 0 && (!smallest || pixels(overview) < pixels(smallest)))
            smallest = overview;
    }
    return smallest;
}

struct RangeEstimate {
    std::optional<ElevationRange> range;
    bool fromOverview = false;
};

/// From the smallest overview, else from 25 small windows.
RangeEstimate EstimateElevationRange(GDALRasterBand& band, const ElevationCoding& coding)
{
    RangeFinder finder;
    const auto sample = [&](GDALRasterBand& from, const JqDomain::PixelWindow& window) {
        const int width = std::min(window.width, 512);
        const int height = std::min(window.height, 512);
        std::vector<float> samples(std::size_t(width) * height);
        if (from.RasterIO(GF_Read, window.x, window.y, window.width, window.height, samples.data(),
                          width, height, GDT_Float32, 0, 0, nullptr) != CE_None)
            return false;
        finder.add(samples, coding);
        return true;
    };
    if (GDALRasterBand* overview = SmallestOverview(band);
        overview && sample(*overview, {0, 0, overview->GetXSize(), overview->GetYSize()}))
        return {finder.range(), true};

    const int width = std::min(16, band.GetXSize());
    const int height = std::min(16, band.GetYSize());
    for (qint64 i = 0; i < 25; ++i)
        sample(band, {int(i % 5 * (band.GetXSize() - width) / 4),
                      int(i / 5 * (band.GetYSize() - height) / 4), width, height});
    return {finder.range(), false};
}

class GdalRasterSource final : public PlanarRasterSource {
public:
    explicit GdalRasterSource(const std::string& path);

    bool isElevation() const override { return m_isElevation; }
    bool hasStore() const override { return true; }

    std::optional<TexturePlan> planTexture(const MapViewport& view, bool preview) const override
    {
        return PlanWindowTexture(m_levels, view, m_isElevation ? 2048 : 4096, preview);
    }

    osg::ref_ptr<osg::Image> read(const TexturePlan& plan, int featherWidth,
                                  const std::atomic<bool>& cancel) override;
    QString describeStart(const TexturePlan& plan, bool preview) const override;
    QString describeEnd(const TexturePlan& plan, qint64 elapsedMs) const override;

    QString describeFailure(const QString& message) const override
    {
        return QString("二维 TIFF 后台读取失败：%1").arg(message);
    }

private:
    void openStore(const std::string& path);
    void findTransparency(GDALDataset& dataset);
    void findElevationRange(GDALRasterBand& band);
    void refineElevationRange(std::span<const float> samples);
    void composeSamples(osg::Image& image, const TexturePlan& plan, LevelRead request,
                        const std::atomic<bool>& cancel);
    void applyAlphaAndMask(osg::Image& image, LevelRead request, const std::atomic<bool>& cancel);

    std::shared_ptr<TiffMemoryLodStore> m_store;
    std::vector<int> m_bands{1}; // those that give the colour
    bool m_readsBytes = true;
    bool m_isElevation = false;
    int m_alphaBand = 0;
    bool m_useMaskBand = false;
    ElevationCoding m_coding;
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
    openStore(path);

    GDALRasterBand& band = *dataset->GetRasterBand(1);
    const int bandCount = dataset->GetRasterCount();
    const GDALDataType type = band.GetRasterDataType();
    if (bandCount >= 3)
        m_bands = {1, 2, 3};
    m_readsBytes = bandCount >= 3 || type == GDT_Byte;
    m_isElevation = IsElevationRasterPath(path) || (bandCount == 1 && HoldsHeights(type));
    m_coding = ReadElevationCoding(band);
    Log::WriteLog(QString("栅格元数据：%1×%2 band=%3 type=%4")
                      .arg(band.GetXSize())
                      .arg(band.GetYSize())
                      .arg(bandCount)
                      .arg(GDALGetDataTypeName(type)));
    if (m_coding.hasNoData)
        Log::WriteLog(QString("栅格 NoData：%1").arg(m_coding.noData, 0, 'f', 3));

    if (!m_isElevation)
        findTransparency(*dataset);
    if (!m_readsBytes)
        findElevationRange(band);
    Log::WriteLog("loadFromFile 成功完成");
}

void GdalRasterSource::openStore(const std::string& path)
{
    std::string error;
    m_store = TiffMemoryLodStore::OpenAnyRaster(path, &error);
    Require(m_store, "TIFF 内存分层数据源打开失败：" + error);
    Log::WriteLog(QString("TIFF 以只读内存 LOD 加载，不创建本地缓存：%1").arg(ToQString(path)));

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

void GdalRasterSource::findTransparency(GDALDataset& dataset)
{
    for (int band = dataset.GetRasterCount(); band >= 1; --band)
        if (dataset.GetRasterBand(band)->GetColorInterpretation() == GCI_AlphaBand)
            m_alphaBand = band;
    m_useMaskBand = !(dataset.GetRasterBand(1)->GetMaskFlags() & (GMF_ALL_VALID | GMF_ALPHA));
}

void GdalRasterSource::findElevationRange(GDALRasterBand& band)
{
    if (const auto stored = StoredRange(band, m_coding)) {
        m_range = *stored;
    } else {
        const RangeEstimate estimate = EstimateElevationRange(band, m_coding);
        m_range = estimate.range.value_or(ElevationRange{});
        m_rangeNeedsRefine = !estimate.fromOverview || !estimate.range;
        Log::WriteLog(estimate.fromOverview ? "高程统计：使用最粗内部概览快速估算"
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
    const LevelRead request{
        plan.level.index, window,   plan.width,
        plan.height,      GDT_Byte, plan.coarse ? GRIORA_Average : GRIORA_NearestNeighbour};
    const osg::ref_ptr image = MakeTextureImage(plan.width, plan.height);
    composeSamples(*image, plan, request, cancel);
    applyAlphaAndMask(*image, request, cancel);
    if (m_isElevation)
        FeatherDsmAlpha(*image, featherWidth,
                        {window.x == 0, window.x + window.width == plan.level.width, window.y == 0,
                         window.y + window.height == plan.level.height});
    return image;
}

void GdalRasterSource::composeSamples(osg::Image& image, const TexturePlan& plan, LevelRead request,
                                      const std::atomic<bool>& cancel)
{
    request.dataType = m_readsBytes ? GDT_Byte : GDT_Float32;
    if (!plan.coarse && !m_isElevation)
        request.resampling = GRIORA_Bilinear;
    std::vector<RasterBlockPtr> blocks;
    if (std::string error; !m_store->ReadBands(m_bands, request, blocks, &error, &cancel))
        ThrowRuntimeError(error);
    if (m_readsBytes) // a single band gives grey
        return ComposeColor(image, blocks.front()->data, blocks[blocks.size() / 2]->data,
                            blocks.back()->data);

    const auto samples = blocks[0]->samples<float>();
    if (m_rangeNeedsRefine)
        refineElevationRange(samples);
    if (m_isElevation)
        ComposeRelief(image, samples, m_coding, m_range,
                      std::abs(plan.level.pixelSizeX) * plan.window.width / plan.width,
                      std::abs(plan.level.pixelSizeY) * plan.window.height / plan.height);
    else
        ComposeGrey(image, samples, m_coding, m_range);
}

void GdalRasterSource::applyAlphaAndMask(osg::Image& image, LevelRead request,
                                         const std::atomic<bool>& cancel)
{
    std::string error = "读取影像透明信息失败";
    RasterBlockPtr block;
    if (m_alphaBand > 0) {
        Require(m_store->ReadWindow(m_alphaBand, request, block, &error, &cancel), error);
        ApplyAlpha(image, block->data);
    }
    if (m_useMaskBand) {
        Require(m_store->ReadMaskWindow(1, request, block, &error, &cancel), error);
        ApplyAlpha(image, block->data);
    }
}

QString GdalRasterSource::describeStart(const TexturePlan& plan, bool preview) const
{
    return QString("二维 TIFF 后台读取已启动：模式=%1 读取=%2 类型=%3 源=%4x%5 纹理=%6x%7 波段=%8")
        .arg(preview ? "预览" : "精细", plan.coarse ? "内存全图粗层" : "整窗",
             m_isElevation ? "DSM" : "影像")
        .arg(plan.window.width)
        .arg(plan.window.height)
        .arg(plan.width)
        .arg(plan.height)
        .arg(m_bands.size());
}

QString GdalRasterSource::describeEnd(const TexturePlan& plan, qint64 elapsedMs) const
{
    return QString("二维 TIFF 后台读取完成：纹理=%1x%2 波段=%3 耗时=%4ms")
        .arg(plan.width)
        .arg(plan.height)
        .arg(m_bands.size())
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

#include "levelstore/RasterLevelStore.h"

#include "Errors.h"

#include <QRectF>

#include <map>

namespace Terrolan {

namespace {

using CancelFlag = RasterLevelStore::CancelFlag;

/// A strip of all bands stays in GDAL's block cache while its bands are read in turn.
constexpr double StripBytes = 16 << 20;

struct RasterStoreRegistry {
    std::mutex mutex;
    std::map<std::string, std::weak_ptr<RasterLevelStore>> stores;
    RasterBlockCache blocks{ComputeRasterMemoryBudget()};

    /// The living store of that key; without one, `fresh` becomes it.
    std::shared_ptr<RasterLevelStore> share(const std::string& key,
                                            const std::shared_ptr<RasterLevelStore>& fresh)
    {
        const std::lock_guard lock(mutex);
        std::erase_if(stores, [](const auto& entry) { return entry.second.expired(); });
        if (auto living = stores[key].lock())
            return living;
        stores[key] = fresh;
        return fresh;
    }
};

RasterStoreRegistry& Registry()
{
    static RasterStoreRegistry instance;
    return instance;
}

void StopIfCanceled(const CancelFlag* cancel)
{
    if (cancel && *cancel)
        throw JqShared::Canceled(ReadCanceledText);
}

QRectF ExactWindow(const LevelRead& read)
{
    return QRectF(read.window.x, read.window.y, read.window.width, read.window.height);
}

/// One band's share of a read: where its samples come from and go to.
struct Transfer {
    GDALRasterBand* band;
    QRectF window; // in the band's pixels
    RasterBlock& block;
    GDALRIOResampleAlg resampling;
    const CancelFlag* cancel;
    const char* failure;

    void all() const { rows(0, block.height); }

    /// Rows of the block, from their exact share of the window.
    void rows(int first, int count) const
    {
        const double step = window.height() / block.height;
        copy({window.x(), window.y() + first * step, window.width(), count * step}, first, count);
    }

private:
    void copy(const QRectF& source, int firstRow, int rowCount) const
    {
        StopIfCanceled(cancel);
        Require(band, failure);
        // Rounding must not push the window over the raster's edge.
        const QRect whole = source.adjusted(1e-6, 1e-6, -1e-6, -1e-6).toAlignedRect();
        GDALRasterIOExtraArg extra;
        INIT_RASTERIO_EXTRA_ARG(extra);
        extra.eResampleAlg = resampling;
        extra.bFloatingPointWindowValidity = QRectF(whole) != source;
        extra.dfXOff = source.x();
        extra.dfYOff = source.y();
        extra.dfXSize = source.width();
        extra.dfYSize = source.height();
        JqGdal::GdalProgressBridge bridge{{}, [this] { return cancel && *cancel; }};
        extra.pfnProgress = JqGdal::GdalProgressAdapter;
        extra.pProgressData = &bridge;

        std::uint8_t* target = block.data.data() + block.data.size() / block.height * firstRow;
        const CPLErr outcome =
            band->RasterIO(GF_Read, whole.x(), whole.y(), whole.width(), whole.height(), target,
                           block.width, rowCount, block.dataType, 0, 0, &extra);
        StopIfCanceled(cancel);
        if (outcome != CE_None)
            ThrowRuntimeError(JqGdal::LastGdalError(failure));
    }
};

int RowsPerStrip(const LevelRead& read, std::size_t bands)
{
    const double rowBytes = double(read.window.width) * read.window.height / read.height *
                            double(bands) * GDALGetDataTypeSizeBytes(read.dataType);
    return int(std::min<double>(std::max(StripBytes / rowBytes, 8.0), read.height));
}

} // namespace

GDALRasterBand* BandAtLevel(GDALDataset* dataset, int band, int level)
{
    if (!dataset || band < 1 || band > dataset->GetRasterCount())
        return nullptr;
    GDALRasterBand* full = dataset->GetRasterBand(band);
    if (level < 0)
        return full;
    return level < full->GetOverviewCount() ? full->GetOverview(level) : nullptr;
}

std::shared_ptr<RasterLevelStore> RasterLevelStore::Open(const std::string& path)
{
    Require(IsStoreSourcePath(path), "不是 TIFF 文件");
    return OpenAnyRaster(path);
}

std::shared_ptr<RasterLevelStore> RasterLevelStore::OpenAnyRaster(const std::string& path)
{
    const SourceFileSignature source = ReadSourceFileSignature(path);
    const QString cached = FindValidOverviewCache(source);
    const std::string opened =
        (cached.isEmpty() ? CanonicalSourcePath(path) : cached).toStdString();
    const std::string key = NormalizedPathKey(path) + "|" + NormalizedPathKey(opened) + "|" +
                            std::to_string(source.size) + "|" + std::to_string(source.modifiedMs);
    if (auto living = Registry().share(key, nullptr))
        return living;

    EnsureGdalInitialized();
    auto dataset =
        cached.isEmpty() ? JqGdal::OpenRaster(opened) : JqGdal::OpenVirtualRaster(opened);
    if (!dataset)
        ThrowRuntimeError(JqGdal::LastGdalError("GDALOpenEx 失败"));
    const std::shared_ptr<RasterLevelStore> fresh(new RasterLevelStore(key, std::move(dataset)));
    return Registry().share(key, fresh);
}

RasterLevelStore::RasterLevelStore(std::string key, JqGdal::Dataset dataset)
    : m_key(std::move(key)), m_dataset(std::move(dataset))
{
    for (int band = 1; band <= m_dataset->GetRasterCount(); ++band) {
        auto& sizes = m_overviewSizes.emplace_back();
        while (GDALRasterBand* overview = BandAtLevel(m_dataset.get(), band, int(sizes.size())))
            sizes.emplace_back(overview->GetXSize(), overview->GetYSize());
    }
}

RasterLevelStore::~RasterLevelStore()
{
    Registry().blocks.purge(m_key);
}

std::vector<QSize> RasterLevelStore::OverviewSizes(int band) const
{
    if (band < 1 || band > std::ssize(m_overviewSizes))
        return {};
    return m_overviewSizes[band - 1];
}

RasterBlockPtr RasterLevelStore::ReadWindow(int band, const LevelRead& read,
                                            const CancelFlag* cancel)
{
    const auto fill = [&](std::vector<RasterBlock>& blocks) {
        Transfer{BandAtLevel(m_dataset.get(), band, read.level),
                 ExactWindow(read),
                 blocks[0],
                 read.resampling,
                 cancel,
                 "RasterIO 失败"}
            .all();
    };
    return ReadCached({band}, read, Kind::Data, cancel, fill).front();
}

std::vector<RasterBlockPtr> RasterLevelStore::ReadBands(const std::vector<int>& bands,
                                                        const LevelRead& read,
                                                        const CancelFlag* cancel)
{
    return ReadCached(bands, read, Kind::Data, cancel, [&](auto& blocks) {
        const int strip = RowsPerStrip(read, bands.size());
        for (int row = 0; row < read.height; row += strip)
            for (std::size_t i = 0; i < bands.size(); ++i)
                Transfer{BandAtLevel(m_dataset.get(), bands[i], read.level),
                         ExactWindow(read),
                         blocks[i],
                         read.resampling,
                         cancel,
                         "RasterIO 失败"}
                    .rows(row, std::min(strip, read.height - row));
    });
}

RasterBlockPtr RasterLevelStore::ReadMaskWindow(int band, LevelRead read, const CancelFlag* cancel)
{
    read.dataType = GDT_Byte;
    const auto fill = [&](std::vector<RasterBlock>& blocks) {
        constexpr const char* failure = "Mask RasterIO 失败";
        GDALRasterBand* source = BandAtLevel(m_dataset.get(), band, read.level);
        Require(source, failure);
        QRectF window = ExactWindow(read);
        if (source->GetMaskFlags() == GMF_ALL_VALID) {
            // Overviews that were built without the mask call themselves all valid.
            GDALRasterBand* full = BandAtLevel(m_dataset.get(), band, -1);
            if (!(full->GetMaskFlags() & GMF_PER_DATASET))
                return void(std::ranges::fill(blocks[0].data, 255));
            const double x = double(full->GetXSize()) / source->GetXSize();
            const double y = double(full->GetYSize()) / source->GetYSize();
            window = {window.x() * x, window.y() * y, window.width() * x, window.height() * y};
            source = full;
        }
        Transfer{source->GetMaskBand(), window, blocks[0], read.resampling, cancel, failure}.all();
    };
    return ReadCached({band}, read, Kind::Mask, cancel, fill).front();
}

std::vector<RasterBlockPtr> RasterLevelStore::ReadCached(const std::vector<int>& bands,
                                                         const LevelRead& read, Kind kind,
                                                         const CancelFlag* cancel, const Fill& fill)
{
    const int sampleBytes = GDALGetDataTypeSizeBytes(read.dataType);
    Require(
        std::min({read.window.width, read.window.height, read.width, read.height, sampleBytes}) > 0,
        "影像读取范围为空");
    StopIfCanceled(cancel);
    const auto keyOf = [&](int band) {
        return BlockKey{m_key,
                        {band, read.level, read.window.x, read.window.y, read.window.width,
                         read.window.height, read.width, read.height, int(read.dataType),
                         int(read.resampling), int(kind)}};
    };
    std::vector<RasterBlockPtr> found;
    for (const int band : bands)
        found.push_back(Registry().blocks.find(keyOf(band)));
    if (std::ranges::count(found, nullptr) == 0)
        return found;

    std::vector blocks(bands.size(), RasterBlock{read.width, read.height, read.dataType, {}});
    for (RasterBlock& block : blocks)
        block.data.resize(std::size_t(read.width) * read.height * sampleBytes);
    {
        std::unique_lock lock(m_mutex, std::defer_lock);
        while (!lock.try_lock_for(std::chrono::milliseconds(20)))
            StopIfCanceled(cancel); // the other view's read may take long
        const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
        CPLErrorReset();
        fill(blocks);
    }
    for (std::size_t i = 0; i < bands.size(); ++i) {
        found[i] = std::make_shared<const RasterBlock>(std::move(blocks[i]));
        Registry().blocks.insert(keyOf(bands[i]), found[i]);
    }
    return found;
}

} // namespace Terrolan

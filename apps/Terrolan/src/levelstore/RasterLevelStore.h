#pragma once

#include "GdalDataset.h"
#include "levelstore/ElevationSamples.h"
#include "levelstore/OverviewCache.h"
#include "levelstore/RasterBlockCache.h"
#include "levelstore/RasterMemory.h"
#include "raster/RasterGeometry.h"

#include <QSize>

#include <atomic>
#include <functional>
#include <mutex>

namespace Terrolan {

/// What a read throws that was asked to stop.
inline constexpr const char* ReadCanceledText = "读取已取消";

/// A window of one level, resampled to `width` x `height` samples.
struct LevelRead {
    int level = -1; ///< -1 is the full resolution, for which GDAL may use an overview itself
    JqDomain::PixelWindow window; ///< in pixels of that level
    int width = 0;
    int height = 0;
    GDALDataType dataType = GDT_Byte;
    GDALRIOResampleAlg resampling = GRIORA_NearestNeighbour;
};

/// Bands count from 1. Null when there is no such band or level.
GDALRasterBand* BandAtLevel(GDALDataset* dataset, int band, int level);

/// Cached, cancellable reads of a GeoTIFF at any of its levels, through its entry in the overview
/// cache when it has one. All who open the same state of a file share one store, and all stores
/// one block cache. Any thread may read; reads of one store run one at a time. Failures throw the
/// user's text, and a read that was asked to stop throws `JqShared::Canceled`.
class RasterLevelStore {
public:
    using CancelFlag = std::atomic<bool>;

    /// Only for a store source.
    static std::shared_ptr<RasterLevelStore> Open(const std::string& path);
    /// The same for any raster that GDAL reads.
    static std::shared_ptr<RasterLevelStore> OpenAnyRaster(const std::string& path);
    ~RasterLevelStore();

    RasterBlockPtr ReadWindow(int band, const LevelRead& read, const CancelFlag* cancel = nullptr);
    /// A block for each band. Reads them together in strips, so that the file is unpacked once.
    std::vector<RasterBlockPtr> ReadBands(const std::vector<int>& bands, const LevelRead& read,
                                          const CancelFlag* cancel = nullptr);
    /// Bytes: 0 no data, 255 valid.
    RasterBlockPtr ReadMaskWindow(int band, LevelRead read, const CancelFlag* cancel = nullptr);

    /// These two never wait for a read.
    int OverviewCount(int band) const { return int(OverviewSizes(band).size()); }
    std::vector<QSize> OverviewSizes(int band) const;

private:
    enum class Kind { Data, Mask };
    using Fill = std::function<void(std::vector<RasterBlock>&)>;

    RasterLevelStore(std::string key, JqGdal::Dataset dataset);
    std::vector<RasterBlockPtr> ReadCached(const std::vector<int>& bands, const LevelRead& read,
                                           Kind kind, const CancelFlag* cancel, const Fill& fill);

    const std::string m_key;
    std::vector<std::vector<QSize>> m_overviewSizes; // for each band
    std::timed_mutex m_mutex;                        // guards the dataset
    JqGdal::Dataset m_dataset;
};

} // namespace Terrolan

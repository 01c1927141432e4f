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

/// The error text of a read that was asked to stop.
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
ElevationCoding ReadElevationCoding(GDALRasterBand& band);

/// Cached, cancellable reads of a GeoTIFF at any of its levels, through its entry in the overview
/// cache when it has one. All who open the same state of a file share one store, and all stores
/// one block cache. Any thread may read; reads of one store run one at a time. Never throws: a
/// failure is false and a text in `error`, but an empty window or buffer is false without a text.
class RasterLevelStore {
public:
    using Block = RasterBlock;
    using CancelFlag = std::atomic<bool>;

    /// Null on failure, and for a path that is no store source.
    static std::shared_ptr<RasterLevelStore> Open(const std::string& path,
                                                  std::string* error = nullptr);
    /// The same for any raster that GDAL reads.
    static std::shared_ptr<RasterLevelStore> OpenAnyRaster(const std::string& path,
                                                           std::string* error = nullptr);
    ~RasterLevelStore();

    bool ReadWindow(int band, const LevelRead& read, RasterBlockPtr& out,
                    std::string* error = nullptr, const CancelFlag* cancel = nullptr);
    /// A block for each band. Reads them together in strips, so that the file is unpacked once.
    bool ReadBands(const std::vector<int>& bands, const LevelRead& read,
                   std::vector<RasterBlockPtr>& out, std::string* error = nullptr,
                   const CancelFlag* cancel = nullptr);
    /// Bytes: 0 no data, 255 valid.
    bool ReadMaskWindow(int band, LevelRead read, RasterBlockPtr& out, std::string* error = nullptr,
                        const CancelFlag* cancel = nullptr);

    /// These two never wait for a read.
    int OverviewCount(int band) const { return int(OverviewSizes(band).size()); }
    std::vector<QSize> OverviewSizes(int band) const;

private:
    enum class Kind { Data, Mask };
    using Fill = std::function<void(std::vector<RasterBlock>&)>;

    RasterLevelStore(std::string key, JqGdal::Dataset dataset);
    bool ReadCached(const std::vector<int>& bands, const LevelRead& read, Kind kind,
                    std::vector<RasterBlockPtr>& out, std::string* error, const CancelFlag* cancel,
                    const Fill& fill);
    bool ReadCached(int band, const LevelRead& read, Kind kind, RasterBlockPtr& out,
                    std::string* error, const CancelFlag* cancel, const Fill& fill);

    const std::string m_key;
    std::vector<std::vector<QSize>> m_overviewSizes; // for each band
    std::timed_mutex m_mutex;                        // guards the dataset
    JqGdal::Dataset m_dataset;
};

} // namespace Terrolan

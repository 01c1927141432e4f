#pragma once

#include "raster/ElevationCoding.h"
#include "raster/RasterGeometry.h"

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace DeVozIO {

/// The heights of one band for all threads that sample it, so that each of the file's blocks is
/// unpacked once. Holds the 256 MiB that were used last; GDAL's own cache is not involved.
class SourceHeightCache {
public:
    static constexpr std::size_t MaxBytes = 256 << 20;

    explicit SourceHeightCache(GDALRasterBand& band);

    /// A window inside the raster, with the band's scale and offset applied and NaN for no data.
    /// What is missing is read from `band`, which is the calling thread's own. Throws.
    void Read(GDALRasterBand& band, const JqDomain::PixelWindow& window,
              std::vector<float>& heights);

    /// Whether what was read so far has holes that the file doesn't mark as such.
    bool HasUntaggedHoles() const { return m_hasUntaggedHoles; }

private:
    /// One block of the file, or several small ones below each other.
    struct Piece {
        std::mutex loading;
        std::vector<float> heights;
        std::uint64_t lastUse = 0;
    };

    std::shared_ptr<const Piece> Get(GDALRasterBand& band, int column, int row);
    std::vector<float> Load(GDALRasterBand& band, int column, int row);

    int m_pieceWidth = 0;
    int m_pieceHeight = 0;
    int m_blockHeight = 0;
    std::size_t m_capacity = 0;
    const ElevationCoding m_coding;
    std::atomic<bool> m_hasUntaggedHoles = false;

    std::mutex m_mutex;
    std::map<std::pair<int, int>, std::shared_ptr<Piece>> m_pieces;
    std::uint64_t m_uses = 0;
};

} // namespace DeVozIO

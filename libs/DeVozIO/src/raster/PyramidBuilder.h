#pragma once

#include "jobs/Progress.h"
#include "raster/JdomPackageWriter.h"
#include "raster/OrthophotoSource.h"

namespace DeVozIO {

/// Fills a package that was begun, level by level and row by row. Workers read and encode; the
/// calling thread alone appends, reports and asks for cancel, so the order of tiles is fixed.
class PyramidBuilder {
public:
    using TileWritten = std::function<void(int level)>;

    PyramidBuilder(JqRaster::JdomPackageWriter& writer, unsigned threads, TileWritten tileWritten,
                   JqShared::CancelCallback canceled);

    void WriteFinestLevel(OrthophotoSource& source, int quality);

    /// Each pixel is the mean of up to four decoded pixels of the level below.
    void WriteParentLevels(int quality);

private:
    struct Buffers {
        JqRaster::RgbImage tile;
        JqRaster::RgbImage child;
    };

    void RunJobs(std::size_t count, const std::function<void(std::size_t, unsigned)>& job) const;
    void Append(const JqRaster::JdomLevel& level, std::uint64_t firstTile,
                const std::vector<JqRaster::EncodedTile>& tiles);
    void ComputeParent(const JqRaster::JdomLevel& level, std::uint64_t tile,
                       Buffers& buffers) const;
    void StopIfCanceled() const;

    JqRaster::JdomPackageWriter& m_writer;
    const JqRaster::JdomDescription& m_info;
    TileWritten m_tileWritten;
    JqShared::CancelCallback m_canceled;
    std::vector<Buffers> m_buffers; // one set a worker; making them anew costs a fifth of the time
};

} // namespace DeVozIO

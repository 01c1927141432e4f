#include "raster/PyramidBuilder.h"

#include "jobs/ParallelFor.h"

#include <algorithm>

namespace DeVozIO {
namespace {

using namespace JqRaster;

/// Keeps a buffer of one row of tiles below 256 MB.
constexpr std::uint64_t MaxTilesPerWindow = 320;
constexpr std::uint64_t ParentsPerBatch = 32;

/// The rows of tiles from the top, very wide ones in several parts.
std::vector<PixelWindow> TileRowWindows(const JdomDescription& info)
{
    const std::uint64_t mostWidth = MaxTilesPerWindow * info.tileSize;
    std::vector<PixelWindow> windows;
    for (std::uint64_t y = 0; y < info.height; y += info.tileSize)
        for (std::uint64_t x = 0; x < info.width; x += mostWidth)
            windows.push_back({int(x), int(y), int(std::min(mostWidth, info.width - x)),
                               int(info.TileSpan(info.height, y / info.tileSize))});
    return windows;
}

void CutTile(const RgbImage& row, std::uint32_t left, std::uint32_t tileSize, RgbImage& tile)
{
    tile.Resize(std::min(tileSize, row.width - left), row.height);
    for (std::uint32_t y = 0; y < tile.height; ++y)
        std::copy_n(row.Row(y) + left * 3, tile.width * 3, tile.Row(y));
}

/// Writes the child at half its size to (left, top) of the parent. A last odd row or column counts
/// twice, which gives the same rounded mean as leaving its missing neighbour out.
void HalveInto(const RgbImage& child, RgbImage& parent, std::uint32_t left, std::uint32_t top)
{
    const std::size_t rowBytes = child.width * 3;
    for (std::uint32_t y = 0; y < child.height; y += 2) {
        const std::uint8_t* upper = child.Row(y);
        const std::uint8_t* lower = child.Row(std::min(y + 1, child.height - 1));
        std::uint8_t* mean = parent.Row(top + y / 2) + left * 3;
        for (std::size_t a = 0; a < rowBytes; a += 6) {
            const std::size_t b = std::min(a + 3, rowBytes - 3);
            for (int c = 0; c < 3; ++c)
                *mean++ = (upper[a + c] + upper[b + c] + lower[a + c] + lower[b + c] + 2) / 4;
        }
    }
}

} // namespace

PyramidBuilder::PyramidBuilder(JdomPackageWriter& writer, unsigned threads, TileWritten tileWritten,
                               JqShared::CancelCallback canceled)
    : m_writer(writer), m_info(writer.info()), m_tileWritten(std::move(tileWritten)),
      m_canceled(std::move(canceled)), m_buffers(threads)
{
}

void PyramidBuilder::WriteFinestLevel(OrthophotoSource& source, int quality)
{
    const auto windows = TileRowWindows(m_info);
    RgbImage reading, encoding;
    std::uint64_t written = 0;
    // One window is read while the one before it is encoded.
    for (std::size_t next = 0; next <= windows.size(); ++next) {
        std::swap(reading, encoding);
        std::vector<PixelWindow> pieces;
        if (next < windows.size()) {
            reading.Resize(windows[next].width, windows[next].height);
            pieces = source.Split(windows[next]);
        }
        std::vector<EncodedTile> tiles((encoding.width + m_info.tileSize - 1) / m_info.tileSize);
        RunJobs(pieces.size() + tiles.size(), [&](std::size_t job, unsigned worker) {
            if (job < pieces.size())
                return source.Read(pieces[job], windows[next], reading, worker);
            const std::size_t column = job - pieces.size();
            CutTile(encoding, column * m_info.tileSize, m_info.tileSize, m_buffers[worker].tile);
            tiles[column] = m_writer.EncodeTile(m_buffers[worker].tile, quality);
        });
        Append(m_info.levels.front(), written, tiles);
        written += tiles.size();
    }
}

void PyramidBuilder::WriteParentLevels(int quality)
{
    for (const JdomLevel& level : std::span(m_info.levels).subspan(1)) {
        for (std::uint64_t first = 0; first < level.tileCount; first += ParentsPerBatch) {
            std::vector<EncodedTile> tiles(std::min(ParentsPerBatch, level.tileCount - first));
            RunJobs(tiles.size(), [&](std::size_t job, unsigned worker) {
                ComputeParent(level, first + job, m_buffers[worker]);
                tiles[job] = m_writer.EncodeTile(m_buffers[worker].tile, quality);
            });
            Append(level, first, tiles);
        }
    }
}

void PyramidBuilder::ComputeParent(const JdomLevel& level, std::uint64_t tile,
                                   Buffers& buffers) const
{
    const JdomLevel& below = m_info.levels[level.index - 1];
    const std::uint64_t column = tile % level.tilesX, row = tile / level.tilesX;
    const std::uint32_t half = m_info.tileSize / 2;
    buffers.tile.Resize(m_info.TileSpan(level.width, column), m_info.TileSpan(level.height, row));
    for (unsigned dy = 0; dy < 2 && 2 * row + dy < below.tilesY; ++dy) {
        for (unsigned dx = 0; dx < 2 && 2 * column + dx < below.tilesX; ++dx) {
            m_writer.ReadBackTileRgb(below.index, 2 * column + dx, 2 * row + dy, buffers.child);
            HalveInto(buffers.child, buffers.tile, dx * half, dy * half);
        }
    }
}

void PyramidBuilder::RunJobs(std::size_t count,
                             const std::function<void(std::size_t, unsigned)>& job) const
{
    JqShared::ParallelFor(count, m_buffers.size(), [&](std::size_t index, unsigned worker) {
        if (worker == 0)
            StopIfCanceled();
        job(index, worker);
    });
}

void PyramidBuilder::Append(const JdomLevel& level, std::uint64_t firstTile,
                            const std::vector<EncodedTile>& tiles)
{
    for (std::uint64_t position = firstTile; const EncodedTile& tile : tiles) {
        StopIfCanceled();
        m_writer.AppendTile(level.index, position % level.tilesX, position / level.tilesX, tile);
        m_tileWritten(level.index);
        ++position;
    }
}

void PyramidBuilder::StopIfCanceled() const
{
    JqShared::ThrowIfCanceled(m_canceled, "转换已取消，未提交临时 JDOM");
}

} // namespace DeVozIO

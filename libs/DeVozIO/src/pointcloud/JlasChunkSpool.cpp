#include "pointcloud/JlasChunkSpool.h"

#include "Errors.h"

#include <filesystem>
#include <tuple>

namespace DeVozIO {

using JqAlgorithm::PackageLevelPlan;

JlasChunkSpool::JlasChunkSpool(std::string path, std::vector<PackageLevelPlan> levels,
                               std::uint64_t chunkPointLimit)
    : m_path(std::move(path)), m_levels(std::move(levels)),
      m_chunkLimit(
          std::clamp(chunkPointLimit, JqAlgorithm::SmallestPackageLimit, JlasMostPointsPerBlock))
{
    Require(m_file.CreateNew(m_path), "无法写入 JLAS 临时空间块：" + m_path);
    std::filesystem::remove(m_path); // it stays open here, and a killed program leaves nothing
    std::uint64_t tileCount = 0;
    for (const PackageLevelPlan& level : m_levels)
        tileCount += m_tiles.emplace_back(level.tileCountX * level.tileCountY).size();
    // Writes of more than half a megabyte are no faster.
    m_bufferPoints =
        std::min<std::uint64_t>(256'000'000 / sizeof(JlasPointRecord) / tileCount, 8192);
}

void JlasChunkSpool::Append(const JlasPointRecord& point, std::uint64_t sequence)
{
    for (PackageLevelPlan& level : m_levels) {
        if (sequence & (level.sampleStep - 1)) // steps are powers of two
            break;
        AppendPointToChunk(level, point);
    }
}

void JlasChunkSpool::AppendPointToChunk(PackageLevelPlan& level, const JlasPointRecord& point)
{
    const std::uint32_t column = level.ColumnOf(point.x);
    const std::uint32_t row = level.RowOf(point.y);
    Tile& tile = m_tiles[level.level][row * level.tileCountX + column];
    if (tile.openChunk == NoChunk) {
        tile.openChunk = m_chunks.size();
        m_chunks.push_back({.entry = {.level = std::uint32_t(level.level),
                                      .tileX = column,
                                      .tileY = row,
                                      .chunk = tile.chunkCount++,
                                      .bounds = JqDomain::PointCloudBounds::Empty()}});
        m_chunks.back().pending.reserve(m_bufferPoints);
    }

    PackageChunk& chunk = m_chunks[tile.openChunk];
    chunk.pending.push_back(point);
    chunk.entry.bounds.Include(point.x, point.y, point.z);
    ++level.pointCount;
    if (++chunk.entry.pointCount == m_chunkLimit) {
        Spool(chunk);
        chunk.pending.shrink_to_fit();
        tile.openChunk = NoChunk;
    } else if (chunk.pending.size() == m_bufferPoints) {
        Spool(chunk);
    }
}

void JlasChunkSpool::Spool(PackageChunk& chunk)
{
    Require(m_file.Write(m_fileSize, chunk.pending), "写入 JLAS 临时空间块失败：" + m_path);
    chunk.spooled.push_back({m_fileSize, chunk.pending.size()});
    m_fileSize += chunk.pending.size() * sizeof(JlasPointRecord);
    chunk.pending.clear();
}

void JlasChunkSpool::Finish()
{
    std::ranges::sort(m_chunks, {}, [](const PackageChunk& chunk) {
        const JlasIndexEntry& entry = chunk.entry;
        return std::tuple(entry.level, entry.tileY, entry.tileX, entry.chunk);
    });
}

JqDomain::PointCloudBounds JlasChunkSpool::Bounds() const
{
    auto all = JqDomain::PointCloudBounds::Empty();
    for (const PackageChunk& chunk : m_chunks)
        all.Include(chunk.entry.bounds);
    return all;
}

void JlasChunkSpool::Read(const PackageChunk& chunk, std::vector<JlasPointRecord>& points) const
{
    Require(m_file.Size() == m_fileSize, "JLAS 临时空间块点数与文件尺寸不一致。");
    points.resize(chunk.entry.pointCount);
    JlasPointRecord* next = points.data();
    for (const auto& [offset, count] : chunk.spooled) {
        Require(m_file.Read(offset, std::span(next, count)), "无法读取 JLAS 临时空间块：" + m_path);
        next += count;
    }
    std::ranges::copy(chunk.pending, next);
}

} // namespace DeVozIO

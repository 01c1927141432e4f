#pragma once

#include "app/RandomAccessFile.h"
#include "pointcloud/JlasFormat.h"
#include "pointcloud/PackageLevelPlan.h"

namespace DeVozIO {

/// The points of one future block.
struct PackageChunk {
    struct Piece {
        std::uint64_t offset;
        std::uint64_t count;
    };

    JlasIndexEntry entry; // still without offset and sizes
    std::vector<Piece> spooled;
    std::vector<JlasPointRecord> pending; // follows the spooled pieces
};

/// Sorts points into the chunks of a pyramid. Each tile has a buffer, 256 MB for all together, and
/// a full one is appended to one temporary file: the order of the points costs no file operations.
class JlasChunkSpool {
public:
    /// Creates the file, which the caller removes. Every failure here throws.
    JlasChunkSpool(std::string path, std::vector<JqAlgorithm::PackageLevelPlan> levels,
                   std::uint64_t chunkPointLimit);

    /// Adds a finite point to every level whose step divides its number.
    void Append(const JlasPointRecord& point, std::uint64_t sequence);
    /// Brings the chunks into the order of the file. Nothing may be appended afterwards.
    void Finish();

    /// With the numbers of points that they got.
    std::vector<JqDomain::JlasLevelRecord> Levels() const
    {
        return {m_levels.begin(), m_levels.end()};
    }
    const std::vector<PackageChunk>& Chunks() const { return m_chunks; }
    /// Of all points.
    JqDomain::PointCloudBounds Bounds() const;
    /// Several threads may read at once.
    void Read(const PackageChunk& chunk, std::vector<JlasPointRecord>& points) const;

private:
    static constexpr std::uint32_t NoChunk = UINT32_MAX;

    struct Tile {
        std::uint32_t openChunk = NoChunk;
        std::uint32_t chunkCount = 0;
    };

    void AppendPointToChunk(JqAlgorithm::PackageLevelPlan& level, const JlasPointRecord& point);
    void Spool(PackageChunk& chunk);

    std::string m_path;
    JqShared::RandomAccessFile m_file;
    std::uint64_t m_fileSize = 0;
    std::vector<JqAlgorithm::PackageLevelPlan> m_levels;
    std::vector<std::vector<Tile>> m_tiles; // by level, then row by row
    std::vector<PackageChunk> m_chunks;
    std::uint64_t m_chunkLimit;
    std::uint64_t m_bufferPoints = 0;
};

} // namespace DeVozIO

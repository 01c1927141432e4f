#pragma once

#include "app/RandomAccessFile.h"
#include "terrain/TerrainPackageRecords.h"

#include <optional>

namespace DeVozIO {

/// The sampled tiles of one conversion, on the target's disk until they are packed. The file has
/// no name once it is open, so not even a crash leaves it behind. One thread appends; what it has
/// appended, any thread may read at once.
class TemporaryTileFile {
public:
    /// Throws when no file can be made beside the target.
    TemporaryTileFile(const std::string& targetPath, int sampleCount);

    /// Throws when the disk is full.
    void Append(std::span<const JqDomain::SampledTile> tiles);

    /// Of all tiles so far, by their number. Only for the thread that appends.
    const std::vector<JqDomain::TileKey>& Keys() const { return m_keys; }

    std::optional<JqDomain::SampledTile> Read(std::size_t number) const;

private:
    const std::string m_target; // stands in the same folder
    JqShared::RandomAccessFile m_file;
    std::size_t m_samples;
    std::size_t m_recordBytes;
    std::vector<JqDomain::TileKey> m_keys;
    std::vector<char> m_records;
};

} // namespace DeVozIO

#pragma once

#include "app/RandomAccessFile.h"
#include "terrain/TerrainPackageRecords.h"

#include <optional>

namespace DeVozIO {

/// An open tile package. Tiles are read at their offsets, so a file that shrinks or vanishes only
/// makes reads fail. Any number of threads may read at once.
class TerrainPackageFile {
public:
    /// Inspects the file; when that fails, `Info` says why and there are no tiles.
    explicit TerrainPackageFile(const std::string& path);

    const JqDomain::TerrainPackageInfo& Info() const { return m_info; }

    /// Null when the package has no such tile. Of two entries with one key, the later counts.
    const JqDomain::TerrainTileRecord* Find(const JqDomain::TileKey& key) const;

    /// As `DecodeTerrainTile` gives them: the southern row first, nothing for a damaged tile.
    std::optional<std::vector<float>> ReadHeights(const JqDomain::TerrainTileRecord& record) const;

private:
    JqShared::RandomAccessFile m_file;
    JqDomain::TerrainPackageInfo m_info;
    std::vector<const JqDomain::TerrainTileRecord*> m_byKey;
};

} // namespace DeVozIO

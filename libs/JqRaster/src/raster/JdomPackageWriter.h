#pragma once

#include "app/RandomAccessFile.h"
#include "raster/JdomFormat.h"
#include "raster/JpegCodec.h"

namespace JqRaster {

struct EncodedTile {
    std::uint16_t width = 0;
    std::uint16_t height = 0;
    std::uint32_t crc32 = 0;
    std::vector<std::uint8_t> jpeg;
};

/// Writes a .jdom package under a temporary name; only `Finish` touches the target. A package
/// that isn't finished is deleted with the writer. Failures are thrown with the user's text.
/// The const operations may run on several threads at once, while no other one runs.
class JdomPackageWriter {
public:
    ~JdomPackageWriter() { Reset(); }

    /// The description's levels are those of `BuildLevelPlan`. Creates the target's folder.
    void Begin(const std::string& target, const JdomDescription& description, bool overwrite);
    const JdomDescription& info() const { return m_info; }

    EncodedTile EncodeTile(const RgbImage& image, int quality) const;
    void AppendTile(int level, int column, int row, const EncodedTile& tile);
    void WriteTile(int level, int column, int row, const RgbImage& image, int quality);
    void ReadBackTileRgb(int level, int column, int row, RgbImage& image) const;

    void Finish();
    void Reset();

private:
    void RequireFreeTarget() const;

    std::string m_target;
    std::string m_temporary;
    bool m_overwrite = false;
    JqShared::RandomAccessFile m_file;
    JdomDescription m_info;
    JdomHeader m_header; // its fileSize grows with every tile
    std::vector<JdomTileRecord> m_tiles;
};

} // namespace JqRaster

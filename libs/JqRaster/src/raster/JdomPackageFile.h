#pragma once

#include "app/RandomAccessFile.h"
#include "raster/JdomFormat.h"
#include "raster/JpegCodec.h"

namespace JqRaster {

/// Reads a .jdom package. Opening checks the header and both directories, so a made-up file costs
/// little time and memory. Never throws: a failure is false and the user's text in `error`.
/// Several threads may read tiles at once, but not while the package is opened or closed.
class JdomPackageFile {
public:
    [[nodiscard]] bool OpenRead(const std::string& path, std::string* error = nullptr);
    bool IsOpen() const { return m_file.IsOpen(); }
    void Close();

    /// The default description while closed.
    const JdomDescription& info() const { return m_info; }

    [[nodiscard]] bool ReadTileRgb(int level, int column, int row, RgbImage& image,
                                   std::string* error = nullptr) const;

private:
    void ReadDescription(const JdomHeader& header);
    void ReadTileDirectory(const JdomHeader& header);

    JqShared::RandomAccessFile m_file;
    JdomDescription m_info;
    std::vector<JdomTileRecord> m_tiles;
};

} // namespace JqRaster

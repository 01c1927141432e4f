#pragma once

#include "app/RandomAccessFile.h"
#include "raster/JdomFormat.h"
#include "raster/JpegCodec.h"

namespace JqRaster {

/// Reads a .jdom package. Opening checks the header and both directories, so a made-up file costs
/// little time and memory. Failures throw the user's text.
/// Several threads may read tiles at once, but not while the package is opened or closed.
class JdomPackageFile {
public:
    /// Stays closed after a failure.
    void OpenRead(const std::string& path);
    bool IsOpen() const { return m_file.IsOpen(); }
    void Close();

    /// The default description while closed.
    const JdomDescription& info() const { return m_info; }

    void ReadTileRgb(int level, int column, int row, RgbImage& image) const;

private:
    void ReadDescription(const JdomHeader& header);
    void ReadTileDirectory(const JdomHeader& header);

    JqShared::RandomAccessFile m_file;
    JdomDescription m_info;
    std::vector<JdomTileRecord> m_tiles;
};

} // namespace JqRaster

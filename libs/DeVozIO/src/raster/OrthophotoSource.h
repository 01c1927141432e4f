#pragma once

#include "raster/JpegCodec.h"
#include "raster/RasterPackageRecords.h"

#include <gdal_priv.h>

#include <vector>

namespace DeVozIO {

using JqDomain::PixelWindow;

/// An image that is to be packed, read as RGB. Alpha and nodata are ignored on purpose.
class OrthophotoSource {
public:
    /// Opens and inspects the image; `info` says whether it can be packed.
    OrthophotoSource(const std::string& path, unsigned workers);
    const JqDomain::RasterPackageSourceInfo& info() const { return m_info; }

    /// Cuts a window along the file's blocks into pieces that workers can read at once, so that
    /// no block is unpacked twice. One piece when the format gains nothing from that.
    std::vector<PixelWindow> Split(const PixelWindow& window) const;

    /// Reads a piece of `window` to its place in `image`, which holds the whole window.
    void Read(const PixelWindow& piece, const PixelWindow& window, JqRaster::RgbImage& image,
              unsigned worker);

private:
    void Inspect();
    void ChooseColours();
    void OpenForWorkers(unsigned workers);
    void ApplyColours(std::uint8_t* pixels, int count) const;

    JqDomain::RasterPackageSourceInfo m_info;
    std::vector<GDALDatasetUniquePtr> m_datasets; // one for all, or one a worker
    int m_blockWidth = 1;
    int m_blockHeight = 1;
    std::array<int, 3> m_bands{1, 2, 3};
    /// The colour of each stored value, per channel. Empty when the values are the colours.
    std::vector<std::array<std::uint8_t, 3>> m_colours;
};

} // namespace DeVozIO

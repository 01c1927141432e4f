#pragma once

#include "raster/JpegCodec.h"
#include "raster/PictureColours.h"
#include "raster/RasterPackageRecords.h"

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
    void OpenForWorkers(unsigned workers);
    void ApplyColours(std::uint8_t* pixels, int count) const;

    JqDomain::RasterPackageSourceInfo m_info;
    std::vector<GDALDatasetUniquePtr> m_datasets; // one for all, or one a worker
    int m_blockWidth = 1;
    int m_blockHeight = 1;
    PictureColours m_colours;
    /// For each stored value; empty when the values are the colours.
    std::vector<PictureColours::Rgba> m_colourOf;
};

} // namespace DeVozIO

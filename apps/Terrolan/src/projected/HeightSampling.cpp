#include "projected/HeightSampling.h"

#include "raster/RasterFootprint.h"

#include <algorithm>

namespace Terrolan {

namespace {

/// Unpacking a larger block would hold up the window.
constexpr double MaxBlockBytes = 8 << 20;

/// Where a place falls between two samples along one axis.
struct Between {
    int first = 0;
    int second = 0;
    double share = 0; // of the second

    /// `pixel` is in source pixels, of which `Span` from `start` were read into `samples`.
    Between(double pixel, int start, int span, int samples)
    {
        const double place = std::clamp((pixel - start) * samples / span - 0.5, 0.0, samples - 1.0);
        first = int(place);
        second = std::min(first + 1, samples - 1);
        share = place - first;
    }

    int nearest() const { return share < 0.5 ? first : second; }
};

std::optional<double> StoredValueAt(const RasterBlock& block, const ElevationCoding& coding,
                                    const Between& x, const Between& y)
{
    const auto at = [&](int column, int row) {
        return block.samples<float>()[std::size_t(row) * block.width + column];
    };
    const auto isValid = [&](float value) { return coding.isHeight(value); };
    const float corners[] = {at(x.first, y.first), at(x.second, y.first), at(x.first, y.second),
                             at(x.second, y.second)};
    if (std::ranges::all_of(corners, isValid))
        return std::lerp(std::lerp(corners[0], corners[1], x.share),
                         std::lerp(corners[2], corners[3], x.share), y.share);
    const float nearest = at(x.nearest(), y.nearest());
    return isValid(nearest) ? std::optional<double>(nearest) : std::nullopt;
}

/// Both ends belong to the raster, whatever the rounding.
bool IsOn(double pixel, int size)
{
    return pixel > -1e-4 && pixel < size + 1e-4;
}

bool HasSmallBlocks(GDALRasterBand& band)
{
    int width = 0, height = 0;
    band.GetBlockSize(&width, &height);
    return double(width) * height * GDALGetDataTypeSizeBytes(band.GetRasterDataType()) <=
           MaxBlockBytes;
}

} // namespace

std::optional<double> HeightInBlock(const ImageLayerEntry& layer, const RasterBlock& block,
                                    const JqDomain::PixelWindow& window, double east, double north)
{
    const auto pixel = JqAlgorithm::PixelAt(layer.geoTransform, east, north);
    if (!IsOn(pixel.x, layer.width) || !IsOn(pixel.y, layer.height))
        return {};
    const auto stored =
        StoredValueAt(block, layer.coding, {pixel.x, window.x, window.width, block.width},
                      {pixel.y, window.y, window.height, block.height});
    const double height = stored ? layer.coding.height(*stored) : NAN;
    return std::isfinite(height) ? std::optional(height) : std::nullopt;
}

std::optional<double> PointHeights::heightAt(const std::vector<const ImageLayerEntry*>& models,
                                             double east, double north)
{
    for (auto model = models.rbegin(); model != models.rend(); ++model)
        if (const auto height = heightOn(**model, east, north))
            return height;
    return {};
}

std::optional<double> PointHeights::heightOn(const ImageLayerEntry& layer, double east,
                                             double north)
{
    if (!layer.extent.Contains(east, north))
        return {};
    const auto [entry, isNew] = m_files.try_emplace(layer.name);
    if (isNew)
        entry->second = JqGdal::OpenRaster(layer.name);
    GDALRasterBand* band = BandAtLevel(entry->second.get(), 1, -1);
    if (!band || !HasSmallBlocks(*band))
        return {};
    const double rim = layer.pixelSize();
    const auto window = PixelWindowOver(layer, {east - rim, east + rim, north - rim, north + rim});
    RasterBlock block{window.width, window.height, GDT_Float32, {}};
    block.data.resize(sizeof(float) * window.width * window.height);
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    if (band->RasterIO(GF_Read, window.x, window.y, window.width, window.height, block.data.data(),
                       window.width, window.height, GDT_Float32, 0, 0, nullptr) != CE_None)
        return {};
    return HeightInBlock(layer, block, window, east, north);
}

} // namespace Terrolan

#include "raster/BandSamples.h"

#include "GdalDataset.h"
#include "raster/ElevationCoding.h"
#include "raster/RasterGeometry.h"

#include <algorithm>
#include <cstdint>

namespace DeVozIO {

namespace {

GDALRasterBand* SmallestOverview(GDALRasterBand& band)
{
    const auto pixels = [](GDALRasterBand* of) { return double(of->GetXSize()) * of->GetYSize(); };
    GDALRasterBand* smallest = nullptr;
    for (int i = 0; i < band.GetOverviewCount(); ++i) {
        GDALRasterBand* overview = band.GetOverview(i);
        if (overview && pixels(overview) > 0 && (!smallest || pixels(overview) < pixels(smallest)))
            smallest = overview;
    }
    return smallest;
}

/// At most 512 x 512 values of a window.
bool AddSamples(std::vector<float>& values, GDALRasterBand& from,
                const JqDomain::PixelWindow& window)
{
    const int width = std::min(window.width, 512);
    const int height = std::min(window.height, 512);
    const std::size_t before = values.size();
    values.resize(before + std::size_t(width) * height);
    const bool read =
        from.RasterIO(GF_Read, window.x, window.y, window.width, window.height, &values[before],
                      width, height, GDT_Float32, 0, 0, nullptr) == CE_None;
    if (!read)
        values.resize(before);
    return read;
}

} // namespace

std::optional<float> FindUntaggedHole(GDALRasterBand& band)
{
    const std::vector<float> values = SampleBand(band).values;
    const auto lowest = std::ranges::min_element(values); // an overview may hold mixtures
    const bool isHole = lowest != values.end() && ReadElevationCoding(band).isUntaggedHole(*lowest);
    return isHole ? std::optional(*lowest) : std::nullopt;
}

BandSamples SampleBand(GDALRasterBand& band)
{
    BandSamples samples;
    if (GDALRasterBand* overview = SmallestOverview(band);
        overview &&
        AddSamples(samples.values, *overview, {0, 0, overview->GetXSize(), overview->GetYSize()})) {
        samples.fromOverview = true;
        return samples;
    }
    const int width = std::min(16, band.GetXSize());
    const int height = std::min(16, band.GetYSize());
    for (std::int64_t i = 0; i < 25; ++i)
        AddSamples(samples.values, band,
                   {int(i % 5 * (band.GetXSize() - width) / 4),
                    int(i / 5 * (band.GetYSize() - height) / 4), width, height});
    return samples;
}

std::string NoteOfHoles(const std::string& path)
{
    const JqGdal::Dataset dataset = JqGdal::OpenRaster(path);
    if (!dataset || dataset->GetRasterCount() < 1)
        return {};
    return FindUntaggedHole(*dataset->GetRasterBand(1)) ? UntaggedHolesNote : "";
}

} // namespace DeVozIO

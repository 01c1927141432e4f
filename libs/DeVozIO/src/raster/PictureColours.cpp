#include "raster/PictureColours.h"

#include "raster/BandSamples.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace DeVozIO {

namespace {

/// How many of the brightest pixels may come out white: clouds and glare.
constexpr double GlaringShare = 0.02;

std::vector<PictureColours::Rgba> PaletteOf(GDALRasterBand& band)
{
    std::vector<PictureColours::Rgba> palette;
    const GDALColorTable* table = band.GetColorTable();
    const auto byte = [](int value) { return std::uint8_t(std::clamp(value, 0, 255)); };
    for (int i = 0; table && i < table->GetColorEntryCount(); ++i) {
        GDALColorEntry entry;
        table->GetColorEntryAsRGB(i, &entry);
        palette.push_back({byte(entry.c1), byte(entry.c2), byte(entry.c3), byte(entry.c4)});
    }
    return palette;
}

/// The full scale of the fewest bits that hold nearly all values. Cameras and satellites store 10
/// to 14 bits in 16, and few files say so.
double WhiteInUse(GDALDataset& dataset, const PictureColours& colours)
{
    std::vector<float> values;
    for (std::size_t i = 0; i < (colours.isGrey() ? 1 : colours.bands.size()); ++i) {
        const auto samples = SampleBand(*dataset.GetRasterBand(colours.bands[i])).values;
        std::ranges::copy_if(samples, std::back_inserter(values), [&](float value) {
            return std::isfinite(value) && value > 0 && value != colours.noData[i];
        });
    }
    if (values.empty())
        return 255;
    const auto bright = values.begin() + std::ptrdiff_t((1 - GlaringShare) * (values.size() - 1));
    std::ranges::nth_element(values, bright);
    if (*bright <= 1) // a share of the light
        return 1;
    return std::max(std::exp2(std::floor(std::log2(double(*bright))) + 1) - 1, 255.0);
}

double WhiteOf(GDALDataset& dataset, const PictureColours& colours)
{
    GDALRasterBand& band = *dataset.GetRasterBand(colours.bands[0]);
    const char* declared = band.GetMetadataItem("NBITS", "IMAGE_STRUCTURE");
    if (const int bits = declared ? std::atoi(declared) : 0; bits >= 1 && bits < 16)
        return std::exp2(bits) - 1;
    return colours.sampleType == GDT_Byte ? 255 : WhiteInUse(dataset, colours);
}

} // namespace

PictureColours ChoosePictureColours(GDALDataset& dataset)
{
    PictureColours colours;
    const bool oneBand = dataset.GetRasterCount() < 3;
    if (oneBand)
        colours.bands = {1, 1, 1};
    for (int band = dataset.GetRasterCount(); band >= 1; --band) {
        const int role = dataset.GetRasterBand(band)->GetColorInterpretation();
        if (role == GCI_AlphaBand)
            colours.alphaBand = band;
        else if (!oneBand && role >= GCI_RedBand && role <= GCI_BlueBand)
            colours.bands[role - GCI_RedBand] = band;
    }

    GDALRasterBand& first = *dataset.GetRasterBand(colours.bands[0]);
    for (const int band : colours.bands) {
        const GDALDataType type = dataset.GetRasterBand(band)->GetRasterDataType();
        if (type != GDT_Byte && colours.sampleType != GDT_Float32)
            colours.sampleType = type == GDT_UInt16 ? GDT_UInt16 : GDT_Float32;
    }
    const int mask = first.GetMaskFlags();
    colours.isMasked = mask != GMF_NODATA && !(mask & (GMF_ALL_VALID | GMF_ALPHA));
    for (std::size_t i = 0; i < colours.bands.size(); ++i) {
        int known = 0;
        const double value = dataset.GetRasterBand(colours.bands[i])->GetNoDataValue(&known);
        if (known && mask == GMF_NODATA)
            colours.noData[i] = value;
    }
    if (oneBand)
        colours.palette = PaletteOf(first);
    colours.white = colours.palette.empty() ? WhiteOf(dataset, colours) : 255;
    return colours;
}

} // namespace DeVozIO

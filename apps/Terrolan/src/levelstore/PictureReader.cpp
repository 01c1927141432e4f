#include "levelstore/PictureReader.h"

namespace Terrolan {

using DeVozIO::PictureColours;

namespace {

/// The brightness of every value that an integer type can hold.
template <class Sample>
std::vector<std::uint8_t> BrightnessTable(const PictureColours& colours)
{
    std::vector<std::uint8_t> table(std::size_t(std::numeric_limits<Sample>::max()) + 1);
    for (std::size_t value = 0; value < table.size(); ++value)
        table[value] = colours.brightness(double(value));
    return table;
}

template <class Sample>
void Compose(const PictureColours& colours, const std::vector<RasterBlockPtr>& bands,
             std::span<osg::Vec4ub> texels)
{
    const auto red = bands.front()->samples<Sample>();
    const auto green = bands[bands.size() / 2]->samples<Sample>();
    const auto blue = bands.back()->samples<Sample>();
    const auto compose = [&](const auto& colourOf) {
        for (std::size_t i = 0; i < texels.size(); ++i)
            texels[i] = colours.isHole(red[i], green[i], blue[i]) ? osg::Vec4ub() : colourOf(i);
    };
    if constexpr (std::is_integral_v<Sample>) {
        if (colours.palette.empty()) {
            const auto brightness = BrightnessTable<Sample>(colours);
            return compose([&](std::size_t i) {
                return osg::Vec4ub(brightness[red[i]], brightness[green[i]], brightness[blue[i]],
                                   255);
            });
        }
    }
    compose([&](std::size_t i) {
        const auto [r, g, b, alpha] = colours.colourOf(red[i], green[i], blue[i]);
        return osg::Vec4ub(r, g, b, alpha);
    });
}

void ApplyAlpha(std::span<osg::Vec4ub> texels, const RasterBlock& alpha)
{
    for (std::size_t i = 0; i < texels.size(); ++i)
        texels[i].a() = std::uint8_t((texels[i].a() * alpha.data[i] + 127) / 255);
}

} // namespace

void ReadPicture(RasterLevelStore& store, const PictureColours& colours, LevelRead read,
                 std::span<osg::Vec4ub> texels, const std::atomic<bool>* cancel)
{
    read.dataType = colours.sampleType;
    if (!colours.palette.empty()) // the only way that mixes the colours and not their numbers
        read.resampling = GRIORA_Average;
    std::vector<int> bands(colours.bands.begin(), colours.bands.end());
    if (colours.isGrey())
        bands.resize(1);
    const auto blocks = store.ReadBands(bands, read, cancel);
    if (read.dataType == GDT_Byte)
        Compose<std::uint8_t>(colours, blocks, texels);
    else if (read.dataType == GDT_UInt16)
        Compose<std::uint16_t>(colours, blocks, texels);
    else
        Compose<float>(colours, blocks, texels);

    read.dataType = GDT_Byte;
    if (read.resampling != GRIORA_Average)
        read.resampling = GRIORA_NearestNeighbour;
    if (colours.alphaBand)
        ApplyAlpha(texels, *store.ReadWindow(colours.alphaBand, read, cancel));
    if (colours.isMasked)
        ApplyAlpha(texels, *store.ReadMaskWindow(colours.bands[0], read, cancel));
}

} // namespace Terrolan

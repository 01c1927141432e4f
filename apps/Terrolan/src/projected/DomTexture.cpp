#include "projected/DomTexture.h"

#include "Errors.h"
#include "raster/JdomPackageFile.h"
#include "raster/RasterFootprint.h"
#include "text/Utf8.h"

#include <algorithm>

namespace Terrolan {

namespace {

using CancelFlag = std::atomic<bool>;
/// Rows from the north; an alpha of 0 means no data.
using Texels = std::vector<osg::Vec4ub>;

constexpr int SeamTexels = 12;

/// The texels along one axis, from the west or from the north.
struct TexelAxis {
    double start = 0;
    double step = 0;
    int count = 0;

    TexelAxis(double from, double to, double screenPixels)
        : start(from), count(int(std::clamp(std::round(0.75 * screenPixels), 2.0, 1024.0)))
    {
        step = (to - from) / count;
    }

    /// Where the source's pixels are few, the texels become those very pixels, so that magnifying
    /// neither blurs nor shifts them.
    void snapToPixels(double corner, double pixelStep)
    {
        const double from = start, to = end();
        const double first = std::floor((from - corner) / pixelStep + 1e-6);
        const double pixels = std::max(std::ceil((to - corner) / pixelStep - 1e-6) - first, 2.0);
        if (pixels <= count) {
            start = corner + first * pixelStep;
            step = pixelStep;
            count = int(pixels);
        }
    }

    double end() const { return start + count * step; }
    double centreOf(int texel) const { return start + (texel + 0.5) * step; }
};

struct TexelGrid {
    TexelAxis x;
    TexelAxis y;

    MapExtent extent() const { return {x.start, x.end(), y.end(), y.start}; }
};

/// For each texel the sample under its centre. There are `samples` of them at `place`, and
/// `texelAt(column, row)` gives the colour of one.
template <class TexelAt>
Texels Gather(const TexelGrid& grid, const JqDomain::GeoTransform& place, QSizeF samples,
              const CancelFlag* cancel, TexelAt texelAt)
{
    Texels texels(grid.x.count * grid.y.count);
    for (int y = 0; y < grid.y.count && !(cancel && *cancel); ++y) {
        for (int x = 0; x < grid.x.count; ++x) {
            const auto [column, row] =
                JqAlgorithm::PixelAt(place, grid.x.centreOf(x), grid.y.centreOf(y));
            if (column >= 0 && column < samples.width() && row >= 0 && row < samples.height())
                texels[y * grid.x.count + x] = texelAt(int(column), int(row));
        }
    }
    return texels;
}

/// Its data are R, G, B. `packageKey` changes when the package is built anew.
RasterBlockPtr LoadJdomTileCached(const JqRaster::JdomPackageFile& package,
                                  const std::string& packageKey, int level, int column, int row)
{
    static RasterBlockCache jdomTileCache(256 << 20);
    const BlockKey key{packageKey, {level, column, row}};
    if (auto tile = jdomTileCache.find(key))
        return tile;
    JqRaster::RgbImage image;
    if (std::string error; !package.ReadTileRgb(level, column, row, image, &error))
        ThrowRuntimeError(QString("投影三维 DOM 图块读取失败 L%1/%2/%3：%4")
                              .arg(level)
                              .arg(column)
                              .arg(row)
                              .arg(error.c_str()));
    const auto tile = std::make_shared<const RasterBlock>(
        RasterBlock{int(image.width), int(image.height), GDT_Byte, std::move(image.pixels)});
    jdomTileCache.insert(key, tile);
    return tile;
}

/// The coarsest level whose pixels are at most 1.25 texels wide.
const JqRaster::JdomLevel& ChooseLevel(const JqRaster::JdomDescription& info, const TexelGrid& grid)
{
    const double pixelSize = std::max(info.geoTransform[1], -info.geoTransform[5]);
    const double target = 1.25 * std::max(grid.x.step, -grid.y.step);
    std::size_t level = 0;
    while (level + 1 < info.levels.size() && pixelSize * info.levels[level + 1].scale <= target)
        ++level;
    return info.levels.at(level);
}

Texels ReadPackage(const std::string& path, const TexelGrid& grid, const CancelFlag* cancel)
{
    const SourceFileSignature file = ReadSourceFileSignature(path);
    const std::string key =
        path + "|" + std::to_string(file.size) + "|" + std::to_string(file.modifiedMs);
    JqRaster::JdomPackageFile package;
    if (std::string error; !package.OpenRead(path, &error))
        ThrowRuntimeError(QString("投影三维 DOM 金字塔读取失败：%1").arg(error.c_str()));
    const JqRaster::JdomDescription& info = package.info();
    const JqRaster::JdomLevel& level = ChooseLevel(info, grid);
    const JqDomain::GeoTransform& g = info.geoTransform;
    const int tileSize = int(info.tileSize);

    std::map<std::pair<int, int>, RasterBlockPtr> tiles;
    const auto texelAt = [&](int x, int y) {
        RasterBlockPtr& tile = tiles[{x / tileSize, y / tileSize}];
        if (!tile)
            tile = LoadJdomTileCached(package, key, int(level.index), x / tileSize, y / tileSize);
        if (x % tileSize >= tile->width || y % tileSize >= tile->height)
            return osg::Vec4ub();
        const auto* rgb = &tile->data[3 * (std::size_t(y % tileSize) * tile->width + x % tileSize)];
        return osg::Vec4ub(rgb[0], rgb[1], rgb[2], 255);
    };
    return Gather(grid, {g[0], g[1] * level.scale, 0, g[3], 0, g[5] * level.scale},
                  QSizeF(info.width, info.height) / level.scale, cancel, texelAt);
}

Texels ReadRaster(const ImageLayerEntry& layer, const TexelGrid& grid, const CancelFlag* cancel)
{
    const JqDomain::GeoTransform& g = layer.geoTransform;
    const auto window = PixelWindowOver(layer, grid.extent());
    const auto samples = [](int pixels, double texelsPerPixel) {
        return int(std::clamp(std::round(pixels * texelsPerPixel), 1.0, double(pixels)));
    };
    LevelRead read{.window = window,
                   .width = samples(window.width, g[1] / grid.x.step),
                   .height = samples(window.height, g[5] / grid.y.step),
                   .resampling = IsStoreSourcePath(layer.name) ? GRIORA_Cubic : GRIORA_Bilinear};
    std::vector<int> bands{layer.bands.red, layer.bands.green, layer.bands.blue};
    if (layer.bands.alpha)
        bands.push_back(layer.bands.alpha);

    std::vector<RasterBlockPtr> colors;
    RasterBlockPtr mask;
    std::string error;
    bool done = layer.tiffStore->ReadBands(bands, read, colors, &error, cancel);
    read.resampling = GRIORA_NearestNeighbour;
    if (done && layer.bands.masked)
        done = layer.tiffStore->ReadMaskWindow(layer.bands.red, read, mask, &error, cancel);
    Require(done,
            QString("投影三维 DOM 读取失败 %1，原因=%2").arg(layer.name.c_str(), error.c_str()));

    const auto texelAt = [&](int x, int y) {
        const std::size_t i = std::size_t(y) * read.width + x;
        const std::uint8_t alpha = layer.bands.alpha ? colors[3]->data[i] : 255;
        return osg::Vec4ub(colors[0]->data[i], colors[1]->data[i], colors[2]->data[i],
                           mask && !mask->data[i] ? 0 : alpha);
    };
    return Gather(grid, JqAlgorithm::PlaceOfSamples(g, window, read.width, read.height),
                  QSizeF(read.width, read.height), cancel, texelAt);
}

/// False when the layer has no texel.
bool LayOver(Texels& composite, const Texels& layer, const TexelGrid& grid, int featherWidth)
{
    std::vector<std::uint8_t> validity(layer.size());
    std::ranges::transform(layer, validity.begin(), [](osg::Vec4ub texel) { return texel.a(); });
    const auto weights = FeatherWeights(validity, grid.x.count, grid.y.count, featherWidth);
    bool merged = false;
    for (std::size_t i = 0; i < layer.size(); ++i) {
        if (!validity[i])
            continue;
        merged = true;
        // A seam fades into the picture below, but never into the bare surface: two sheets that
        // merely touch would show a grey joint.
        const float below = composite[i].a() / 255.0f;
        const float upper = layer[i].a() / 255.0f * std::lerp(1.0f, weights[i], below);
        const float lower = below * (1 - upper);
        for (int channel = 0; channel < 3; ++channel)
            composite[i][channel] = std::uint8_t(
                (composite[i][channel] * lower + layer[i][channel] * upper) / (lower + upper) +
                0.5f);
        composite[i].a() = std::uint8_t((lower + upper) * 255 + 0.5f);
    }
    return merged;
}

} // namespace

DomTexture ComposeDomTexture(const ImageLayers& layers, const MapExtent& extent, QSizeF viewport,
                             const CancelFlag* cancel)
{
    const auto doms = VisibleLayers(layers, RasterRole::Dom);
    if (doms.empty() || !extent.HasArea())
        return {};
    const JqDomain::GeoTransform& g = FinestLayer(doms)->geoTransform;
    TexelGrid grid{{extent.minX, extent.maxX, viewport.width()},
                   {extent.maxY, extent.minY, viewport.height()}};
    if (JqDomain::IsNorthUp(g)) {
        grid.x.snapToPixels(g[0], g[1]);
        grid.y.snapToPixels(g[3], g[5]);
    }

    DomTexture result;
    result.extent = grid.extent();
    Texels composite(grid.x.count * grid.y.count);
    for (const ImageLayerEntry* layer : doms) {
        if (!layer->extent.Intersected(extent).HasArea())
            continue;
        Texels texels;
        std::string error;
        const bool read = JqShared::Attempt(&error, [&] {
            texels = layer->tiffStore ? ReadRaster(*layer, grid, cancel)
                                      : ReadPackage(layer->name, grid, cancel);
        });
        if (cancel && *cancel)
            return {};
        if (!read)
            result.problems << ToQString(error);
        else if (LayOver(composite, texels, grid, doms.size() > 1 ? SeamTexels : 0))
            result.contributors.push_back(layer - layers.data());
    }
    if (!result.contributors.empty())
        result.texture = MakeNorthUpTexture(composite, grid.x.count, grid.y.count);
    return result;
}

} // namespace Terrolan

#include "projected/DomTexture.h"

#include "Errors.h"
#include "jobs/ParallelFor.h"
#include "levelstore/LevelChoice.h"
#include "levelstore/PictureReader.h"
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
constexpr double MaxTexels = 24 << 20;
constexpr int MaxTextureSide = 8192;

/// The texels along one axis, from the west or from the north.
struct TexelAxis {
    double start = 0;
    double step = 0;
    int count = 0;

    /// Whole steps from `corner`, over all of the ground.
    TexelAxis(double from, double to, double corner, double texelStep) : step(texelStep)
    {
        const double first = std::floor((from - corner) / step + 1e-6);
        start = corner + first * step;
        count = int(std::max(std::ceil((to - corner) / step - 1e-6) - first, 2.0));
    }

    double end() const { return start + count * step; }
    double centreOf(int texel) const { return start + (texel + 0.5) * step; }

    /// For each texel the sample under its centre, of `samples` that start at `corner`; -1 beside
    /// them.
    std::vector<int> samplesUnder(double corner, double sampleStep, double samples) const
    {
        std::vector<int> places(count);
        for (int i = 0; i < count; ++i) {
            const double place = (centreOf(i) - corner) / sampleStep;
            places[i] = place >= 0 && place < samples ? int(place) : -1;
        }
        return places;
    }
};

struct TexelGrid {
    TexelAxis x;
    TexelAxis y;

    std::size_t count() const { return std::size_t(x.count) * y.count; }
    MapExtent extent() const { return {x.start, x.end(), y.end(), y.start}; }
};

/// The texels are the source's pixels, or 2, 4, 8 ... of them where the screen shows no more: so
/// nothing is blurred or shifted by resampling.
TexelGrid PlanTexels(const ImageLayerEntry& finest, const MapExtent& extent, double unitsPerPixel)
{
    const JqDomain::GeoTransform& g = finest.geoTransform;
    const auto [width, height] = JqAlgorithm::PixelSides(g);
    // A turned grid needs finer texels to draw the edges of its pixels.
    for (double scale = JqDomain::IsNorthUp(g) ? 1 : 0.125;; scale *= 2) {
        if (2 * scale * finest.pixelSize() <= 1.25 * unitsPerPixel)
            continue;
        const TexelGrid grid{{extent.minX, extent.maxX, g[0], width * scale},
                             {extent.maxY, extent.minY, g[3], -height * scale}};
        if (std::max(grid.x.count, grid.y.count) <= MaxTextureSide && grid.count() <= MaxTexels)
            return grid;
    }
}

template <class Work>
void ForEachRow(const TexelGrid& grid, const CancelFlag* cancel, const Work& work)
{
    JqShared::ParallelFor(grid.y.count, JqShared::HardwareThreads(),
                          [&](std::size_t row, unsigned) {
                              if (!(cancel && *cancel))
                                  work(int(row));
                          });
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
    try {
        package.ReadTileRgb(level, column, row, image);
    } catch (...) {
        ThrowRuntimeError(QString("投影三维 DOM 图块读取失败 L%1/%2/%3：%4")
                              .arg(level)
                              .arg(column)
                              .arg(row)
                              .arg(JqShared::CurrentErrorText().c_str()));
    }
    const auto tile = std::make_shared<const RasterBlock>(
        RasterBlock{int(image.width), int(image.height), GDT_Byte, std::move(image.pixels)});
    jdomTileCache.insert(key, tile);
    return tile;
}

/// The tiles of a level that some of these columns and rows lie in; the others stay null.
std::vector<RasterBlockPtr> LoadTiles(const JqRaster::JdomPackageFile& package,
                                      const std::string& key, const JqRaster::JdomLevel& level,
                                      const std::vector<int>& columns, const std::vector<int>& rows,
                                      const CancelFlag* cancel)
{
    const int tileSize = int(package.info().tileSize);
    const auto touched = [&](const std::vector<int>& pixels) {
        std::vector<int> tiles;
        for (const int pixel : pixels)
            if (pixel >= 0 && (tiles.empty() || tiles.back() != pixel / tileSize))
                tiles.push_back(pixel / tileSize);
        return tiles;
    };
    const std::vector<int> across = touched(columns), down = touched(rows);
    std::vector<RasterBlockPtr> tiles(level.tilesX * level.tilesY);
    JqShared::ParallelFor(
        across.size() * down.size(), JqShared::HardwareThreads(), [&](std::size_t i, unsigned) {
            const int column = across[i % across.size()], row = down[i / across.size()];
            if (!(cancel && *cancel))
                tiles[row * level.tilesX + column] =
                    LoadJdomTileCached(package, key, int(level.index), column, row);
        });
    return tiles;
}

Texels ReadPackage(const std::string& path, const TexelGrid& grid, const CancelFlag* cancel)
{
    const SourceFileSignature file = ReadSourceFileSignature(path);
    const std::string key =
        path + "|" + std::to_string(file.size) + "|" + std::to_string(file.modifiedMs);
    JqRaster::JdomPackageFile package;
    try {
        package.OpenRead(path);
    } catch (...) {
        ThrowRuntimeError("投影三维 DOM 金字塔读取失败：" + JqShared::CurrentErrorText());
    }
    const JqRaster::JdomDescription& info = package.info();
    const JqDomain::GeoTransform& g = info.geoTransform;
    const double pixelSize = std::max(g[1], -g[5]);
    const JqRaster::JdomLevel& level = info.levels.at(
        LevelForScreen(info.levels, std::max(grid.x.step, -grid.y.step),
                       [&](const JqRaster::JdomLevel& each) { return pixelSize * each.scale; }));

    const auto columns =
        grid.x.samplesUnder(g[0], g[1] * level.scale, double(info.width) / level.scale);
    const auto rows =
        grid.y.samplesUnder(g[3], g[5] * level.scale, double(info.height) / level.scale);
    const auto tiles = LoadTiles(package, key, level, columns, rows, cancel);
    const int tileSize = int(info.tileSize);
    Texels texels(grid.count());
    ForEachRow(grid, cancel, [&](int y) {
        for (int x = 0; rows[y] >= 0 && x < grid.x.count; ++x) {
            if (columns[x] < 0)
                continue;
            const RasterBlock& tile =
                *tiles[rows[y] / tileSize * level.tilesX + columns[x] / tileSize];
            const int column = columns[x] % tileSize, row = rows[y] % tileSize;
            if (column >= tile.width || row >= tile.height)
                continue;
            const auto* rgb = &tile.data[3 * (std::size_t(row) * tile.width + column)];
            texels[std::size_t(y) * grid.x.count + x].set(rgb[0], rgb[1], rgb[2], 255);
        }
    });
    return texels;
}

Texels ReadRaster(const ImageLayerEntry& layer, const TexelGrid& grid, const CancelFlag* cancel)
{
    const JqDomain::GeoTransform& g = layer.geoTransform;
    const auto [pixelWidth, pixelHeight] = JqAlgorithm::PixelSides(g);
    const auto window = PixelWindowOver(layer, grid.extent());
    const auto samples = [](int pixels, double texelsPerPixel) {
        return int(std::clamp(std::round(pixels * texelsPerPixel), 1.0, double(pixels)));
    };
    const LevelRead read{.window = window,
                         .width = samples(window.width, pixelWidth / grid.x.step),
                         .height = samples(window.height, pixelHeight / -grid.y.step),
                         .resampling =
                             IsStoreSourcePath(layer.name) ? GRIORA_Cubic : GRIORA_Bilinear};
    Texels picture(std::size_t(read.width) * read.height);
    try {
        ReadPicture(*layer.store, layer.colours, read, picture, cancel);
    } catch (...) {
        ThrowRuntimeError("投影三维 DOM 读取失败 " + layer.name +
                          "，原因=" + JqShared::CurrentErrorText());
    }

    const JqDomain::GeoTransform place =
        JqAlgorithm::PlaceOfSamples(g, window, read.width, read.height);
    Texels texels(grid.count());
    ForEachRow(grid, cancel, [&](int y) {
        for (int x = 0; x < grid.x.count; ++x) {
            const auto [column, row] =
                JqAlgorithm::PixelAt(place, grid.x.centreOf(x), grid.y.centreOf(y));
            if (column >= 0 && column < read.width && row >= 0 && row < read.height)
                texels[std::size_t(y) * grid.x.count + x] =
                    picture[std::size_t(row) * read.width + std::size_t(column)];
        }
    });
    return texels;
}

/// With a soft seam. That fades into the picture below, but never into the bare surface: two sheets
/// that merely touch would show a grey joint.
void LayOver(Texels& composite, const Texels& layer, const TexelGrid& grid)
{
    std::vector<std::uint8_t> validity(layer.size());
    std::ranges::transform(layer, validity.begin(), [](osg::Vec4ub texel) { return texel.a(); });
    const auto weights = FeatherWeights(validity, grid.x.count, grid.y.count, SeamTexels);
    for (std::size_t i = 0; i < layer.size(); ++i) {
        if (!validity[i])
            continue;
        const float below = composite[i].a() / 255.0f;
        const float upper = layer[i].a() / 255.0f * std::lerp(1.0f, weights[i], below);
        const float lower = below * (1 - upper);
        for (int channel = 0; channel < 3; ++channel)
            composite[i][channel] = std::uint8_t(
                (composite[i][channel] * lower + layer[i][channel] * upper) / (lower + upper) +
                0.5f);
        composite[i].a() = std::uint8_t((lower + upper) * 255 + 0.5f);
    }
}

} // namespace

DomTexture ComposeDomTexture(const ImageLayers& layers, const MapExtent& extent,
                             double unitsPerPixel, const CancelFlag* cancel)
{
    const auto doms = VisibleLayers(layers, RasterRole::Dom);
    if (doms.empty() || !extent.HasArea())
        return {};
    const TexelGrid grid = PlanTexels(*FinestLayer(doms), extent, unitsPerPixel);
    DomTexture result;
    result.extent = grid.extent();
    Texels composite;
    for (const ImageLayerEntry* layer : doms) {
        if (!layer->extent.Intersected(extent).HasArea())
            continue;
        Texels texels;
        std::string error;
        const bool read = JqShared::Attempt(&error, [&] {
            texels = layer->store ? ReadRaster(*layer, grid, cancel)
                                  : ReadPackage(layer->name, grid, cancel);
        });
        if (cancel && *cancel)
            return {};
        if (!read) {
            result.problems << ToQString(error);
            continue;
        }
        if (std::ranges::none_of(texels, [](osg::Vec4ub texel) { return texel.a() > 0; }))
            continue;
        result.contributors.push_back(layer - layers.data());
        if (composite.empty())
            composite = std::move(texels);
        else
            LayOver(composite, texels, grid);
    }
    if (!result.contributors.empty())
        result.texture = MakeNorthUpTexture(composite, grid.x.count, grid.y.count);
    return result;
}

} // namespace Terrolan

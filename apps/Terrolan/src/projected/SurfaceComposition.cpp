#include "projected/SurfaceComposition.h"

#include "Errors.h"
#include "projected/DomTexture.h"
#include "projected/HeightSampling.h"
#include "raster/RasterFootprint.h"
#include "text/Utf8.h"

#include <QElapsedTimer>

#include <algorithm>

namespace Terrolan {

namespace {

using Selection = std::vector<const ImageLayerEntry*>;

constexpr double PreviewTexels = 1024;

/// The source's own pixels where they are few, else one sample for each node.
int SamplesAlong(int pixels, double pixelSize, double nodeSpacing)
{
    const double pixelsPerNode = nodeSpacing / pixelSize;
    return pixelsPerNode <= 2 ? pixels : int(std::ceil(pixels / pixelsPerNode));
}

RasterBlockPtr ReadSamples(const ImageLayerEntry& layer, const JqDomain::PixelWindow& window,
                           const HeightGrid& grid, const std::atomic<bool>* cancel)
{
    const auto [pixelWidth, pixelHeight] = JqAlgorithm::PixelSides(layer.geoTransform);
    const double eastStep = grid.eastOf(1) - grid.eastOf(0);
    const double northStep = grid.northOf(0) - grid.northOf(1);
    // A turned grid's rows run along both.
    const double finer = std::min(eastStep, northStep);
    const bool isNorthUp = JqDomain::IsNorthUp(layer.geoTransform);
    const LevelRead read{
        .window = window,
        .width = SamplesAlong(window.width, pixelWidth, isNorthUp ? eastStep : finer),
        .height = SamplesAlong(window.height, pixelHeight, isNorthUp ? northStep : finer),
        .dataType = GDT_Float32,
        .resampling = !IsStoreSourcePath(layer.name)      ? GRIORA_Bilinear
                      : layer.store->OverviewCount(1) > 0 ? GRIORA_Cubic
                                                          : GRIORA_NearestNeighbour};
    return layer.store->ReadWindow(1, read, cancel);
}

HeightGrid PlanGrid(const Selection& dsms, const SurfaceRequest& request)
{
    const double pixelSize = FinestLayer(dsms)->pixelSize();
    const bool close = IsVeryClose(request.unitsPerPixel, pixelSize);
    const bool onlyPackages = std::ranges::all_of(dsms, [](const ImageLayerEntry* layer) {
        return ToQString(layer->name).endsWith(".jdem", Qt::CaseInsensitive);
    });
    const double limit = request.preview ? 192 : close && !onlyPackages ? 640 : 384;
    const auto nodes = [&](double ground, double pixels) {
        const double cap = std::clamp(std::round((close ? 1 : 0.9) * pixels), 128.0, limit);
        return int(std::clamp(std::ceil(ground / pixelSize) + 1, 2.0, cap));
    };
    const MapExtent& extent = request.extent;
    return {extent, nodes(extent.Width(), request.viewport.width()),
            nodes(extent.Height(), request.viewport.height())};
}

void LayOver(HeightGrid& composite, const HeightGrid& layer, int featherWidth)
{
    const auto weights = FeatherWeights(layer.validity, layer.columns, layer.rows, featherWidth);
    for (std::size_t i = 0; i < weights.size(); ++i) {
        if (!layer.validity[i])
            continue;
        composite.heights[i] = std::lerp(composite.heights[i], layer.heights[i],
                                         composite.validity[i] ? weights[i] : 1.0f);
        composite.validity[i] = 1;
    }
}

QString Describe(const SurfaceRequest& request, bool close, const HeightGrid& grid,
                 std::size_t dsmCount, std::size_t triangles, const DomTexture& dom, qint64 ms)
{
    const MapExtent& extent = request.extent;
    return QString("投影三维 DSM 动态合成：模式=%1 覆盖=%2 可见图层=%3 范围 E[%4,%5] N[%6,%7] "
                   "网格=%8x%9 有效率=%10% 三角形数=%11 DOM图层=%12 DOM纹理=%13x%14 耗时=%15ms")
        .arg(request.preview ? "首屏预览"
             : close         ? "极近距离"
                             : "常规")
        .arg(request.featherWidth < 1 ? "严格上层覆盖" : "显示羽化")
        .arg(dsmCount)
        .arg(extent.minX, 0, 'f', 1)
        .arg(extent.maxX, 0, 'f', 1)
        .arg(extent.minY, 0, 'f', 1)
        .arg(extent.maxY, 0, 'f', 1)
        .arg(grid.columns)
        .arg(grid.rows)
        .arg(100.0 * grid.validCount() / grid.heights.size(), 0, 'f', 2)
        .arg(triangles)
        .arg(dom.contributors.size())
        .arg(dom.texture ? dom.texture->getImage()->s() : 0)
        .arg(dom.texture ? dom.texture->getImage()->t() : 0)
        .arg(ms);
}

} // namespace

bool IsVeryClose(double unitsPerPixel, double pixelSize)
{
    return unitsPerPixel <= 3 * pixelSize;
}

void SampleElevation(const ImageLayerEntry& layer, HeightGrid& grid,
                     const std::atomic<bool>* cancel)
{
    const MapExtent ground = layer.extent.Intersected(grid.extent);
    if (!ground.HasArea())
        return;
    // One pixel more, so that the outer nodes have neighbours on both sides.
    const double rim = layer.pixelSize();
    const auto window = PixelWindowOver(layer, ground.Widened(rim, rim));
    const RasterBlockPtr block = ReadSamples(layer, window, grid, cancel);

    for (int row = 0, i = 0; row < grid.rows; ++row) {
        for (int column = 0; column < grid.columns; ++column, ++i) {
            if (const auto height =
                    HeightInBlock(layer, *block, window, grid.eastOf(column), grid.northOf(row))) {
                grid.heights[i] = float(*height);
                grid.validity[i] = 1;
            }
        }
    }
}

SurfaceBuildResult ComposeElevationSurface(const ImageLayers& layers, const SurfaceRequest& request,
                                           const std::atomic<bool>* cancel)
{
    QElapsedTimer clock;
    clock.start();
    const Selection dsms = VisibleLayers(layers, RasterRole::Dsm);
    if (dsms.empty() || !request.extent.HasArea())
        return {};

    SurfaceBuildResult result;
    HeightGrid composite = PlanGrid(dsms, request);
    for (const ImageLayerEntry* layer : dsms) {
        if (!layer->extent.Intersected(request.extent).HasArea())
            continue;
        HeightGrid grid(composite.extent, composite.columns, composite.rows);
        std::string error;
        const bool read = JqShared::Attempt(&error, [&] { SampleElevation(*layer, grid, cancel); });
        if (cancel && *cancel)
            return {};
        if (!read) {
            result.problems << QString("投影三维 DSM 读取失败 %1，原因=%2")
                                   .arg(layer->name.c_str(), error.c_str());
        } else if (const HeightRange range = grid.range(); !range.isEmpty()) {
            LayOver(composite, grid, request.featherWidth);
            result.contributors[layer - layers.data()] = range;
        }
    }
    const auto mesh = MeshHeightGrid(composite);
    const std::size_t dsmCount = result.contributors.size();
    if (TriangleCount(*mesh) == 0) {
        result.contributors.clear();
        if (result.problems.empty())
            result.problems << "投影三维 DSM 在当前视野内没有有效高程。";
        return result;
    }

    const double longerSide = std::max(request.extent.Width(), request.extent.Height());
    const DomTexture dom = ComposeDomTexture(
        layers, request.extent,
        request.preview ? longerSide / PreviewTexels : request.unitsPerPixel, cancel);
    if (cancel && *cancel)
        return {};
    if (dom.texture)
        DrapeTexture(*mesh, CenterOf(request.extent), dom.texture, dom.extent);
    for (const std::size_t index : dom.contributors)
        result.contributors.try_emplace(index);
    result.problems << dom.problems;
    AddPickTree(*mesh);

    result.geometry = mesh;
    result.logText =
        Describe(request, IsVeryClose(request.unitsPerPixel, FinestLayer(dsms)->pixelSize()),
                 composite, dsmCount, TriangleCount(*mesh), dom, clock.elapsed());
    result.heights = std::move(composite);
    return result;
}

} // namespace Terrolan

#include "planar/TexturePlan.h"

#include "levelstore/LevelChoice.h"
#include "raster/RasterFootprint.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>

namespace Terrolan {

using JqDomain::PixelWindow;

namespace {

constexpr int ReadAlignment = 256;
// A large monitor in full, at up to 1.6 pixels of the raster for each of its own: 128 MiB.
constexpr int MaxTextureSide = 8192;
constexpr double MaxTexels = 32 << 20;

struct Span {
    int first = 0;
    int count = 0;
};

Span SpanBetween(double a, double b, int size)
{
    const int first = int(std::clamp<double>(std::floor(std::min(a, b)), 0, size));
    const int end = int(std::clamp<double>(std::ceil(std::max(a, b)), 0, size));
    return {first, end - first};
}

Span Widened(int first, int count, int margin, int alignment, int size)
{
    const double from = std::floor((double(first) - margin) / alignment) * alignment;
    const double to = std::ceil((double(first) + count + margin) / alignment) * alignment;
    return SpanBetween(from, to, size);
}

PixelWindow Widened(const PixelWindow& window, const RasterLevel& level, int marginX, int marginY,
                    int alignment)
{
    const Span x = Widened(window.x, window.width, marginX, alignment, level.width);
    const Span y = Widened(window.y, window.height, marginY, alignment, level.height);
    return {x.first, y.first, x.count, y.count};
}

std::size_t LevelFor(const RasterLevels& levels, double screenPixel)
{
    return LevelForScreen(levels, screenPixel, std::mem_fn(&RasterLevel::pixelSize));
}

std::size_t LevelFor(const RasterLevels& levels, const MapViewport& view)
{
    return LevelFor(levels, std::min(view.resolutionX(), view.resolutionY()));
}

int Shrunk(int pixels, double factor)
{
    return std::max(1, int(std::ceil(pixels / factor)));
}

/// 1 for a window whose pixels all fit a texture.
double ShrinkingToFit(const PixelWindow& window)
{
    return std::max({1.0, double(std::max(window.width, window.height)) / MaxTextureSide,
                     std::sqrt(double(window.width) * window.height / MaxTexels)});
}

} // namespace

double RasterLevel::pixelSize() const
{
    const auto [x, y] = JqAlgorithm::PixelSides(place());
    return std::max(x, y);
}

JqDomain::GeoTransform RasterLevel::place() const
{
    return {originX, pixelSizeX, eastPerRow, originY, northPerColumn, pixelSizeY};
}

MapExtent RasterLevel::extentOf(const PixelWindow& window) const
{
    return JqAlgorithm::GroundAround(place(), window);
}

std::optional<PixelWindow> RasterLevel::windowOf(const MapExtent& extent) const
{
    const JqDomain::MapExtent pixels = JqAlgorithm::PixelsAround(place(), extent);
    const Span x = SpanBetween(pixels.minX, pixels.maxX, width);
    const Span y = SpanBetween(pixels.minY, pixels.maxY, height);
    if (x.count <= 0 || y.count <= 0)
        return std::nullopt;
    return PixelWindow{x.first, y.first, x.count, y.count};
}

JqDomain::GeoTransform TexturePlan::place() const
{
    return JqAlgorithm::PlaceOfSamples(level.place(), window, width, height);
}

double TexturePlan::texelSize() const
{
    const auto [x, y] = JqAlgorithm::PixelSides(place());
    return std::max(x, y);
}

bool TexturePlan::covers(const MapExtent& extent) const
{
    const auto seen = level.windowOf(extent);
    return seen && window.x <= seen->x && window.x + window.width >= seen->x + seen->width &&
           window.y <= seen->y && window.y + window.height >= seen->y + seen->height;
}

bool TexturePlan::isFineEnough(const MapViewport& view) const
{
    return texelSize() <= 1.01 * std::min(view.resolutionX(), view.resolutionY());
}

bool TexturePlan::makesNeedless(const TexturePlan& wanted, const MapViewport& view) const
{
    if (coarse && isFineEnough(view))
        return true;
    return level == wanted.level && covers(view.extent) && texelSize() <= wanted.texelSize() * 1.01;
}

TexturePlan PlanCoarseTexture(const RasterLevels& levels, int side)
{
    const MapExtent all = levels[0].extentOf(levels[0].whole());
    const RasterLevel& level = levels[LevelFor(levels, std::max(all.Width(), all.Height()) / side)];
    const double factor = std::max(double(std::max(level.width, level.height)) / side, 1.0);
    return {level, level.whole(), std::min(Shrunk(level.width, factor), side),
            std::min(Shrunk(level.height, factor), side), true};
}

std::optional<TexturePlan> PlanCoarseTiles(const RasterLevels& levels, int side)
{
    for (const RasterLevel& level : levels)
        if (std::max(level.width, level.height) <= side)
            return TexturePlan{level, level.whole(), level.width, level.height, true};
    return std::nullopt;
}

std::optional<TexturePlan> PlanWindowTexture(const RasterLevels& levels, const MapViewport& view)
{
    const RasterLevel& level = levels[LevelFor(levels, view)];
    const auto seen = level.windowOf(view.extent);
    if (!seen)
        return std::nullopt;
    const auto withMargin = [&](int part) {
        return Widened(*seen, level, std::max(32, seen->width / part),
                       std::max(32, seen->height / part), ReadAlignment);
    };
    const double pixelsOnScreen =
        std::min(view.resolutionX(), view.resolutionY()) / level.pixelSize();
    const double finest = pixelsOnScreen > 2 ? pixelsOnScreen / 1.25 : 1;
    PixelWindow window = withMargin(4);
    if (ShrinkingToFit(window) > finest)
        window = withMargin(INT_MAX);
    const double factor = std::max(ShrinkingToFit(window), finest);
    return TexturePlan{level, window, Shrunk(window.width, factor), Shrunk(window.height, factor)};
}

std::optional<TexturePlan> PlanTileTexture(const RasterLevels& levels, const MapViewport& view,
                                           int tileSize)
{
    for (std::size_t index = LevelFor(levels, view);; ++index) {
        const RasterLevel& level = levels[index];
        const auto seen = level.windowOf(view.extent);
        if (!seen)
            return std::nullopt;
        const PixelWindow window = Widened(*seen, level, 0, 0, tileSize);
        if (ShrinkingToFit(window) <= 1 || index + 1 == levels.size())
            return TexturePlan{level, window, window.width, window.height};
    }
}

} // namespace Terrolan

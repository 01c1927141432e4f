#include "vector/BuildingSegmentation.h"

#include "vector/RasterMorphology.h"
#include "vector/TextureStatistics.h"

#include <utility>

namespace JqAlgorithm {
namespace {

using JqShared::CancelCallback;

constexpr double SteepestRoof = 0.7002075382097097; // tan 35°
constexpr double RoughestRoof = 0.45f;              // metres from the mean of 5 × 5 cells
constexpr double LargestBushArea = 50;

bool IsSmoothRoof(const SurfaceBlock& block, int x, int y)
{
    const HeightGrid& heights = block.heights;
    const auto usable = [&](int u, int v) { return heights.Contains(u, v) && block.valid(u, v); };
    const auto at = [&](int u, int v) { return usable(u, v) ? heights(u, v) : heights(x, y); };
    const double gx = (at(x + 1, y) - at(x - 1, y)) / (2 * block.pixelSize);
    const double gy = (at(x, y + 1) - at(x, y - 1)) / (2 * block.pixelSize);
    if (gx * gx + gy * gy > SteepestRoof * SteepestRoof)
        return false;

    double sum = 0;
    int count = 0;
    for (int v = y - 2; v <= y + 2; ++v) {
        for (int u = x - 2; u <= x + 2; ++u) {
            if (usable(u, v)) {
                sum += heights(u, v);
                ++count;
            }
        }
    }
    return std::abs(heights(x, y) - sum / count) <= RoughestRoof;
}

template <class Keep>
void KeepLabels(LabelRuns& parts, const Keep& keep)
{
    std::vector<char> kept(parts.count + 1);
    for (int label = 1; label <= parts.count; ++label)
        kept[label] = keep(label);
    std::erase_if(parts.runs, [&](const LabelRun& run) { return !kept[run.label]; });
}

LabelRuns FindCores(const SurfaceBlock& block, const MaskGrid& mask, int leastPixels,
                    const CancelCallback& canceled)
{
    MaskGrid compact = mask.CopyRows(0, mask.height, canceled);
    BinaryOpen(compact, PixelCount(std::ceil(1 / block.pixelSize), 1), canceled);
    LabelRuns cores = LabelComponents(compact, Neighbours::Four, canceled);
    std::vector<int> pixels(cores.count + 1), smooth(cores.count + 1);
    for (const auto& [begin, end, label] : cores.runs) {
        pixels[label] += end - begin;
        const auto* cell = &block.valid[begin];
        smooth[label] += std::count_if(cell, cell + (end - begin), [](std::uint8_t marks) {
            return marks & SurfaceBlock::SmoothRoof;
        });
    }
    KeepLabels(cores, [&](int label) {
        return pixels[label] >= leastPixels && smooth[label] >= 4 &&
               double(smooth[label]) / pixels[label] >= 0.15;
    });
    return cores;
}

using LabelGrid = Grid<std::int32_t>; // 0 for none

/// Breadth first: a contested cell goes to the building that reaches it first.
void GrowIntoMask(LabelGrid& labels, const MaskGrid& mask, int steps,
                  const CancelCallback& canceled)
{
    std::vector<int> front;
    const auto isFree = [&](int index) { return mask[index] && !labels[index]; };
    labels.ForEach(canceled, [&](int, int, int index) {
        bool canGrow = false;
        if (labels[index])
            labels.ForNeighbours(index, [&](int other) { canGrow |= isFree(other); });
        if (canGrow)
            front.push_back(index);
    });
    for (int step = 0; step < steps && !front.empty(); ++step) {
        for (const int index : std::exchange(front, {})) {
            labels.ForNeighbours(index, [&](int other) {
                if (isFree(other)) {
                    labels[other] = labels[index];
                    front.push_back(other);
                }
            });
        }
    }
}

/// Appends the rows from `top` to `bottom` of a grid whose first cell has the index `first`.
void AppendRuns(LabelRuns& parts, const LabelGrid& labels, int first, int top, int bottom)
{
    for (int y = top; y < bottom; ++y) {
        const int row = y * labels.width, end = row + labels.width;
        for (int begin = row, next; begin < end; begin = next) {
            const int label = labels[begin - first];
            for (next = begin + 1; next < end && labels[next - first] == label;)
                ++next;
            if (label)
                parts.runs.push_back({begin, next, label});
        }
    }
}

/// In strips, each seen with as many rows around it as the cores can grow.
LabelRuns GrowCores(const LabelRuns& cores, const MaskGrid& mask, int steps,
                    const CancelCallback& canceled)
{
    const int width = mask.width, height = mask.height;
    const int rowsAtOnce = 4 * std::clamp(steps, 64, std::max(64, height));
    LabelRuns grown{width, height, cores.count};
    for (int top = 0; top < height; top += rowsAtOnce) {
        const int bottom = top + std::min(rowsAtOnce, height - top);
        const int firstRow = top - std::min(steps, top);
        const MaskGrid strip = mask.CopyRows(firstRow, bottom + std::min(steps, height - bottom));
        const int first = firstRow * width, end = first + strip.size();
        LabelGrid labels(strip.width, strip.height);
        for (auto run = cores.From(first); run != cores.runs.end() && run->begin < end; ++run)
            std::fill_n(&labels[run->begin - first], run->end - run->begin, run->label);
        GrowIntoMask(labels, strip, steps, canceled);
        AppendRuns(grown, labels, first, top, bottom);
    }
    return grown;
}

void DropSmallAndCluttered(LabelRuns& parts, const SurfaceBlock& block, int leastPixels,
                           const CancelCallback& canceled)
{
    std::vector<int> pixels(parts.count + 1);
    for (const LabelRun& run : parts.runs)
        pixels[run.label] += run.end - run.begin;
    std::vector<TextureStatistics> textures(parts.count + 1);
    if (const int width = block.texture.width) {
        for (const auto& [begin, end, label] : parts.runs) {
            if (pixels[label] * block.pixelSize * block.pixelSize > LargestBushArea)
                continue;
            JqShared::ThrowIfCanceled(canceled);
            for (int index = begin; index < end; ++index)
                textures[label].Add(block.texture, index % width, index / width);
        }
    }
    KeepLabels(parts, [&](int label) {
        return pixels[label] >= leastPixels && !textures[label].IsCluttered();
    });
}

} // namespace

void MarkSmoothRoofs(SurfaceBlock& block, int firstRow, const HeightGrid& above,
                     float heightThreshold, const CancelCallback& canceled)
{
    above.ForEach(canceled, [&](int x, int y, int index) {
        std::uint8_t& valid = block.valid(x, firstRow + y);
        if (valid && above[index] > heightThreshold && IsSmoothRoof(block, x, firstRow + y))
            valid |= SurfaceBlock::SmoothRoof;
    });
}

LabelRuns SegmentBuildings(const SurfaceBlock& block, const MaskGrid& mask, double minArea,
                           const CancelCallback& canceled)
{
    const double p = block.pixelSize;
    const int leastPixels = PixelCount(std::ceil(minArea / (p * p)), 4);
    LabelRuns parts = GrowCores(FindCores(block, mask, std::max(4, leastPixels / 4), canceled),
                                mask, PixelCount(std::ceil(1.4 / p), 1), canceled);
    DropSmallAndCluttered(parts, block, leastPixels, canceled);
    return parts;
}

} // namespace JqAlgorithm

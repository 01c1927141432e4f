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
void KeepLabels(Components& parts, const Keep& keep)
{
    std::vector<int> kept(parts.count + 1);
    for (int label = 1; label <= parts.count; ++label)
        kept[label] = keep(label) ? label : 0;
    for (int& label : parts.labels.cells)
        label = kept[label];
}

Components FindCores(const SurfaceBlock& block, MaskGrid mask, int leastPixels,
                     const CancelCallback& canceled)
{
    BinaryOpen(mask, PixelCount(std::ceil(1 / block.pixelSize), 1), canceled);
    Components cores = LabelComponents(mask, Neighbours::Four, canceled);
    std::vector<int> pixels(cores.count + 1), smooth(cores.count + 1);
    mask.ForEach(canceled, [&](int x, int y, int index) {
        if (const int label = cores.labels[index]) {
            ++pixels[label];
            smooth[label] += IsSmoothRoof(block, x, y);
        }
    });
    KeepLabels(cores, [&](int label) {
        return pixels[label] >= leastPixels && smooth[label] >= 4 &&
               double(smooth[label]) / pixels[label] >= 0.15;
    });
    return cores;
}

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

void DropSmallAndCluttered(Components& parts, const SurfaceBlock& block, int leastPixels,
                           const CancelCallback& canceled)
{
    std::vector<int> pixels(parts.count + 1);
    for (const int label : parts.labels.cells)
        ++pixels[label];
    std::vector<TextureStatistics> textures(parts.count + 1);
    block.texture.ForEach(canceled, [&](int x, int y, int index) {
        const int label = parts.labels[index];
        if (label && pixels[label] * block.pixelSize * block.pixelSize <= LargestBushArea)
            textures[label].Add(block.texture, x, y);
    });
    KeepLabels(parts, [&](int label) {
        return pixels[label] >= leastPixels && !textures[label].IsCluttered();
    });
}

} // namespace

LabelGrid SegmentBuildings(const SurfaceBlock& block, const MaskGrid& mask, double minArea,
                           const CancelCallback& canceled)
{
    const double p = block.pixelSize;
    const int leastPixels = PixelCount(std::ceil(minArea / (p * p)), 4);
    Components parts = FindCores(block, mask, std::max(4, leastPixels / 4), canceled);
    GrowIntoMask(parts.labels, mask, PixelCount(std::ceil(1.4 / p), 1), canceled);
    DropSmallAndCluttered(parts, block, leastPixels, canceled);
    return std::move(parts.labels);
}

} // namespace JqAlgorithm

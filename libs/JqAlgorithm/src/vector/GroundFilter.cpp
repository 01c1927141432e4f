#include "vector/GroundFilter.h"

#include "vector/RasterMorphology.h"

#include <climits>
#include <new>
#include <utility>

namespace JqAlgorithm {
namespace {

/// Lowers each cell to the height that ground may reach from the cells around it, in the `band`
/// outermost rows and columns.
void LimitRise(HeightGrid& heights, int band, float risePerCell,
               const JqShared::CancelCallback& canceled)
{
    const int width = heights.width, height = heights.height;
    const auto limit = [&](int begin, int end, int y, int step) {
        float* row = &heights(0, y);
        if (const int before = y - step; before >= 0 && before < height)
            for (int x = begin; x < end; ++x)
                row[x] = std::min(row[x], heights(x, before) + risePerCell);
        for (int x = begin + 1; x < end; ++x)
            row[x] = std::min(row[x], row[x - 1] + risePerCell);
        for (int x = end - 1; x-- > begin;)
            row[x] = std::min(row[x], row[x + 1] + risePerCell);
    };
    const auto limitRow = [&](int y, int step) {
        JqShared::ThrowIfCanceled(canceled);
        if (2 * band >= width || y < band || y >= height - band)
            return limit(0, width, y, step);
        limit(0, band, y, step);
        limit(width - band, width, y, step);
    };
    for (int y = 0; y < height; ++y)
        limitRow(y, 1);
    for (int y = height; y-- > 0;)
        limitRow(y, -1);
}

/// The surface with `margin` more cells on each side. They hold ground as high as the parameters
/// allow beside that of the surface: a house that the edge cuts doesn't go on in them.
HeightGrid WithSurroundings(const HeightGrid& surface, int margin,
                            const GroundFilterParameters& parameters, double pixelSize,
                            const JqShared::CancelCallback& canceled)
{
    const std::int64_t width = surface.width + 2ll * margin, height = surface.height + 2ll * margin;
    if (width * height > INT_MAX)
        throw std::bad_alloc();
    HeightGrid wide(width, height, std::numeric_limits<float>::infinity());
    const auto putSurface = [&] {
        for (int y = 0; y < surface.height; ++y)
            std::copy_n(&surface(0, y), surface.width, &wide(margin, y + margin));
    };
    putSurface();
    LimitRise(wide, 2 * margin, parameters.slope * pixelSize, canceled);
    for (float& cell : wide.cells)
        cell += parameters.initialThreshold;
    putSurface();
    return wide;
}

/// In place, since new memory costs more than the copying.
void CutOffMargin(HeightGrid& wide, int margin)
{
    const int width = wide.width - 2 * margin, height = wide.height - 2 * margin;
    for (int y = 0; y < height; ++y)
        std::copy_n(&wide(margin, y + margin), width, &wide.cells[std::size_t(y) * width]);
    wide.width = width;
    wide.height = height;
    wide.cells.resize(std::size_t(width) * height);
}

} // namespace

bool FillDsmGaps(HeightGrid& heights, const MaskGrid& valid,
                 const JqShared::CancelCallback& canceled)
{
    if (std::ranges::find(valid.cells, 0) == valid.cells.end())
        return !valid.empty();
    MaskGrid filled = valid;
    std::vector<int> front;
    const auto spreadFrom = [&](int index) {
        filled.ForNeighbours(index, [&](int other) {
            if (filled[other])
                return;
            filled[other] = 1;
            heights[other] = heights[index];
            front.push_back(other);
        });
    };
    valid.ForEach(canceled, [&](int, int, int index) {
        if (valid[index])
            spreadFrom(index);
    });
    while (!front.empty()) {
        JqShared::ThrowIfCanceled(canceled);
        for (const int index : std::exchange(front, {}))
            spreadFrom(index);
    }
    return !filled.empty() && filled[0];
}

HeightGrid ProgressiveMorphologicalFilter(const GroundFilterParameters& parameters,
                                          const HeightGrid& surface, double pixelSize,
                                          const JqShared::CancelCallback& canceled)
{
    const int step = std::max(1, parameters.maxRadius / 5);
    const int largest = parameters.maxRadius - (parameters.maxRadius - 1) % step;
    const int margin = std::min(largest, 2 * std::max(surface.width, surface.height));
    HeightGrid ground = WithSurroundings(surface, margin, parameters, pixelSize, canceled);
    for (int radius = 1; radius <= largest; radius += step) {
        const double threshold =
            2.0 * radius * pixelSize * parameters.slope + parameters.initialThreshold;
        MinFilter(ground, radius, canceled);
        MaxFilter(ground, radius, canceled);
        surface.ForEach(canceled, [&](int x, int y, int index) {
            float& height = ground(x + margin, y + margin);
            if (surface[index] - height > threshold)
                height = surface[index] - threshold;
        });
    }
    CutOffMargin(ground, margin);
    return ground;
}

} // namespace JqAlgorithm

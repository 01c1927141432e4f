#include "vector/GroundFilter.h"

#include "vector/RasterMorphology.h"

#include <climits>
#include <new>
#include <numeric>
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

struct Rows {
    int begin, end;
};

/// The rows of the surface with `margin` more cells on each side. They hold ground as high as the
/// parameters allow beside that of the surface: a house that the edge cuts doesn't go on in them.
HeightGrid WithSurroundings(const HeightGrid& surface, Rows rows, int margin,
                            const GroundFilterParameters& parameters, double pixelSize,
                            const JqShared::CancelCallback& canceled)
{
    const std::int64_t width = surface.width + 2ll * margin;
    const std::int64_t height = rows.end - rows.begin + 2ll * margin;
    if (width * height > INT_MAX)
        throw std::bad_alloc();
    HeightGrid wide(width, height, std::numeric_limits<float>::infinity(), canceled);
    const auto putSurface = [&] {
        for (int y = rows.begin; y < rows.end; ++y) {
            JqShared::ThrowIfCanceled(canceled);
            std::copy_n(&surface(0, y), surface.width, &wide(margin, y - rows.begin + margin));
        }
    };
    putSurface();
    LimitRise(wide, 2 * margin, parameters.slope * pixelSize, canceled);
    wide.ForEach(canceled, [&](int, int, int i) { wide[i] += parameters.initialThreshold; });
    putSurface();
    return wide;
}

/// In place, since new memory costs more than the copying.
void CutOut(HeightGrid& grid, int left, int width, Rows rows)
{
    const int height = rows.end - rows.begin;
    for (int y = 0; y < height; ++y)
        std::copy_n(&grid(left, y + rows.begin), width, &grid.cells[std::size_t(y) * width]);
    grid.width = width;
    grid.height = height;
    grid.cells.resize(std::size_t(width) * height);
}

std::vector<int> WindowRadii(int largest)
{
    std::vector<int> radii;
    for (int radius = 1; radius <= largest; radius += std::max(1, largest / 5))
        radii.push_back(radius);
    return radii;
}

/// The ground under some rows; the surface is seen as far around them as the windows reach.
HeightGrid ProgressiveMorphologicalFilter(const HeightGrid& surface, Rows rows, int reach,
                                          const GroundFilterParameters& parameters,
                                          double pixelSize,
                                          const JqShared::CancelCallback& canceled)
{
    const std::vector<int> radii = WindowRadii(parameters.maxRadius);
    const int margin = std::min(radii.back(), 2 * std::max(surface.width, surface.height));
    const Rows seen{std::max(0, rows.begin - reach),
                    rows.end + std::min(reach, surface.height - rows.end)};
    HeightGrid ground = WithSurroundings(surface, seen, margin, parameters, pixelSize, canceled);
    for (const int radius : radii) {
        const double threshold =
            2.0 * radius * pixelSize * parameters.slope + parameters.initialThreshold;
        MinFilter(ground, radius, canceled);
        MaxFilter(ground, radius, canceled);
        for (int y = seen.begin; y < seen.end; ++y) {
            JqShared::ThrowIfCanceled(canceled);
            const float* top = &surface(0, y);
            float* bottom = &ground(margin, y - seen.begin + margin);
            for (int x = 0; x < surface.width; ++x)
                if (top[x] - bottom[x] > threshold)
                    bottom[x] = top[x] - threshold;
        }
    }
    const int first = rows.begin - seen.begin + margin;
    CutOut(ground, margin, surface.width, {first, first + rows.end - rows.begin});
    return ground;
}

} // namespace

bool FillDsmGaps(HeightGrid& heights, const MaskGrid& valid,
                 const JqShared::CancelCallback& canceled)
{
    if (std::ranges::find(valid.cells, 0) == valid.cells.end())
        return !valid.empty();
    MaskGrid filled = valid.CopyRows(0, valid.height, canceled);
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

void LevelGround(HeightGrid& surface, const GroundFilterParameters& parameters, double pixelSize,
                 const std::function<void(int, const HeightGrid&)>& visit,
                 const JqShared::CancelCallback& canceled)
{
    const std::vector<int> radii = WindowRadii(parameters.maxRadius);
    const int reach = std::min<std::int64_t>(
        2 * std::accumulate(radii.begin(), radii.end(), std::int64_t(0)), surface.height);
    const int rowsAtOnce = std::max(parameters.cellsAtOnce / surface.width, reach);
    const auto put = [&](const HeightGrid& rows, int first) {
        std::ranges::copy(rows.cells, surface.cells.begin() + std::size_t(first) * surface.width);
    };

    HeightGrid waiting; // the last rows of the strip before: the next one's windows reach them
    for (Rows rows{}; rows.begin < surface.height; rows.begin = rows.end) {
        rows.end = rows.begin + std::min(rowsAtOnce, surface.height - rows.begin);
        HeightGrid above =
            ProgressiveMorphologicalFilter(surface, rows, reach, parameters, pixelSize, canceled);
        above.ForEach(canceled, [&, top = &surface(0, rows.begin)](int, int, int i) {
            above[i] = std::max(0.f, top[i] - above[i]);
        });
        visit(rows.begin, above);

        put(waiting, rows.begin - waiting.height);
        const int done = rows.end < surface.height ? above.height - reach : above.height;
        waiting = above.CopyRows(done, above.height, canceled);
        above.cells.resize(std::size_t(done) * surface.width);
        put(above, rows.begin);
    }
}

} // namespace JqAlgorithm

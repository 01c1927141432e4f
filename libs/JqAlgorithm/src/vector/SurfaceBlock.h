#pragma once

#include "CoordinatePoint.h"
#include "HugePages.h"
#include "jobs/Progress.h"
#include "raster/RasterGeometry.h"

#include <algorithm>
#include <cstdint>
#include <vector>

namespace JqAlgorithm {

/// Cells row by row from the first corner; at most 2³¹ − 1 of them.
template <class Cell>
struct Grid {
    Grid() = default;
    /// Throws `Canceled` when asked to: the first touch of much memory takes its time.
    Grid(int columns, int rows, Cell value = {}, const JqShared::CancelCallback& canceled = {})
        : width(columns), height(rows)
    {
        constexpr std::size_t cellsAtOnce = 4 << 20;
        const std::size_t count = std::size_t(columns) * rows;
        cells.reserve(count);
        JqShared::PreferHugePages(cells);
        while (cells.size() < count) {
            JqShared::ThrowIfCanceled(canceled);
            cells.resize(std::min(count, cells.size() + cellsAtOnce), value);
        }
    }

    Grid CopyRows(int begin, int end, const JqShared::CancelCallback& canceled = {}) const
    {
        Grid rows(width, end - begin, {}, canceled);
        const auto first = cells.begin() + std::size_t(begin) * width;
        std::copy(first, first + rows.cells.size(), rows.cells.begin());
        return rows;
    }

    int size() const { return cells.size(); }
    bool empty() const { return cells.empty(); }
    bool Contains(int x, int y) const { return x >= 0 && x < width && y >= 0 && y < height; }
    Cell& operator[](int index) { return cells[index]; }
    const Cell& operator[](int index) const { return cells[index]; }
    Cell& operator()(int x, int y) { return cells[y * width + x]; }
    const Cell& operator()(int x, int y) const { return cells[y * width + x]; }

    /// Calls `visit(index)` for the cells left, right, above and below, in this order.
    template <class Visit>
    void ForNeighbours(int index, const Visit& visit) const
    {
        const int x = index % width;
        if (x > 0)
            visit(index - 1);
        if (x + 1 < width)
            visit(index + 1);
        if (index >= width)
            visit(index - width);
        if (index < size() - width)
            visit(index + width);
    }

    /// Calls `visit(x, y, index)` for every cell in order; throws `Canceled` when asked to.
    template <class Visit>
    void ForEach(const JqShared::CancelCallback& canceled, const Visit& visit) const
    {
        for (int y = 0; y < height; ++y) {
            JqShared::ThrowIfCanceled(canceled);
            for (int x = 0; x < width; ++x)
                visit(x, y, y * width + x);
        }
    }

    int width = 0;
    int height = 0;
    std::vector<Cell> cells;
};

using HeightGrid = Grid<float>;
using MaskGrid = Grid<std::uint8_t>; // 0 or 1

/// A window of a surface model with square pixels.
struct SurfaceBlock {
    static constexpr std::uint8_t SmoothRoof = 2, Crest = 4; // marks that are added in `valid`

    HeightGrid heights;
    MaskGrid valid;
    Grid<std::uint8_t> texture; // the orthophoto's grey levels; may be empty
    double pixelSize = 1;
    JqDomain::GeoTransform place = JqDomain::DefaultGeoTransform; // of the window; may be turned

    JqDomain::CoordinatePoint Centre(int index) const
    {
        const auto [x, y] = JqDomain::ApplyGeoTransform(place, index % heights.width + 0.5,
                                                        index / heights.width + 0.5);
        return {x, y, 0};
    }
};

/// A number of pixels, already rounded, that absurd pixel sizes can't overflow.
inline int PixelCount(double pixels, int least)
{
    return std::clamp<double>(pixels, least, 1 << 30);
}

} // namespace JqAlgorithm

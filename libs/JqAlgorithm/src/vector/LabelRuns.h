#pragma once

#include "vector/SurfaceBlock.h"

namespace JqAlgorithm {

/// Neighbouring cells of one row with the same label. Both ends are indexes in the grid.
struct LabelRun {
    int begin, end;
    int label;
};

/// Labelled regions of a grid, in the order of its cells. They take far less memory than a number
/// for each cell.
struct LabelRuns {
    /// The first run that ends after the cell.
    auto From(int index) const { return std::ranges::upper_bound(runs, index, {}, &LabelRun::end); }

    /// 0 for none, which is also what lies outside.
    int At(int x, int y) const
    {
        if (x < 0 || x >= width || y < 0 || y >= height)
            return 0;
        const int index = y * width + x;
        const auto run = From(index);
        return run != runs.end() && run->begin <= index ? run->label : 0;
    }

    int width = 0;
    int height = 0;
    int count = 0; // the highest label
    std::vector<LabelRun> runs;
};

} // namespace JqAlgorithm

#include "vector/Hilltops.h"

#include "vector/GroundFilter.h"
#include "vector/RasterMorphology.h"

#include <utility>

namespace JqAlgorithm {
namespace {

using JqShared::CancelCallback;

/// Calls `visit(square, first cell, end)` for each row of each square of `side` × `side` cells.
template <class Visit>
void ForSquares(HeightGrid& heights, HeightGrid& squares, int side, const CancelCallback& canceled,
                const Visit& visit)
{
    for (int y = 0; y < heights.height; ++y) {
        JqShared::ThrowIfCanceled(canceled);
        float* row = &heights(0, y);
        for (int x = 0; x < heights.width; x += side)
            visit(squares(x / side, y / side), row + x,
                  row + std::min(heights.width - x, side) + x);
    }
}

/// What can be reached from the lowest squares without a step. Houses have one all round.
MaskGrid FindGround(const HeightGrid& rises, float highestStep, const CancelCallback& canceled)
{
    constexpr float level = 0.3f;
    MaskGrid ground(rises.width, rises.height);
    std::vector<int> front;
    const auto reach = [&](int square) {
        if (!std::exchange(ground[square], 1))
            front.push_back(square);
    };
    rises.ForEach(canceled, [&](int, int, int square) {
        if (rises[square] < level)
            reach(square);
    });
    while (!front.empty()) {
        JqShared::ThrowIfCanceled(canceled);
        for (const int from : std::exchange(front, {}))
            rises.ForNeighbours(from, [&](int to) {
                if (std::abs(rises[to] - rises[from]) < highestStep)
                    reach(to);
            });
    }
    return ground;
}

} // namespace

void LowerHilltops(HeightGrid& above, double pixelSize, const CancelCallback& canceled)
{
    constexpr double steepest = 0.2;     // a rise per metre
    constexpr double widestObstacle = 6; // walls, trees and cars don't hide the ground
    const int side = PixelCount(std::round(1 / pixelSize), 1);
    HeightGrid rises((above.width - 1) / side + 1, (above.height - 1) / side + 1,
                     std::numeric_limits<float>::infinity());
    ForSquares(above, rises, side, canceled, [](float& rise, const float* cell, const float* end) {
        for (; cell < end; ++cell)
            rise = std::min(rise, *cell);
    });
    const double squareSize = side * pixelSize;
    const int radius = PixelCount(std::round(widestObstacle / 2 / squareSize), 1);
    MinFilter(rises, radius, canceled);
    MaxFilter(rises, radius, canceled);
    if (!FillDsmGaps(rises, FindGround(rises, steepest * squareSize, canceled), canceled))
        return;
    ForSquares(above, rises, side, canceled, [](float rise, float* cell, float* end) {
        for (; rise > 0 && cell < end; ++cell)
            *cell = std::max(0.f, *cell - rise);
    });
}

} // namespace JqAlgorithm

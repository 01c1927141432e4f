#pragma once

#include "coordinates/CoordinateRecords.h"

#include <cstddef>
#include <span>

namespace JqAlgorithm {

/// Many points as three separate arrays of equal length, in the order of `UCoordinatePoint`.
/// Column calls change them in place. A point that fails comes out as NaN in all three and is
/// counted in the call's result; the other points are not affected.
struct PointColumns {
    std::span<double> x;
    std::span<double> y;
    std::span<double> z;

    /// Throws when the lengths differ.
    std::size_t Size() const;

    PointColumns Slice(std::size_t first, std::size_t count) const
    {
        return {x.subspan(first, count), y.subspan(first, count), z.subspan(first, count)};
    }
};

/// Sets every point that has a value that is not finite to NaN, and counts those points.
std::size_t MarkFailedPoints(PointColumns points);

/// Runs `steps` on pieces small enough to stay in the processor's cache from the first step to
/// the last. Returns the number of failed points.
template <class Steps>
std::size_t TransformInPieces(PointColumns points, Steps steps)
{
    constexpr std::size_t pieceSize = 1024;
    const std::size_t size = points.Size();
    std::size_t failed = 0;
    for (std::size_t first = 0; first < size; first += pieceSize) {
        const auto piece = points.Slice(first, size - first < pieceSize ? size - first : pieceSize);
        steps(piece);
        failed += MarkFailedPoints(piece);
    }
    return failed;
}

} // namespace JqAlgorithm

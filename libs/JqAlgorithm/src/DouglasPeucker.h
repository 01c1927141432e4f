#pragma once

#include <cstddef>
#include <vector>

namespace JqAlgorithm {

/// The indexes of a line's points that keep all others within the tolerance, among them both ends.
/// `distance(i, first, last)` is that of a point to the chord between two others. The line has at
/// least two points.
template <class Distance>
std::vector<std::size_t> DouglasPeucker(std::size_t count, double tolerance,
                                        const Distance& distance)
{
    // A stack of our own: the contour of a wood has 100,000 points.
    std::vector<std::size_t> kept{0}, ends{count - 1};
    while (!ends.empty()) {
        const std::size_t start = kept.back();
        std::size_t farthest = start;
        double largest = tolerance;
        for (std::size_t i = start + 1; i < ends.back(); ++i) {
            if (const double apart = distance(i, start, ends.back()); apart > largest) {
                largest = apart;
                farthest = i;
            }
        }
        if (farthest != start) {
            ends.push_back(farthest);
        } else {
            kept.push_back(ends.back());
            ends.pop_back();
        }
    }
    return kept;
}

} // namespace JqAlgorithm

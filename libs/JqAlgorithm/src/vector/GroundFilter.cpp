#include "vector/GroundFilter.h"

#include "vector/RasterMorphology.h"

#include <utility>

namespace JqAlgorithm {

bool FillDsmGaps(HeightGrid& heights, const MaskGrid& valid,
                 const JqShared::CancelCallback& canceled)
{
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
    HeightGrid ground = surface;
    const int step = std::max(1, parameters.maxRadius / 5);
    for (int radius = 1; radius <= parameters.maxRadius; radius += step) {
        const double threshold =
            2.0 * radius * pixelSize * parameters.slope + parameters.initialThreshold;
        MinFilter(ground, radius, canceled);
        MaxFilter(ground, radius, canceled);
        ground.ForEach(canceled, [&](int, int, int index) {
            if (surface[index] - ground[index] > threshold)
                ground[index] = surface[index] - threshold;
        });
    }
    return ground;
}

} // namespace JqAlgorithm

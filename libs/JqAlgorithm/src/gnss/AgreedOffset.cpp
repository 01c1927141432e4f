#include "gnss/AgreedOffset.h"

#include "OrderStatistics.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

std::optional<Triple> CommonOffset(const std::vector<Triple>& offsets, double largestDifference)
{
    Triple median{};
    for (std::size_t axis = 0; axis < 3; ++axis) {
        std::vector<double> values;
        for (const Triple& offset : offsets)
            values.push_back(offset[axis]);
        median[axis] = MedianOf(std::move(values));
    }
    const auto agreeing = std::ranges::count_if(
        offsets, [&](const Triple& offset) { return Length(offset - median) < largestDifference; });
    return 2 * agreeing > std::ssize(offsets) ? std::optional(median) : std::nullopt;
}

Triple AgreedOffset(const std::vector<Triple>& offsets)
{
    constexpr double LargestError = 0.5; // metres; a telephone's position is worse
    return CommonOffset(offsets, LargestError).value_or(offsets.back());
}

} // namespace JqAlgorithm::Gnss

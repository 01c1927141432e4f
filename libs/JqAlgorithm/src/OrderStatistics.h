#pragma once

#include "Errors.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace JqAlgorithm {

/// The value that would stand at `index` after sorting. Reorders the list.
inline double NthSmallest(std::vector<double>& values, std::size_t index)
{
    std::ranges::nth_element(values, values.begin() + index);
    return values[index];
}

/// Interpolated between the two nearest ranks; 0 for an empty list.
inline double Quantile(std::vector<double> values, double share)
{
    if (values.empty())
        return 0;
    const double position = share * (values.size() - 1);
    const std::size_t below = position;
    const double fraction = position - below, lower = NthSmallest(values, below);
    if (fraction == 0)
        return lower;
    return fraction * *std::min_element(values.begin() + below + 1, values.end()) +
           (1 - fraction) * lower;
}

/// 0 for an empty list.
inline double MedianOf(std::vector<double> values)
{
    return Quantile(std::move(values), 0.5);
}

/// Whether nearly all values are greater than `limit`, or nearly all less.
inline bool LieOnOneSideOf(double limit, const std::vector<double>& values)
{
    return (Quantile(values, 0.1) - limit) * (Quantile(values, 0.9) - limit) > 0;
}

/// The value at the rank just below 95 %; 0 for an empty list.
inline double Percentile95(std::vector<double> values)
{
    return values.empty() ? 0 : NthSmallest(values, 0.95 * (values.size() - 1));
}

inline std::vector<double> DistancesFrom(double centre, std::vector<double> values)
{
    for (double& value : values)
        value = std::abs(value - centre);
    return values;
}

inline double RootMeanSquare(const std::vector<double>& values)
{
    return values.empty()
               ? 0
               : std::sqrt(std::inner_product(values.begin(), values.end(), values.begin(), 0.0) /
                           values.size());
}

inline double ComputeMedian(std::vector<double> values)
{
    Require(!values.empty(), "无法计算空序列中位数。");
    return MedianOf(std::move(values));
}

} // namespace JqAlgorithm

#include "drone/EpochTimes.h"

#include <algorithm>
#include <cmath>

namespace JqAlgorithm {
namespace {

constexpr double SameMomentSeconds = 1e-6;

} // namespace

double MaximumEpochGap(std::span<const double> times)
{
    std::vector<double> intervals;
    for (std::size_t i = 1; i < times.size(); ++i)
        if (times[i] > times[i - 1])
            intervals.push_back(times[i] - times[i - 1]);
    if (intervals.empty())
        return 0;
    const auto median = intervals.begin() + intervals.size() / 2;
    std::ranges::nth_element(intervals, median);
    return 1.5 * *median + 0.005;
}

EpochTimes::EpochTimes(std::vector<double> times)
    : m_times(std::move(times)), m_maximumGap(MaximumEpochGap(m_times))
{
}

bool EpochTimes::Cover(double time) const
{
    return !m_times.empty() && time >= m_times.front() - SameMomentSeconds &&
           time <= m_times.back() + SameMomentSeconds;
}

bool EpochTimes::IsAt(std::size_t epoch, double time) const
{
    return std::abs(time - m_times[epoch]) <= SameMomentSeconds;
}

std::optional<EpochTimes::Pair> EpochTimes::Around(double time) const
{
    if (!Cover(time))
        return std::nullopt;
    const std::size_t later = std::ranges::upper_bound(m_times, time) - m_times.begin();
    const std::size_t before = later > 0 ? later - 1 : 0;
    const std::size_t after = std::min(later, m_times.size() - 1);
    if (m_times[after] - m_times[before] <= m_maximumGap)
        return Pair{before, after};
    for (const std::size_t edge : {before, after})
        if (IsAt(edge, time))
            return Pair{edge, edge};
    return std::nullopt;
}

} // namespace JqAlgorithm

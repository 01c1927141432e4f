#pragma once

#include <optional>
#include <span>
#include <vector>

namespace JqAlgorithm {

/// The longest interval that may be interpolated: 1.5 times the median interval of these
/// ascending times, plus 5 ms. Repeated times don't count; 0 without any interval.
double MaximumEpochGap(std::span<const double> times);

/// Finds the epochs of a trajectory that an exposure lies between. The times ascend. Two within a
/// microsecond are one moment.
class EpochTimes {
public:
    struct Pair {
        std::size_t before = 0;
        std::size_t after = 0;
    };

    explicit EpochTimes(std::vector<double> times);

    /// Whether the time lies between the first epoch and the last.
    bool Cover(double time) const;
    bool IsAt(std::size_t epoch, double time) const;

    /// The same epoch twice at the end of the trajectory and on the edge of a hole; nothing in a
    /// hole or where the trajectory doesn't cover the time.
    std::optional<Pair> Around(double time) const;

private:
    std::vector<double> m_times;
    double m_maximumGap = 0;
};

} // namespace JqAlgorithm

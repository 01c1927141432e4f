#include "trajectory/TrackMotion.h"

#include <array>

namespace JqAlgorithm {

std::vector<TrackMotion> MotionsOf(const Track& track)
{
    constexpr std::size_t HalfChord = TrackSamplesPerSecond;
    std::vector<TrackMotion> motions(track.size());
    for (std::size_t i = 1; i < track.size(); ++i) {
        motions[i].step = track[i].at.DistanceTo(track[i - 1].at);
        if (i >= HalfChord && i + HalfChord < track.size() && motions[i].step > HoverStep)
            motions[i].axis =
                AxisOf((track[i + HalfChord].at - track[i - HalfChord].at).Direction());
    }
    return motions;
}

std::optional<double> CommonestAxis(const std::vector<TrackMotion>& motions)
{
    constexpr double ClassWidth = std::numbers::pi / 90;
    std::array<double, 90> flown{};
    for (const TrackMotion& motion : motions)
        if (motion.axis)
            flown[std::min(int(*motion.axis / ClassWidth), 89)] += motion.step;
    const auto longest = std::ranges::max_element(flown);
    return *longest > 0 ? std::optional((longest - flown.begin() + 0.5) * ClassWidth)
                        : std::nullopt;
}

std::vector<SampleRun> AlignedRuns(const std::vector<TrackMotion>& motions, double axis)
{
    constexpr std::size_t LongestWobble = 1.5 * TrackSamplesPerSecond;
    std::vector<SampleRun> runs;
    for (std::size_t i = 0; i < motions.size(); ++i) {
        if (!motions[i].Follows(axis, 12))
            continue;
        if (runs.empty() || i - runs.back().second - 1 > LongestWobble)
            runs.emplace_back(i, i);
        runs.back().second = i;
    }
    return runs;
}

} // namespace JqAlgorithm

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
    constexpr int Classes = 90;
    constexpr double ClassWidth = std::numbers::pi / Classes;
    std::array<double, Classes> flown{};
    for (const TrackMotion& motion : motions)
        if (motion.axis)
            for (const int aside : {-2, -1, 0, 1, 2}) // in wind, a line wavers by some degrees
                flown[(int(*motion.axis / ClassWidth) + aside + Classes) % Classes] +=
                    motion.step * (3 - std::abs(aside));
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

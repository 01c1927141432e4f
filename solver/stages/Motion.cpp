#include "stages/Motion.h"

namespace mostrane {
namespace {

/// When the rover stood at these places, seen from the view's.
double Misfit(const EpochPairs& view, const XYZPosition& before, const XYZPosition& after,
              double noise)
{
    double sum = 0;
    for (const auto& [from, to] : view)
        sum += PhaseChanges(SeenFrom(from, before), SeenFrom(to, after)).Misfit(noise);
    return sum;
}

/// Those that lead to different places. A single frequency leaves many open, and the nearest pairs
/// don't always name the right one.
std::vector<XYZPosition> PossibleWays(std::span<const EpochPairs> views,
                                      const XYZPosition& expected)
{
    constexpr std::size_t NearestPairs = 3;
    std::vector<XYZPosition> ways;
    for (const EpochPairs& view : views) {
        for (const auto& [from, to] : std::span(view).first(std::min(view.size(), NearestPairs))) {
            for (const XYZPosition& way : PhaseChanges(from, to).Ways(expected)) {
                const auto isSame = [&](const XYZPosition& other) {
                    return (way - other).Length() < tuning::SamePlace;
                };
                if (std::ranges::none_of(ways, isSame))
                    ways.push_back(way);
            }
        }
    }
    return ways;
}

} // namespace

Motion FindMotion(std::span<const EpochPairs> views, double noise, const XYZPosition& expected)
{
    double atRest = HUGE_VAL;
    for (const EpochPairs& view : views)
        atRest = std::min(atRest, Misfit(view, {}, {}, noise));

    const std::vector<XYZPosition> ways = PossibleWays(views, expected);
    std::vector<double> misfits;
    for (const XYZPosition& way : ways) {
        double& misfit = misfits.emplace_back(HUGE_VAL);
        for (const EpochPairs& view : views)
            misfit =
                std::min({misfit, Misfit(view, {}, way, noise), Misfit(view, way * -1, {}, noise)});
    }
    if (ways.empty())
        return {.way = expected};
    const double best = std::ranges::min(misfits);
    if (atRest < best + tuning::MoveEvidence)
        return {};

    // Of several that are left, the shortest: far away, a receiver may pass for one that wasn't set
    // up yet.
    std::vector<XYZPosition> likely;
    for (std::size_t i = 0; i < ways.size(); ++i)
        if (misfits[i] < best + tuning::WayEvidence)
            likely.push_back(ways[i]);
    return {std::ranges::min(likely, {}, &XYZPosition::Length), likely.size() == 1};
}

} // namespace mostrane

#include "stages/Motion.h"

#include "foundation/SolverNumbers.h"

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

std::size_t CountChanges(const EpochPairs& view)
{
    std::size_t count = 0;
    for (const auto& [from, to] : view)
        count += PhaseChanges(from, to).Count();
    return count;
}

XYZPosition WayByRanges(const EpochPairs& view)
{
    std::vector<XYZPosition> ways;
    for (const auto& [from, to] : view)
        ways.push_back(PhaseChanges(from, to).WayByRanges());
    return MedianOf(ways);
}

/// Those that lead to different places. A single frequency leaves many open, and the nearest pairs
/// don't always name the right one. Most rovers are only knocked: to so short a way the ranges of
/// few satellites don't lead.
std::vector<XYZPosition> PossibleWays(std::span<const EpochPairs> views,
                                      const XYZPosition& byRanges)
{
    constexpr std::size_t NearestPairs = 3;
    std::vector<XYZPosition> ways;
    const auto add = [&](const XYZPosition& way) {
        const auto isSame = [&](const XYZPosition& other) {
            return (way - other).Length() < tuning::SamePlace;
        };
        if (std::ranges::none_of(ways, isSame))
            ways.push_back(way);
    };
    for (const EpochPairs& view : views) {
        for (const auto& [from, to] : std::span(view).first(std::min(view.size(), NearestPairs))) {
            const PhaseChanges changes(from, to);
            for (const XYZPosition& expected : {byRanges, XYZPosition()})
                std::ranges::for_each(changes.Ways(expected), add);
        }
    }
    return ways;
}

} // namespace

XYZPosition MedianOf(std::span<const XYZPosition> places)
{
    XYZPosition median;
    for (int axis = 0; axis < 3; ++axis) {
        std::vector<double> values;
        for (const XYZPosition& place : places)
            values.push_back(place[axis]);
        median[axis] = Median(std::move(values));
    }
    return median;
}

Motion FindMotion(std::span<const EpochPairs> views, double noise)
{
    double atRest = HUGE_VAL;
    for (const EpochPairs& view : views)
        atRest = std::min(atRest, Misfit(view, {}, {}, noise));

    const XYZPosition byRanges = WayByRanges(views.front());
    const std::vector<XYZPosition> ways = PossibleWays(views, byRanges);
    std::vector<double> misfits;
    for (const XYZPosition& way : ways) {
        double& misfit = misfits.emplace_back(HUGE_VAL);
        for (const EpochPairs& view : views)
            misfit =
                std::min({misfit, Misfit(view, {}, way, noise), Misfit(view, way * -1, {}, noise)});
    }
    if (ways.empty())
        return {.way = byRanges};
    const auto best = std::ranges::min_element(misfits);
    if (atRest < *best + tuning::MoveEvidence) {
        const XYZPosition& likeliest = ways[std::size_t(best - misfits.begin())];
        return {.isKnown = atRest <= *best || likeliest.Length() <= tuning::SamePlace};
    }

    std::vector<XYZPosition> likely;
    for (std::size_t i = 0; i < ways.size(); ++i)
        if (misfits[i] < *best + tuning::WayEvidence)
            likely.push_back(ways[i]);
    const bool isExplained =
        *best < tuning::LargestMeanMisfit * double(CountChanges(views.front()));
    // Of several that are left, the shortest, unless it was carried: far away, a receiver may pass
    // for one that wasn't set up yet.
    const bool isCarried = byRanges.Length() > tuning::RoughRanges;
    const auto distance = [&](const XYZPosition& way) {
        return (isCarried ? way - byRanges : way).Length();
    };
    return {std::ranges::min(likely, {}, distance), likely.size() == 1 && isExplained};
}

} // namespace mostrane

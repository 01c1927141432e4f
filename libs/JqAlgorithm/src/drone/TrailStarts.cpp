#include "drone/TrailStarts.h"

#include <algorithm>
#include <climits>
#include <functional>

namespace JqAlgorithm {
namespace {

struct Rough {
    double score = 0;
    int lead = 0;
    double clock = NAN;
};

/// Those that are nearly as good as the best one, but not alike.
template <class Apart>
std::vector<Rough> BestOf(std::vector<Rough> all, std::size_t count, const Apart& areApart)
{
    std::ranges::sort(all, std::greater(), &Rough::score);
    constexpr double Nearly = 0.6;
    std::vector<Rough> best;
    for (const Rough& each : all)
        if (best.size() < count && each.score >= Nearly * all.front().score &&
            std::ranges::all_of(best, [&](const Rough& other) { return areApart(each, other); }))
            best.push_back(each);
    return best;
}

std::vector<Rough> ByPlaces(const FlightMoments& moments)
{
    constexpr std::size_t Quick = 1'000'000; // looks at a photo's exposure
    constexpr double Reach = 25;             // metres
    const auto& photos = moments.photos;
    const int lowest = moments.first - photos.back().number,
              highest = moments.last - photos.front().number;
    const std::size_t step = photos.size() * std::size_t(highest - lowest + 1) / Quick | 1;
    std::vector<FlightMoments::Photo> placed;
    for (std::size_t i = 0; i < photos.size(); i += step)
        if (photos[i].HasPlace())
            placed.push_back(photos[i]);
    std::vector<Rough> found;
    for (int lead = lowest; lead <= highest && !placed.empty(); ++lead) {
        double score = 0;
        for (const auto& photo : placed)
            if (const auto* exposure = moments.Find(photo, lead)) {
                const double distance = std::abs(exposure->place - photo.place);
                score += distance < Reach ? 1 - distance / Reach : 0;
            }
        if (score > 0)
            found.push_back({score, lead});
    }
    return BestOf(std::move(found), 3, [](const Rough& one, const Rough& other) {
        return std::abs(one.lead - other.lead) > 3;
    });
}

/// For each clock: how many photos have an exposure then, and how often the numbers must run on.
std::vector<Rough> ByTimes(const FlightMoments& moments)
{
    constexpr double Quick = 1'000'000; // looks for a photo's exposure
    constexpr double LeastStep = 0.5, MostSteps = 20'000, Reach = 0.8;
    constexpr double Fits = 4, RunsOn = 8;
    using Photo = FlightMoments::Photo;
    std::vector<std::pair<double, int>> exposures; // times and numbers
    for (const auto& ofLens : moments.exposures)
        for (std::size_t number = 0; number < ofLens.size(); ++number)
            if (ofLens[number].line)
                exposures.emplace_back(ofLens[number].time, int(number));
    std::ranges::sort(exposures);
    const double begin = exposures.front().first - Reach, end = exposures.back().first + Reach;
    const double step = std::max(LeastStep, (end - begin) / MostSteps);

    std::vector<Photo> timed, some;
    std::ranges::copy_if(moments.photos, std::back_inserter(timed), &Photo::HasTime);
    std::ranges::stable_sort(timed, {}, &Photo::time);
    const auto every = std::size_t(double(timed.size()) * (end - begin) / step / Quick) | 1;
    for (std::size_t i = 0; i < timed.size(); i += every)
        some.push_back(timed[i]);

    std::vector<Rough> found;
    double clock = -INFINITY;
    for (auto first = some.begin(); first != some.end(); clock += step) {
        clock = std::max(clock, first->time - end); // before, nobody took any during the flight
        Rough rough{.clock = clock};
        int least = INT_MIN, most = INT_MAX; // the lead of a run
        int length = 0, longest = 0;
        for (auto photo = first; photo != some.end() && photo->time - clock <= end; ++photo) {
            const double time = photo->time - clock;
            const auto from = std::ranges::lower_bound(exposures, std::pair(time - Reach, 0));
            auto to = from;
            while (to != exposures.end() && to->first <= time + Reach)
                ++to;
            if (to == from)
                continue;
            const int low = from->second - photo->number, high = to[-1].second - photo->number;
            const bool runsOn = high < least || low > most;
            least = runsOn ? low : std::max(least, low);
            most = runsOn ? high : std::min(most, high);
            rough.score += runsOn ? Fits - RunsOn : Fits;
            length = runsOn ? 1 : length + 1;
            if (length > longest) {
                longest = length;
                rough.lead = least;
            }
        }
        if (longest > 0)
            found.push_back(rough);
        while (first != some.end() && first->time - clock - step < begin)
            ++first;
    }
    // Regular exposures fit with many clocks that are close together, and so may another flight's.
    std::vector<Rough> best;
    for (const auto& [apart, count] : {std::pair(2 * LeastStep, 6), std::pair(60., 20)})
        for (const Rough& rough : BestOf(found, count, [&](const Rough&one, const Rough&other) {
                 return std::abs(one.clock - other.clock) >= apart;
             }))
            if (std::ranges::count(best, rough.clock, &Rough::clock) == 0)
                best.push_back(rough);
    return best;
}

} // namespace

std::vector<PhotoTrail> RoughTrails(const FlightMoments& moments)
{
    std::vector<PhotoTrail> trails;
    const auto add = [&](const Rough& rough) {
        trails.emplace_back(moments.photos.size(), rough.lead, rough.clock);
    };
    std::ranges::for_each(ByPlaces(moments), add);
    std::ranges::for_each(ByTimes(moments), add);
    for (const int lead : {moments.first - moments.photos.front().number,
                           moments.last - moments.photos.back().number})
        {
            add({.lead = lead});
            trails.back().Learn(moments, 0.5); // most flights are complete
        }
    return trails;
}

} // namespace JqAlgorithm

#include "drone/TrailStarts.h"

#include <algorithm>
#include <functional>
#include <random>

namespace JqAlgorithm {
namespace {

struct Start {
    double agreement = 0;
    int lead = 0;
    double clock = NAN;

    bool IsNear(const Start& other) const
    {
        constexpr int Leads = 3;
        constexpr double Seconds = 60; // farther off, it may be another flight's
        return std::abs(lead - other.lead) <= Leads && !(std::abs(clock - other.clock) > Seconds);
    }
};

/// How many of these photos lie near the exposures that are so many numbers ahead, and, for each
/// clock, how many more say that it was right.
std::vector<Start> StartsOf(const FlightMoments& moments,
                            const std::vector<FlightMoments::Photo>& photos, int lead)
{
    constexpr double Reach = 25, Alike = 1.2; // metres, seconds
    double near = 0;
    std::vector<double> clocks;
    for (const auto& photo : photos)
        if (const auto* exposure = moments.Find(photo, lead)) {
            if (const double distance = std::abs(exposure->place - photo.place); distance < Reach)
                near += 1 - std::sqrt(distance / Reach);
            if (photo.HasTime())
                clocks.push_back(photo.time - exposure->time);
        }
    if (clocks.empty())
        return {{near, lead}};
    std::ranges::sort(clocks);
    std::vector<Start> starts;
    for (auto first = clocks.begin(); first != clocks.end();) {
        auto end = std::ranges::upper_bound(first, clocks.end(), *first + Alike);
        for (auto next = first, last = end; next != last;
             ++next) // one that begins later holds more
            if (const auto ofNext = std::ranges::upper_bound(end, clocks.end(), *next + Alike);
                ofNext - next > end - first) {
                first = next;
                end = ofNext;
            }
        starts.push_back({near + double(end - first), lead, (*first + end[-1]) / 2});
        first = end;
    }
    return starts;
}

} // namespace

std::vector<PhotoTrail> RoughTrails(const FlightMoments& moments)
{
    constexpr std::size_t Quick = 1'000'000; // looks at a photo's exposure
    constexpr std::size_t Most = 12, Few = 30;
    constexpr double Nearly = 0.5, Half = 0.5;
    const int lowest = moments.first - moments.photos.back().number,
              highest = moments.last - moments.photos.front().number;
    std::vector<FlightMoments::Photo> some;
    std::ranges::sample(moments.photos, std::back_inserter(some),
                        std::ptrdiff_t(std::max(Few, Quick / std::size_t(highest - lowest + 1))),
                        std::minstd_rand());
    double most = 0;
    std::vector<Start> all, best;
    for (int lead = lowest; lead <= highest; ++lead)
        for (const Start& start : StartsOf(moments, some, lead))
            if (start.agreement > Nearly * most) {
                all.push_back(start);
                most = std::max(most, start.agreement);
            }
    std::ranges::sort(all, std::greater(), &Start::agreement);
    for (const Start& start : all)
        if (best.size() < Most &&
            std::ranges::none_of(best, [&](const Start& other) { return start.IsNear(other); }))
            best.push_back(start);

    std::vector<PhotoTrail> trails;
    for (const Start& start : best)
        trails.emplace_back(moments.photos.size(), start.lead, start.clock);
    for (const int lead : {moments.first - moments.photos.front().number,
                           moments.last - moments.photos.back().number}) {
        trails.emplace_back(moments.photos.size(), lead);
        trails.back().Learn(moments, Half); // also of a clock that was set in flight
        trails.back().places = {};
    }
    return trails;
}

} // namespace JqAlgorithm

#include "drone/TrailStarts.h"

#include <algorithm>
#include <functional>
#include <random>

namespace JqAlgorithm {
namespace {

/// How many of these photos lie near the exposures that are so many numbers ahead, and how many
/// say that one clock was right.
double Agreement(const FlightMoments& moments, const std::vector<FlightMoments::Photo>& photos,
                 int lead)
{
    constexpr double Reach = 25, Alike = 1.2; // metres, seconds
    double near = 0;
    std::vector<double> clocks;
    for (const auto& photo : photos)
        if (const auto* exposure = moments.Find(photo, lead)) {
            if (const double distance = std::abs(exposure->place - photo.place); distance < Reach)
                near += 1 - distance / Reach;
            if (photo.HasTime())
                clocks.push_back(photo.time - exposure->time);
        }
    std::ranges::sort(clocks);
    std::ptrdiff_t alike = 0;
    for (auto last = clocks.begin(), first = last; last != clocks.end(); ++last) {
        while (*last - *first > Alike)
            ++first;
        alike = std::max(alike, last - first + 1);
    }
    return near + double(alike);
}

} // namespace

std::vector<PhotoTrail> RoughTrails(const FlightMoments& moments)
{
    constexpr std::size_t Quick = 1'000'000; // looks at a photo's exposure
    constexpr std::size_t Most = 12, Few = 30;
    constexpr double Half = 0.5; // of the photos have their own exposures: most are complete
    constexpr int Apart = 3;
    const int lowest = moments.first - moments.photos.back().number,
              highest = moments.last - moments.photos.front().number;
    std::vector<FlightMoments::Photo> some;
    std::ranges::sample(moments.photos, std::back_inserter(some),
                        std::ptrdiff_t(std::max(Few, Quick / std::size_t(highest - lowest + 1))),
                        std::minstd_rand());
    std::vector<std::pair<double, int>> leads;
    for (int lead = lowest; lead <= highest; ++lead)
        leads.emplace_back(Agreement(moments, some, lead), lead);
    std::ranges::sort(leads, std::greater());

    std::vector<int> starts;
    for (const auto& [agreement, lead] : leads)
        if (starts.size() < Most && agreement > 0 &&
            std::ranges::all_of(starts, [&](int other) { return std::abs(other - lead) > Apart; }))
            starts.push_back(lead);
    starts.push_back(moments.first - moments.photos.front().number);
    starts.push_back(moments.last - moments.photos.back().number);
    std::vector<PhotoTrail> trails;
    for (const int lead : starts) {
        trails.emplace_back(moments.photos.size(), lead);
        trails.back().Learn(moments, Half);
        trails.back().places = {}; // which may be those of neighbours
    }
    return trails;
}

} // namespace JqAlgorithm

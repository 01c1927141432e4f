#include "drone/ClockErrors.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

/// Of so many seconds, those that hold most.
double MiddleOfFullestSpan(const std::vector<double>& sorted, double width)
{
    double middle = NAN;
    std::ptrdiff_t most = 0;
    for (auto last = sorted.begin(), first = last; last != sorted.end(); ++last) {
        while (*last - *first > width)
            ++first;
        if (last - first >= most) {
            most = last - first + 1;
            middle = (*first + *last) / 2;
        }
    }
    return middle;
}

} // namespace

void ClockErrors::Learn(const std::vector<PhotoMatch>& matches)
{
    if (isWorthless)
        return;
    constexpr double Other = 3; // seconds
    constexpr std::size_t Enough = 3;
    std::vector<double> clocks;
    for (const auto& [photo, exposure] : matches)
        if (const double clock = photo->time - exposure->time; std::isfinite(clock))
            clocks.push_back(clock);
    std::ranges::sort(clocks);
    LearnUsual(clocks);
    std::erase_if(clocks, [this](double clock) { return std::abs(clock - ahead) < Other; });
    laterAhead = clocks.size() < Enough ? NAN : MiddleOfFullestSpan(clocks, 1 + blur);
}

void ClockErrors::LearnUsual(const std::vector<double>& sorted)
{
    constexpr std::size_t Enough = 200;
    constexpr double Odd = 1e-4;
    double least = INFINITY;
    ClockErrors likeliest;
    for (const double blurred : {0.05, 0.1, 0.2, 0.4, 0.6, 0.8}) {
        const double middle = MiddleOfFullestSpan(sorted, 1 + blurred);
        for (int step = -3; step <= 3; ++step) {
            const ClockErrors guess{.ahead = middle + step * blurred / 8, .blur = blurred};
            double cost = 0;
            for (std::size_t i = 0; i < sorted.size(); i += sorted.size() / Enough | 1)
                cost -= std::log(Odd + guess.Density(sorted[i] - guess.ahead));
            if (cost < least) {
                least = cost;
                likeliest = guess;
            }
        }
    }
    *this = likeliest;
}

double ClockErrors::Density(double off) const
{
    constexpr double Edge = 0.05, PerSecond = 10, Most = 2;
    const double inside = (1 + blur) / 2 - std::abs(off);
    return inside > 0             ? std::clamp(inside / blur, Edge, 1.)
           : std::abs(off) < Most ? Edge * std::exp(PerSecond * inside)
                                  : 0;
}

double ClockErrors::Cost(double others) const
{
    constexpr double Set = 1e-5, Worthless = 1e-5, OtherDrone = 0.01; // of all flights
    if (std::isnan(ahead))
        return -std::log(Worthless);
    // It comes from the satellites, whose time is 18 s ahead of that of half-hour zones.
    constexpr double Zone = 1800, Leap = 18.5, UsuallyWithin = 1.5, Alike = 0.3; // seconds
    const double ofZone = std::remainder(ahead + Leap, Zone) / UsuallyWithin,
                 ofOthers = (ahead - others) / Alike;
    double cost = std::log1p(ofZone * ofZone);
    if (!std::isnan(laterAhead))
        cost -= std::log(Set);
    if (!std::isnan(others))
        cost -= std::log(OtherDrone + std::exp(-ofOthers * ofOthers / 2));
    return cost;
}

} // namespace JqAlgorithm

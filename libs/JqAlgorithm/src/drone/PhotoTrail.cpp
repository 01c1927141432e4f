#include "drone/PhotoTrail.h"

#include "OrderStatistics.h"
#include "drone/PhotoWays.h"

namespace JqAlgorithm {
namespace {

constexpr double AmidStrangers = 1e-4; // lies a flight's own photo

/// The leads that a trail has, and some more: those of the next few lost shots.
std::pair<int, int> LeadsAround(const PhotoTrail& trail)
{
    constexpr int Margin = 6, Most = 100;
    std::vector<double> known;
    for (std::size_t i = 0; i < trail.leads.size(); ++i)
        if (trail.isOwn[i])
            known.push_back(trail.leads[i]);
    if (known.empty())
        known.push_back(trail.leads.front());
    const int usual = int(MedianOf(known));
    const auto [least, most] = std::ranges::minmax(known);
    return {std::max(int(least), usual - Most) - Margin,
            std::min(int(most), usual + Most) + Margin};
}

/// Among other flights' photos, the numbers don't tell where this one's end.
double AtEnds(const PhotoTrail& trail, const FlightMoments& moments)
{
    double likelihood = 1;
    if (!moments.AreItsOwn())
        for (const int end : {moments.first, moments.last}) {
            bool isThere = false;
            for (std::size_t i = 0; i < trail.leads.size() && !isThere; ++i)
                isThere = trail.isOwn[i] && moments.photos[i].number + trail.leads[i] == end;
            likelihood *= isThere ? 1 : PhotoWays::Deleted;
        }
    return likelihood;
}

} // namespace

void PhotoTrail::Learn(const FlightMoments& moments)
{
    std::vector<PhotoMatch> matches;
    for (std::size_t i = 0; i < leads.size(); ++i)
        if (const auto* exposure = moments.Find(moments.photos[i], leads[i]);
            exposure && isOwn[i] &&
            !(std::abs(exposure->place - moments.photos[i].place) > MostDistanceFromOwnPlace))
            matches.push_back({&moments.photos[i], exposure});
    clock.Learn(matches);
    places.Learn(matches, moments.usualSpeed);
}

void PhotoTrail::Follow(const FlightMoments& moments, double most)
{
    if (!moments.AreItsOwn())
        clock.laterAhead = NAN; // it may be another flight's
    PhotoWays ways(moments, clock, places, LeadsAround(*this));
    isOwn.assign(isOwn.size(), false);
    cost = clock.Cost(moments.others.clock) + places.Cost(moments.usualSpeed);
    const auto take = [&](std::size_t i, auto all, auto own) {
        const auto best = std::ranges::max_element(all) - all.begin();
        leads[i] = ways.Lowest() + int(best);
        isOwn[i] = 2 * own[best] > all[best];
    };
    cost -= ways.Follow(take, cost - most);
    cost -= std::log(AtEnds(*this, moments));
}

std::vector<double> PhotoTrail::DoubtsAbout(const PhotoTrail& other,
                                            const FlightMoments& moments) const
{
    std::vector<double> doubts(other.isOwn.begin(), other.isOwn.end());
    PhotoWays ways(moments, clock, places, LeadsAround(*this));
    ways.Follow([&](std::size_t i, auto all, auto own) {
        const auto& photo = moments.photos[i];
        const auto* chosen = other.isOwn[i] ? moments.Find(photo, other.leads[i]) : nullptr;
        double right = 0;
        for (std::size_t k = 0; k < own.size(); ++k) {
            const int lead = ways.Lowest() + int(k);
            const auto* exposure = moments.Find(photo, lead);
            if (!chosen)
                right += all[k] - own[k];
            else if (exposure && exposure->IsAt(*chosen)) {
                right += own[k];
                // Another flight's hardly fits in.
                if (!moments.AreItsOwn() && isOwn[i] && lead == leads[i])
                    right += (1 - AmidStrangers) * (all[k] - own[k]);
            }
        }
        doubts[i] = chosen && places.IsOdd(photo, *chosen) ? 1 : 1 - right;
    });
    return doubts;
}

} // namespace JqAlgorithm

#include "drone/TrailStarts.h"

#include "drone/SomeOf.h"

#include <algorithm>
#include <functional>

namespace JqAlgorithm {
namespace {

using Photo = FlightMoments::Photo;

/// So many that all looks together don't take long.
std::vector<Photo> SomeToLookAt(const std::vector<Photo>& photos, std::size_t looksAtEach)
{
    constexpr std::size_t Few = 30, Quick = 1'000'000;
    return SomeOf(photos, std::max(Few, Quick / looksAtEach));
}

struct Guess {
    double agreement; // of photos
    double value;     // a lead or a clock
};

/// The best ones, so far apart that each leads elsewhere.
std::vector<double> BestOf(std::vector<Guess> guesses, std::size_t most, double apart)
{
    std::ranges::stable_sort(guesses, std::greater(), &Guess::agreement);
    std::vector<double> best;
    for (const Guess& guess : guesses)
        if (best.size() < most && guess.agreement > 0 &&
            std::ranges::none_of(
                best, [&](double other) { return std::abs(other - guess.value) < apart; }))
            best.push_back(guess.value);
    return best;
}

/// On which most photos lie near the exposures that one lead gives them: on a route that is flown
/// twice, and on a line to and fro, several do.
std::vector<PhotoTrail> TrailsByLead(const FlightMoments& moments)
{
    constexpr double Reach = 25, Apart = 3; // metres, leads
    constexpr std::size_t Most = 4;
    const int lowest = moments.first - moments.photos.back().number,
              highest = moments.last - moments.photos.front().number;
    const auto some = SomeToLookAt(moments.photos, std::size_t(highest - lowest + 1));
    std::vector<Guess> leads;
    for (int lead = lowest; lead <= highest; ++lead) {
        double near = 0;
        for (const Photo& photo : some)
            if (const auto* exposure = moments.Find(photo, lead))
                if (const double distance = std::abs(exposure->place - photo.place);
                    distance < Reach)
                    near += 1 - std::sqrt(distance / Reach);
        leads.push_back({near, double(lead)});
    }
    std::vector<PhotoTrail> trails;
    for (const double lead : BestOf(std::move(leads), Most, Apart))
        trails.emplace_back(moments.photos.size(), int(lead));
    return trails;
}

/// Exposures in the order of their times.
class Timeline {
public:
    explicit Timeline(const FlightMoments& moments)
    {
        for (const auto& ofLens : moments.exposures)
            for (std::size_t number = 0; number < ofLens.size(); ++number)
                if (ofLens[number].line)
                    m_moments.push_back({ofLens[number].time, int(number)});
        std::ranges::sort(m_moments, {}, &Moment::time);
    }
    struct Moment {
        double time;
        int number;
    };
    const std::vector<Moment>& Moments() const { return m_moments; }
    bool Has(double time) const
    {
        return time > m_moments.front().time - Reach && time < m_moments.back().time + Reach;
    }
    /// Quick for times in their order.
    const Moment& Nearest(double time) const
    {
        while (m_next < m_moments.size() && m_moments[m_next].time < time)
            ++m_next;
        while (m_next > 0 && m_moments[m_next - 1].time >= time)
            --m_next;
        const bool isBefore =
            m_next == m_moments.size() ||
            (m_next > 0 && time - m_moments[m_next - 1].time < m_moments[m_next].time - time);
        return m_moments[m_next - isBefore];
    }

    /// One at an exposure, less for a time between two.
    double NearnessOf(double time) const
    {
        return std::max(0., 1 - std::norm((Nearest(time).time - time) / Reach));
    }

private:
    static constexpr double Reach = 0.9; // seconds
    std::vector<Moment> m_moments;
    mutable std::size_t m_next = 0; // behind the last time that was sought
};

/// Those by which most photos were taken at an exposure, whatever their numbers say.
std::vector<double> ClocksOf(const FlightMoments& moments, const Timeline& timeline)
{
    constexpr double Apart = 0.6;                              // seconds
    constexpr std::size_t Most = 12, Least = 2, Long = 20'000; // photos, on all trails together
    std::vector<Photo> timed;
    std::ranges::copy_if(moments.photos, std::back_inserter(timed), &Photo::HasTime);
    if (timed.empty())
        return {};
    const std::size_t enough = std::clamp(Long / timed.size(), Least, Most);
    std::vector<Guess> clocks;
    for (const Photo& photo : SomeOf(timed, enough))
        for (const auto& exposure : timeline.Moments())
            for (const double late : {-Apart / 2, 0., Apart / 2}) // its time has whole seconds
                clocks.push_back({0, photo.time - exposure.time + late});
    const auto some = SomeToLookAt(timed, clocks.size());
    for (const Photo& photo : some)
        for (auto& [agreement, ahead] : clocks) {
            const double time = photo.time - ahead;
            agreement += timeline.Has(time)            ? timeline.NearnessOf(time)
                         : moments.IsDuringRival(time) ? 1
                                                       : 0;
        }
    return BestOf(std::move(clocks), enough, Apart);
}

PhotoTrail TrailByTime(const FlightMoments& moments, const Timeline& timeline, double clock)
{
    PhotoTrail trail(moments.photos.size(), 0, clock);
    for (std::size_t i = 0; i < trail.leads.size(); ++i) {
        const double time = moments.photos[i].time - clock;
        trail.isOwn[i] = timeline.Has(time);
        if (trail.isOwn[i])
            trail.leads[i] = timeline.Nearest(time).number - moments.photos[i].number;
    }
    return trail;
}

/// As if no photo were missing before the first one, or behind the last.
std::vector<PhotoTrail> TrailsByNumber(const FlightMoments& moments)
{
    std::vector<PhotoTrail> trails;
    for (const int lead : {moments.first - moments.photos.front().number,
                           moments.last - moments.photos.back().number}) {
        trails.emplace_back(moments.photos.size(), lead);
        trails.back().Learn(moments);
    }
    return trails;
}

} // namespace

std::vector<PhotoTrail> RoughTrails(const FlightMoments& moments)
{
    std::vector<PhotoTrail> trails = TrailsByNumber(moments);
    std::ranges::move(TrailsByLead(moments), std::back_inserter(trails));
    const Timeline timeline(moments);
    for (const double clock : ClocksOf(moments, timeline))
        trails.push_back(TrailByTime(moments, timeline, clock));
    return trails;
}

} // namespace JqAlgorithm

#include "drone/TrailSearch.h"

#include "drone/TrailStarts.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <ranges>
#include <utility>

namespace JqAlgorithm {
namespace {

constexpr double Doubt = 3e-5;   // the most that may speak for other exposures
constexpr double Hopeless = 100; // by cost

bool AreAlike(const PhotoTrail& one, const PhotoTrail& other)
{
    for (std::size_t i = 0; i < one.leads.size(); ++i)
        if (one.isOwn[i] != other.isOwn[i] || (one.isOwn[i] && one.leads[i] != other.leads[i]))
            return false;
    return true;
}

/// Lenses and copies say the same, which counts once.
bool AreOfOneShot(const NumberedPhoto& one, const NumberedPhoto& other)
{
    constexpr double Same = 1, Near = 25; // seconds, metres
    return one.lens == other.lens && !(std::abs(one.takenAt - other.takenAt) > Same) &&
           !(DistanceFromOwnPlace(one.record.latitude, one.record.longitude, other.record) > Near);
}

class TrailSearch {
public:
    explicit TrailSearch(const FlightMoments& moments) : m_moments(moments) {}
    const PhotoTrail& Run()
    {
        for (const PhotoTrail& start : RoughTrails(m_moments))
            Add(start);
        if (m_moments.AreItsOwn()) {
            PhotoTrail other = Best();
            other.clock = {.isWorthless = true};
            Add(other);
        }
        LookAround();
        return Best();
    }
    /// For each photo, how likely it was taken elsewhere than the best trail says.
    std::vector<double> Doubts() const
    {
        constexpr double Nothing = 20; // by cost
        std::vector<double> doubts(m_moments.photos.size(), 0);
        double all = 0;
        for (const PhotoTrail& trail : m_found) {
            const double weight = std::exp(Best().cost - trail.cost);
            all += weight;
            if (trail.cost > Best().cost + Nothing)
                continue;
            const auto ofTrail = trail.DoubtsAbout(Best(), m_moments);
            for (std::size_t i = 0; i < doubts.size(); ++i)
                doubts[i] += weight * ofTrail[i];
        }
        for (double& doubt : doubts)
            doubt /= all;
        return doubts;
    }

private:
    const PhotoTrail& Best() const { return m_found.front(); }

    /// Follows a trail until its exposures and errors agree.
    void Add(PhotoTrail trail)
    {
        constexpr int Enough = 6;
        for (int pass = 0; pass < Enough; ++pass) {
            const PhotoTrail before = trail;
            const double most =
                m_found.empty() ? INFINITY : Best().cost + Hopeless + CostOfSpread(trail);
            trail.Follow(m_moments, most);
            if (trail.cost > most)
                return;
            if (pass > 0 && AreAlike(trail, before))
                break; // even if that is the best one, whose errors these may improve
            if (!m_found.empty() && trail.cost >= Best().cost && AreAlike(trail, Best()))
                return;
            trail.Learn(m_moments);
        }
        const auto known = std::ranges::find_if(
            m_found, [&](const PhotoTrail& other) { return AreAlike(other, trail); });
        if (known == m_found.end())
            m_found.push_back(std::move(trail));
        else if (trail.cost < known->cost)
            *known = std::move(trail);
        std::iter_swap(m_found.begin(), std::ranges::min_element(m_found, {}, &PhotoTrail::cost));
    }

    /// By which a trail may still become likelier when its errors are learned.
    double CostOfSpread(const PhotoTrail& trail) const
    {
        const auto placed =
            std::ranges::count_if(m_moments.photos, &FlightMoments::Photo::HasPlace);
        return 2 * double(placed) * std::log(trail.places.spread / LeastSpread);
    }

    /// Tries what is nearly as the best ones.
    void LookAround()
    {
        constexpr int Enough = 6;
        constexpr double Near = 20; // by cost
        std::vector<PhotoTrail> known;
        for (int i = 0; i < Enough; ++i) {
            const auto next = std::ranges::find_if(m_found, [&](const PhotoTrail& trail) {
                return trail.cost < Best().cost + Near &&
                       std::ranges::none_of(
                           known, [&](const PhotoTrail& other) { return AreAlike(other, trail); });
            });
            if (next == m_found.end())
                break;
            known.push_back(*next);
            LookAround(known.back());
        }
    }

    void LookAround(const PhotoTrail& trail)
    {
        if (std::ranges::none_of(m_moments.photos, [](const FlightMoments::Photo& photo) {
                return photo.HasPlace() || photo.HasTime();
            }))
            return; // their numbers have told all
        const std::size_t count = m_moments.photos.size();
        PhotoTrail plain(count, trail.leads[count / 2]); // as if nothing was lost
        plain.isOwn = trail.isOwn;
        plain.Learn(m_moments);
        Add(plain);
        constexpr std::size_t Long = 2000;
        const std::size_t parts = count < Long ? 4 : 2;
        std::vector<std::size_t> own; // the flight's, among others'
        for (std::size_t i = 0; i < count; ++i)
            if (trail.isOwn[i])
                own.push_back(i);
        for (const int by : {-2, -1, 1, 2})
            for (std::size_t part = 0; part < parts && !own.empty(); ++part) { // all, or the last
                PhotoTrail other = trail;
                for (std::size_t i = own[part * own.size() / parts]; i < count; ++i)
                    other.leads[i] += by;
                other.Learn(m_moments);
                Add(other);
            }
    }

    const FlightMoments& m_moments;
    std::vector<PhotoTrail> m_found; // the likeliest first
};

/// By its numbers, when photos have the exposures from the first line to the last: a shift would
/// take a lost photo and a lost line at once. Nothing when a time speaks against it.
std::optional<PhotoTrail> TrailOfWholeFlight(const FlightMoments& moments)
{
    constexpr double Off = 1.2; // seconds
    const auto& photos = moments.photos;
    const int lead = moments.first - photos.front().number;
    const bool mayRunOn = lead == 0 || photos.front().number > moments.last;
    if (!moments.AreItsOwn() || !mayRunOn || photos.back().number + lead != moments.last)
        return std::nullopt;
    PhotoTrail trail(photos.size(), lead);
    trail.Learn(moments);
    const bool isOff = std::ranges::any_of(photos, [&](const auto& photo) {
        const auto* exposure = moments.Find(photo, lead);
        return exposure && std::abs(photo.time - exposure->time - trail.clock.ahead) > Off;
    });
    return isOff ? std::nullopt : std::optional(std::move(trail));
}

/// Whether numbers and times, which tell the same, outweigh places that aren't exact, or single odd
/// ones: a drone that seldom renews them seems to lose shots and lines. But places may tell of a
/// shift, or a gap between lines of a lost one.
bool IsSure(const PhotoTrail& whole, const PhotoTrail& likeliest, const FlightMoments& moments)
{
    constexpr double Exact = 0.3, Alike = 0.9; // metres; a shift fits at least nearly as well
    constexpr double Early = -0.3;             // seconds; no drone knows where it will be
    constexpr int Few = 2;                     // late places look like many lost shots and lines
    const auto& leads = likeliest.leads;
    const auto& places = likeliest.places;
    const int steps = std::inner_product(leads.begin() + 1, leads.end(), leads.begin(), 0,
                                         std::plus{}, std::not_equal_to{});
    const bool isShift =
        leads != whole.leads && steps <= Few && Alike * places.spread < whole.places.spread;
    return !isShift && whole.places.lag > Early &&
           (places.spread > Exact || AreAlike(whole, likeliest)) &&
           std::ranges::all_of(moments.photos, &FlightMoments::Photo::HasTime) &&
           std::ranges::none_of(moments.exposures | std::views::join,
                                [](const auto& exposure) { return exposure.lostNext > 1; });
}

} // namespace

PhotoExposures FindExposures(std::span<const JqDomain::DjiMrkExposure> exposures,
                             const std::vector<NumberedPhoto>& photos, OtherFlights others)
{
    PhotoExposures found;
    if (photos.empty() || exposures.empty())
        return found;
    std::vector<NumberedPhoto> shots;
    std::vector<std::size_t> shotOf;
    for (const NumberedPhoto& photo : photos) {
        const auto shot = std::find_if(shots.rbegin(), shots.rend(), [&](const auto& other) {
            return other.number != photo.number || AreOfOneShot(other, photo);
        });
        const bool isNew = shot == shots.rend() || shot->number != photo.number;
        shotOf.push_back(isNew ? shots.size() : shots.rend() - shot - 1);
        if (isNew)
            shots.push_back(photo);
    }
    const FlightMoments moments(exposures, shots, std::move(others));
    TrailSearch search(moments);
    const PhotoTrail& likeliest = search.Run();
    const std::optional<PhotoTrail> whole = TrailOfWholeFlight(moments);
    const bool isSure = whole && IsSure(*whole, likeliest, moments);
    const PhotoTrail& trail = isSure ? *whole : likeliest;
    const std::vector<double> doubts =
        isSure ? std::vector<double>(moments.photos.size()) : search.Doubts();
    found.clock = trail.clock.ahead;
    for (const std::size_t i : shotOf) {
        const auto& photo = moments.photos[i];
        const auto* exposure = trail.isOwn[i] ? moments.Find(photo, trail.leads[i]) : nullptr;
        const auto* numbered = whole ? moments.Find(photo, whole->leads[i]) : exposure;
        const bool isByNumber =
            exposure == numbered || (exposure && numbered && exposure->IsAt(*numbered));
        found.photos.push_back({.exposure = exposure ? exposure->line : nullptr,
                                .isClear = isByNumber && doubts[i] < Doubt});
    }
    return found;
}

} // namespace JqAlgorithm

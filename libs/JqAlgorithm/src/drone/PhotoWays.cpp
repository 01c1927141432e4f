#include "drone/PhotoWays.h"

#include <algorithm>
#include <numeric>
#include <ranges>

namespace JqAlgorithm {

// How often this happens.
struct PhotoWays::Card {
    double share;       // of all cards
    double lostShots;   // the camera saved no photo, and its numbers run on
    double extraPhotos; // have no line, and the lines' numbers run on
};
const std::array<PhotoWays::Card, 2> PhotoWays::Cards{{{0.999, 1e-4, 1e-6}, {0.001, 0.02, 5e-3}}};

namespace {

constexpr double NextLostShot = 0.4;
constexpr double LostLastLines = 1e-5; // or first ones
constexpr double Foreign = 1e-8;       // and yet it has the number of one of the flight's
constexpr double SameNumber = 0.1;     // another photo has it, and is the flight's

/// Makes the sum one, and returns what it was.
double Normalise(std::span<double> row)
{
    const double sum = std::accumulate(row.begin(), row.end(), 0.);
    for (double& each : row)
        each /= sum;
    return sum;
}

/// From each lead to the next ones.
template <class Leads>
void Raise(Leads&& leads, double lostShots)
{
    std::ranges::range_value_t<Leads> lost{};
    for (auto& each : leads) {
        const auto before = each;
        each = (1 - lostShots) * before + lost;
        lost = NextLostShot * lost + (1 - NextLostShot) * lostShots * before;
    }
}

} // namespace

PhotoWays::PhotoWays(const FlightMoments& moments, const ClockErrors& clock,
                     const PlaceErrors& places, std::pair<int, int> leads)
    : m_moments(moments), m_photos(moments.photos), m_likelihoods(moments, clock, places),
      m_lowest(leads.first), m_count(leads.second - leads.first + 1),
      m_first(std::ranges::lower_bound(m_photos, moments.first - leads.second, {}, &Photo::number) -
              m_photos.begin()),
      m_end(std::ranges::upper_bound(m_photos, moments.last - leads.first, {}, &Photo::number) -
            m_photos.begin()),
      m_drift(places.drift, places.spread * places.spread), m_leads(m_count)
{
}

std::span<PhotoWays::State> PhotoWays::StatesOf(std::size_t photo)
{
    const std::size_t count = m_count * Cards.size();
    return std::span(m_states).subspan((photo - m_first) * count, count);
}

double PhotoWays::Follow(const Take& take, double least)
{
    double logarithm = 0;
    for (std::size_t i = 0; i < m_photos.size(); ++i) {
        m_strangers.push_back(m_likelihoods.OfStranger(m_photos[i]));
        if (i < m_first || i >= m_end) // by their numbers, far from all exposures
            logarithm += std::log(m_strangers.back());
    }
    if (m_first == m_end)
        return -INFINITY;
    logarithm += GoOn(least - logarithm);
    return logarithm < least ? -INFINITY : logarithm + GoBack(take);
}

double PhotoWays::AtEnd(int missing) const
{
    return !m_moments.AreItsOwn() || missing == 0 ? 1 : missing > 0 ? Deleted : LostLastLines;
}

bool PhotoWays::HasNextNumber(std::size_t photo) const
{
    return photo > m_first && m_photos[photo].number != m_photos[photo - 1].number;
}

std::vector<double> PhotoWays::Begin() const
{
    std::vector<double> states;
    for (const Card& card : Cards)
        for (std::size_t k = 0; k < m_count; ++k) {
            const int missing = m_photos[0].number + m_lowest + int(k) - m_moments.first;
            states.push_back(card.share * (m_first > 0 ? 1 : AtEnd(missing)));
        }
    return states;
}

double PhotoWays::GoOn(double least)
{
    double logarithm = 0;
    std::vector<double> chances = Begin(), before, extras;
    std::vector<PhotoLikelihoods::OfLead> leadsBefore;
    m_states.reserve((m_end - m_first) * chances.size());
    for (std::size_t i = m_first; i < m_end && logarithm >= least; ++i) {
        before = chances;
        leadsBefore = m_leads;
        if (HasNextNumber(i))
            LoseShots(chances);
        m_states.resize(m_states.size() + chances.size());
        Weigh(i);
        const auto states = StatesOf(i);
        extras.assign(m_count, 0);
        for (std::size_t s = 0, k = 0; s < states.size(); ++s, k = NextLead(k)) {
            State& state = states[s];
            const double fromNext = state.extra > 0 ? state.extra * before[s + 1] : 0;
            state.own = chances[s] * m_leads[k].own;
            chances[s] = chances[s] * state.all + fromNext;
            extras[k] += fromNext;
        }
        if (!m_drift.IsNone())
            LowerDrifts(leadsBefore, chances, extras);
        const double sum = Normalise(chances);
        double told = 0;
        for (std::size_t s = 0, k = 0; s < states.size(); ++s, k = NextLead(k)) {
            states[s].until = chances[s];
            states[s].own /= sum;
            told += states[s].own * m_leads[k].told;
        }
        for (auto& lead : m_leads)
            lead.drift *= m_drift.Memory();
        m_drift.GoOn(told);
        logarithm += std::log(sum);
    }
    return logarithm;
}

/// What is known of a way's drift goes along with it.
void PhotoWays::LoseShots(Row states)
{
    std::vector<PlaneOffset> drifts(m_count), ofCard(m_count);
    std::vector<double> chances(m_count);
    for (std::size_t first = 0; const Card& card : Cards) {
        const Row leads = states.subspan(first, m_count);
        first += m_count;
        if (m_drift.IsNone()) {
            Raise(leads, card.lostShots);
            continue;
        }
        for (std::size_t k = 0; k < m_count; ++k)
            ofCard[k] = leads[k] * m_leads[k].drift;
        Raise(leads, card.lostShots);
        Raise(ofCard, card.lostShots);
        for (std::size_t k = 0; k < m_count; ++k) {
            drifts[k] += ofCard[k];
            chances[k] += leads[k];
        }
    }
    for (std::size_t k = 0; k < m_count; ++k)
        if (chances[k] > 0)
            m_leads[k].drift = drifts[k] / chances[k];
}

/// So it does where a photo has no line. `extras`: that part of the states.
void PhotoWays::LowerDrifts(std::span<const PhotoLikelihoods::OfLead> before, Row states,
                            Row extras)
{
    for (std::size_t k = 0; k + 1 < m_count; ++k) {
        double chance = 0;
        for (std::size_t s = k; s < states.size(); s += m_count)
            chance += states[s];
        if (extras[k] > 0)
            m_leads[k].drift += extras[k] / chance * (before[k + 1].drift - m_leads[k].drift);
    }
}

void PhotoWays::Weigh(std::size_t photo)
{
    m_likelihoods.Weigh(m_photos[photo], m_lowest, m_drift, m_leads);
    const Photo& taken = m_photos[photo];
    const int next = HasNextNumber(photo) ? m_photos[photo - 1].number + 1 : taken.number + 1;
    const double stranger = LetStranger(photo) * m_strangers[photo];
    const auto states = StatesOf(photo);
    for (std::size_t k = 0; k < m_count; ++k) {
        const int lead = m_lowest + int(k), number = taken.number + lead;
        const bool isNearFlight =
            number >= m_moments.first && number < std::ssize(m_moments.exposures[taken.lens]);
        const double other = isNearFlight ? stranger : m_strangers[photo];
        const double beside =
            isNearFlight ? m_leads[k].beside * LostAmong(taken.lens, number - 1, number + 1) : 0;
        const double lost =
            next <= taken.number && k + 1 < m_count
                ? LostAmong(taken.lens, next + lead, std::max(taken.number, next + 1) + lead)
                : 0;
        for (std::size_t s = k; const Card& card : Cards) {
            // Or the exposure left no photo, and this one's own line beside it is missing.
            states[s].all = m_leads[k].taken + other + card.lostShots * card.extraPhotos * beside;
            // Or one had no line that was deleted before it.
            states[s].extra =
                card.extraPhotos * lost * (next < taken.number ? states[s].all : m_leads[k].beside);
            s += m_count;
        }
    }
}

/// How much likelier than elsewhere a line is missing behind one of these.
double PhotoWays::LostAmong(int lens, int first, int end) const
{
    const auto& exposures = m_moments.exposures[lens];
    double most = 0;
    for (int number = std::max(first, 0); number < std::min(end, int(exposures.size())); ++number)
        if (exposures[number].line)
            most = std::max(most, exposures[number].lostNext);
    return most > 0 ? most : 1;
}

/// How often a photo that isn't the flight's has the number of one of its exposures.
double PhotoWays::LetStranger(std::size_t photo) const
{
    const auto isLike = [&](std::size_t other) {
        return other < m_photos.size() && m_photos[other].number == m_photos[photo].number &&
               m_photos[other].lens == m_photos[photo].lens;
    };
    return !m_moments.AreItsOwn()                   ? 1
           : isLike(photo - 1) || isLike(photo + 1) ? SameNumber
                                                    : Foreign;
}

double PhotoWays::GoBack(const Take& take)
{
    std::vector<double> behind(m_count * Cards.size(), 1), after, all, own;
    const auto chanceOf = [&](std::span<const State> states) {
        double chance = 0;
        for (std::size_t s = 0; s < states.size(); ++s)
            chance += states[s].until * behind[s];
        return chance;
    };
    if (m_end == m_photos.size())
        for (std::size_t s = 0; s < behind.size(); ++s)
            behind[s] =
                AtEnd(m_moments.last - m_photos.back().number - m_lowest - int(s % m_count));
    const double logarithm = std::log(chanceOf(StatesOf(m_end - 1)));
    for (std::size_t i = m_end; i-- > m_first;) {
        const auto states = StatesOf(i);
        const double sum = chanceOf(states);
        all.assign(m_count, 0);
        own.assign(m_count, 0);
        for (std::size_t s = 0, k = 0; s < behind.size(); ++s, k = NextLead(k)) {
            const double likely = behind[s] / sum;
            all[k] += states[s].until * likely;
            own[k] += states[s].own * likely;
        }
        take(i, all, own);

        after = behind;
        for (std::size_t s = 0; s < behind.size(); ++s)
            behind[s] *= states[s].all;
        if (HasNextNumber(i)) {
            for (std::size_t first = 0; const Card& card : Cards) {
                Raise(Row(behind).subspan(first, m_count) | std::views::reverse, card.lostShots);
                first += m_count;
            }
            for (std::size_t s = 1; s < behind.size(); ++s)
                behind[s] += states[s - 1].extra * after[s - 1];
        }
        Normalise(behind);
    }
    return logarithm;
}

} // namespace JqAlgorithm

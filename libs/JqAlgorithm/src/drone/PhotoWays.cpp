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
      m_drift(places.drift, places.spread * places.spread), m_leads(m_count),
      m_all(m_photos.size(), m_count * Cards.size()),
      m_extra(m_photos.size(), m_count * Cards.size()),
      m_own(m_photos.size(), m_count * Cards.size()),
      m_until(m_photos.size(), m_count * Cards.size())
{
}

double PhotoWays::Follow(const Take& take)
{
    double logarithm = 0;
    for (std::size_t i = 0; i < m_photos.size(); ++i) {
        m_strangers.push_back(m_likelihoods.OfStranger(m_photos[i]));
        if (i < m_first || i >= m_end) // by their numbers, far from all exposures
            logarithm += std::log(m_strangers.back());
    }
    return m_first < m_end ? logarithm + GoOn() + GoBack(take) : -INFINITY;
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

double PhotoWays::GoOn()
{
    double logarithm = 0;
    std::vector<double> states = Begin(), extras(m_count);
    for (std::size_t i = m_first; i < m_end; ++i) {
        const std::vector<double> before = states;
        const auto leadsBefore = m_leads;
        if (HasNextNumber(i))
            LoseShots(states);
        Weigh(i);
        const Row all = m_all[i], extra = m_extra[i], own = m_own[i];
        std::ranges::fill(extras, 0);
        for (std::size_t s = 0; s < states.size(); ++s) {
            const double fromNext = extra[s] > 0 ? extra[s] * before[s + 1] : 0;
            own[s] = states[s] * m_leads[s % m_count].own;
            states[s] = states[s] * all[s] + fromNext;
            extras[s % m_count] += fromNext;
        }
        if (!m_drift.IsNone())
            LowerDrifts(leadsBefore, states, extras);
        const double sum = Normalise(states);
        double told = 0;
        for (std::size_t s = 0; s < states.size(); ++s) {
            own[s] /= sum;
            told += own[s] * m_leads[s % m_count].told;
        }
        for (auto& lead : m_leads)
            lead.drift *= m_drift.Memory();
        m_drift.GoOn(told);
        logarithm += std::log(sum);
        std::ranges::copy(states, m_until[i].begin());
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
    const Row all = m_all[photo], extra = m_extra[photo];
    for (std::size_t k = 0; k < m_count; ++k) {
        const int lead = m_lowest + int(k);
        const double lost =
            next <= taken.number && k + 1 < m_count
                ? LostAmong(taken.lens, next + lead, std::max(taken.number, next + 1) + lead)
                : 0;
        for (std::size_t s = k; const Card& card : Cards) {
            all[s] = m_leads[k].taken + OfOther(card, photo, k);
            // Or one had no line that was deleted before it.
            extra[s] = card.extraPhotos * lost * (next < taken.number ? all[s] : m_leads[k].beside);
            s += m_count;
        }
    }
}

/// How much likelier than elsewhere a line is missing behind one of these.
double PhotoWays::LostAmong(int lens, int first, int end) const
{
    double most = 0;
    for (int number = first; number < end; ++number)
        if (const auto* exposure = m_moments.Find({.number = number, .lens = lens}, 0))
            most = std::max(most, exposure->lostNext);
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

/// How likely this photo wasn't taken at the exposure that the numbers give it.
double PhotoWays::OfOther(const Card& card, std::size_t photo, std::size_t lead) const
{
    const int lens = m_photos[photo].lens, number = m_photos[photo].number + m_lowest + int(lead);
    if (number < m_moments.first || number >= std::ssize(m_moments.exposures[lens]))
        return m_strangers[photo];
    // That one left no photo, and the photo's own line beside it is missing.
    const double often =
        card.lostShots * card.extraPhotos * LostAmong(lens, number - 1, number + 1);
    return often * m_leads[lead].beside + LetStranger(photo) * m_strangers[photo];
}

double PhotoWays::GoBack(const Take& take)
{
    std::vector<double> behind(m_count * Cards.size(), 1), all(m_count), own(m_count);
    if (m_end == m_photos.size())
        for (std::size_t s = 0; s < behind.size(); ++s)
            behind[s] =
                AtEnd(m_moments.last - m_photos.back().number - m_lowest - int(s % m_count));
    const Row last = m_until[m_end - 1];
    const double logarithm =
        std::log(std::inner_product(last.begin(), last.end(), behind.begin(), 0.));
    for (std::size_t i = m_end; i-- > m_first;) {
        const Row until = m_until[i], ownUntil = m_own[i];
        const double sum = std::inner_product(until.begin(), until.end(), behind.begin(), 0.);
        std::ranges::fill(all, 0);
        std::ranges::fill(own, 0);
        for (std::size_t s = 0; s < behind.size(); ++s) {
            all[s % m_count] += until[s] * behind[s] / sum;
            own[s % m_count] += ownUntil[s] * behind[s] / sum;
        }
        take(i, all, own);

        const std::vector<double> after = behind;
        std::ranges::transform(behind, m_all[i], behind.begin(), std::multiplies());
        if (HasNextNumber(i)) {
            for (std::size_t first = 0; const Card& card : Cards) {
                Raise(Row(behind).subspan(first, m_count) | std::views::reverse, card.lostShots);
                first += m_count;
            }
            for (std::size_t s = 1; s < behind.size(); ++s)
                behind[s] += m_extra[i][s - 1] * after[s - 1];
        }
        Normalise(behind);
    }
    return logarithm;
}

} // namespace JqAlgorithm

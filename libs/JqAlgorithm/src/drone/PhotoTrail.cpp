#include "drone/PhotoTrail.h"

#include "OrderStatistics.h"
#include "drone/PhotoLikelihoods.h"

#include <functional>
#include <ranges>

namespace JqAlgorithm {
namespace {

using Photo = FlightMoments::Photo;
using Row = std::span<double>; // by lead

// How often this happens.
struct Card {
    double share;       // of all cards
    double lostShots;   // the camera saved no photo, and its numbers run on
    double extraPhotos; // have no line, and the lines' numbers run on
};
constexpr Card Cards[] = {{0.99, 1e-4, 1e-6}, {0.01, 0.02, 5e-3}};
constexpr double NextLostShot = 0.4;
constexpr double Deleted = 1. / 60;    // just so many photos at an end of the flight
constexpr double LostLastLines = 1e-4; // or first ones
constexpr double AmidStrangers = 1e-4; // lies a flight's own photo

/// For each photo a row.
class Rows {
public:
    Rows(std::size_t photos, std::size_t leads) : m_leads(leads), m_values(photos * leads) {}
    Row operator[](std::size_t photo)
    {
        return std::span(m_values).subspan(photo * m_leads, m_leads);
    }

private:
    std::size_t m_leads;
    std::vector<double> m_values;
};

/// Makes the sum one, and returns what it was.
double Normalise(Row row)
{
    const double sum = std::accumulate(row.begin(), row.end(), 0.);
    for (double& each : row)
        each /= sum;
    return sum;
}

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

/// Weighs all ways of photos along the exposures: from each photo to the next, a lost shot raises
/// the lead, and a photo without a line lowers it. How often that happens is the card's affair, so
/// that each row has the leads of all kinds of cards, one kind after the other.
class Ways {
public:
    Ways(const FlightMoments& moments, bool areItsOwn, const PhotoTrail& trail,
         std::pair<int, int> leads)
        : m_moments(moments), m_photos(moments.photos), m_areItsOwn(areItsOwn),
          m_likelihoods(moments, trail.clock, trail.places, areItsOwn), m_lowest(leads.first),
          m_count(leads.second - leads.first + 1),
          m_first(
              std::ranges::lower_bound(m_photos, moments.first - leads.second, {}, &Photo::number) -
              m_photos.begin()),
          m_end(std::ranges::upper_bound(m_photos, moments.last - leads.first, {}, &Photo::number) -
                m_photos.begin()),
          m_all(m_photos.size(), m_count), m_own(m_photos.size(), m_count * std::size(Cards)),
          m_until(m_photos.size(), m_count * std::size(Cards))
    {
    }

    /// How likely all photos are, as a logarithm. For each, `take` gets the chances of its leads,
    /// in all and for the case that it was taken at that exposure.
    template <class Take>
    double Follow(const Take& take)
    {
        double logarithm = 0;
        for (std::size_t i = 0; i < m_photos.size(); ++i) {
            m_strangers.push_back(m_likelihoods.OfStranger(m_photos[i]));
            if (i < m_first || i >= m_end) // by their numbers, far from all exposures
                logarithm += std::log(m_strangers.back());
        }
        if (m_first >= m_end)
            return -INFINITY;
        return logarithm + GoOn() + GoBack(take);
    }
    int Lowest() const { return m_lowest; }
    /// Among other flights' photos, the numbers don't tell where this one's end.
    double AtEnds(const PhotoTrail& trail) const
    {
        double likelihood = 1;
        for (const int end : {m_moments.first, m_moments.last}) {
            bool isThere = m_areItsOwn;
            for (std::size_t i = 0; i < m_photos.size() && !isThere; ++i)
                isThere = trail.isOwn[i] && m_photos[i].number + trail.leads[i] == end;
            likelihood *= isThere ? 1 : Deleted;
        }
        return likelihood;
    }

private:
    double AtEnd(int missing) const
    {
        return !m_areItsOwn || missing == 0 ? 1 : missing > 0 ? Deleted : LostLastLines;
    }
    bool HasNextNumber(std::size_t i) const
    {
        return i > m_first && m_photos[i].number != m_photos[i - 1].number;
    }
    /// How likely this photo is if it has no line. Or one had none that was deleted before it.
    double OfExtra(std::size_t i, std::size_t k)
    {
        const bool isGone = m_photos[i].number > m_photos[i - 1].number + 1;
        return isGone ? m_all[i][k] : m_strangers[i];
    }
    template <class Leads>
    static void LoseShots(Leads&& leads, double often)
    {
        double lost = 0;
        for (double& each : leads) {
            const double before = each;
            each = (1 - often) * before + lost;
            lost = NextLostShot * lost + (1 - NextLostShot) * often * before;
        }
    }

    double GoOn()
    {
        double logarithm = 0;
        std::vector<double> row, ofOwn(m_count), before;
        for (const Card& card : Cards)
            for (std::size_t k = 0; k < m_count; ++k)
                row.push_back(card.share * (m_first > 0 ? 1
                                                        : AtEnd(m_photos[0].number + m_lowest +
                                                                int(k) - m_moments.first)));
        for (std::size_t i = m_first; i < m_end; ++i) {
            const Row all = m_all[i], own = m_own[i];
            m_likelihoods.Get(m_photos[i], m_lowest, all, ofOwn);
            before = row;
            for (std::size_t first = 0; const Card& card : Cards) {
                const Row leads = Row(row).subspan(first, m_count);
                if (HasNextNumber(i))
                    LoseShots(leads, card.lostShots);
                for (std::size_t k = 0; k < m_count; ++k) {
                    own[first + k] = leads[k] * ofOwn[k];
                    leads[k] *= all[k];
                    if (HasNextNumber(i) && k + 1 < m_count)
                        leads[k] += card.extraPhotos * before[first + k + 1] * OfExtra(i, k);
                }
                first += m_count;
            }
            const double sum = Normalise(row);
            for (double& each : own)
                each /= sum;
            logarithm += std::log(sum);
            std::ranges::copy(row, m_until[i].begin());
        }
        return logarithm;
    }

    template <class Take>
    double GoBack(const Take& take)
    {
        std::vector<double> behind, before, all(m_count), own(m_count);
        for (std::size_t s = 0; s < m_count * std::size(Cards); ++s)
            behind.push_back(
                m_end < m_photos.size()
                    ? 1
                    : AtEnd(m_moments.last - m_photos.back().number - m_lowest - int(s % m_count)));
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
            take(i, Row(all), Row(own));

            before = behind;
            for (std::size_t first = 0; const Card& card : Cards) {
                const Row leads = Row(behind).subspan(first, m_count);
                std::ranges::transform(leads, m_all[i], leads.begin(), std::multiplies());
                if (HasNextNumber(i)) {
                    LoseShots(leads | std::views::reverse, card.lostShots);
                    for (std::size_t k = 1; k < m_count; ++k)
                        leads[k] += card.extraPhotos * before[first + k - 1] * OfExtra(i, k - 1);
                }
                first += m_count;
            }
            Normalise(behind);
        }
        return logarithm;
    }

    const FlightMoments& m_moments;
    const std::vector<Photo>& m_photos;
    const bool m_areItsOwn;
    const PhotoLikelihoods m_likelihoods;
    const int m_lowest;               // lead
    const std::size_t m_count;        // of leads
    const std::size_t m_first, m_end; // photos whose numbers lie near the exposures'
    std::vector<double> m_strangers;  // how likely each photo is as one
    Rows m_all, m_own, m_until;
};

} // namespace

void PhotoTrail::Learn(const FlightMoments& moments, double share)
{
    std::vector<PhotoMatch> matches;
    for (std::size_t i = 0; i < leads.size(); ++i)
        if (const auto* exposure = moments.Find(moments.photos[i], leads[i]);
            exposure && isOwn[i] &&
            !(std::abs(exposure->place - moments.photos[i].place) > MostDistanceFromOwnPlace))
            matches.push_back({&moments.photos[i], exposure});
    clock.Learn(matches);
    places.Learn(matches, share);
}

void PhotoTrail::Follow(const FlightMoments& moments, bool areItsOwn)
{
    if (!areItsOwn)
        clock.laterAhead = NAN; // it may be another flight's
    Ways ways(moments, areItsOwn, *this, LeadsAround(*this));
    isOwn.assign(isOwn.size(), false);
    const double logarithm = ways.Follow([&](std::size_t i, Row all, Row own) {
        const auto best = std::ranges::max_element(all) - all.begin();
        leads[i] = ways.Lowest() + int(best);
        isOwn[i] = 2 * own[best] > all[best];
    }) + std::log(ways.AtEnds(*this));
    const auto placed = std::ranges::count_if(moments.photos, &Photo::HasPlace);
    // Errors count as against none, and whatever is wide fits easily.
    cost = clock.Cost() + places.Cost(moments.usualSpeed) - logarithm +
           2 * places.weight * double(placed) * std::log(places.spread / PlaceErrors::LeastSpread);
}

std::vector<double> PhotoTrail::DoubtsAbout(const PhotoTrail& other, const FlightMoments& moments,
                                            bool areItsOwn) const
{
    std::vector<double> doubts(other.isOwn.begin(), other.isOwn.end());
    Ways ways(moments, areItsOwn, *this, LeadsAround(*this));
    ways.Follow([&](std::size_t i, Row all, Row own) {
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
                if (!areItsOwn && isOwn[i] && lead == leads[i]) // another flight's hardly fits in
                    right += (1 - AmidStrangers) * (all[k] - own[k]);
            }
        }
        doubts[i] = chosen && places.IsOdd(photo, *chosen) ? 1 : 1 - right;
    });
    return doubts;
}

} // namespace JqAlgorithm

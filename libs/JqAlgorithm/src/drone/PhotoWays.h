#pragma once

#include "drone/PhotoLikelihoods.h"

#include <functional>

namespace JqAlgorithm {

/// Weighs all ways of photos along the exposures: from each photo to the next, a lost shot raises
/// the lead, and a photo without a line lowers it. How often that happens is the card's affair, so
/// that a state is a lead and a kind of card.
class PhotoWays {
public:
    static constexpr double Deleted = 1. / 60; ///< are just so many photos at an end of the flight

    /// `leads`: the lowest and the highest. The moments must outlive this.
    PhotoWays(const FlightMoments& moments, const ClockErrors& clock, const PlaceErrors& places,
              std::pair<int, int> leads);

    using Row = std::span<double>;
    using Take = std::function<void(std::size_t photo, Row all, Row own)>;
    /// How likely all photos are, as a logarithm. For each, `take` gets the chances of its leads,
    /// in all and for the case that it was taken at that exposure. Gives up on what is less likely
    /// than `least`.
    double Follow(const Take& take, double least = -INFINITY);
    int Lowest() const { return m_lowest; }

private:
    struct State {
        double all = 0, extra = 0; ///< how likely the photo is, and if it has no line
        double until = 0, own = 0; ///< the chance by it and all before, and if it was taken there
    };
    struct Card;
    static const std::array<Card, 2> Cards;
    using Photo = FlightMoments::Photo;

    std::span<State> StatesOf(std::size_t photo);
    /// The states go through all leads for each kind of card.
    std::size_t NextLead(std::size_t lead) const { return lead + 1 < m_count ? lead + 1 : 0; }
    double AtEnd(int missing) const;
    bool HasNextNumber(std::size_t photo) const;
    std::vector<double> Begin() const;
    double GoOn(double least);
    void LoseShots(Row states);
    void LowerDrifts(std::span<const PhotoLikelihoods::OfLead> before, Row states, Row extras);
    void Weigh(std::size_t photo);
    double LetStranger(std::size_t photo) const;
    double LostAmong(int lens, int first, int end) const;
    double GoBack(const Take& take);

    const FlightMoments& m_moments;
    const std::vector<Photo>& m_photos;
    const PhotoLikelihoods m_likelihoods;
    const int m_lowest;               // lead
    const std::size_t m_count;        // of leads
    const std::size_t m_first, m_end; // photos whose numbers lie near the exposures'
    std::vector<double> m_strangers;  // how likely each photo is as one
    DriftFilter m_drift;
    std::vector<PhotoLikelihoods::OfLead> m_leads; // of the present photo
    std::vector<State> m_states;                   // of all photos from the first one on
};

} // namespace JqAlgorithm

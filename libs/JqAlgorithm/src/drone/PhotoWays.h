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
    /// in all and for the case that it was taken at that exposure.
    double Follow(const Take& take);
    int Lowest() const { return m_lowest; }

private:
    /// For each photo a row.
    class Rows {
    public:
        Rows(std::size_t photos, std::size_t width) : m_width(width), m_values(photos * width) {}
        Row operator[](std::size_t photo)
        {
            return std::span(m_values).subspan(photo * m_width, m_width);
        }

    private:
        std::size_t m_width;
        std::vector<double> m_values;
    };
    struct Card;
    static const std::array<Card, 2> Cards;
    using Photo = FlightMoments::Photo;

    double AtEnd(int missing) const;
    bool HasNextNumber(std::size_t photo) const;
    std::vector<double> Begin() const;
    double GoOn();
    void LoseShots(Row states);
    void LowerDrifts(std::span<const PhotoLikelihoods::OfLead> before, Row states, Row extras);
    void Weigh(std::size_t photo);
    double LetStranger(std::size_t photo) const;
    double OfOther(const Card& card, std::size_t photo, std::size_t lead) const;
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
    Rows m_all, m_extra;                           // how likely it is, and if it has no line
    Rows m_own, m_until;                           // the states' chances by it and all before
};

} // namespace JqAlgorithm

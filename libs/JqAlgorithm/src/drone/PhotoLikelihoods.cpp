#include "drone/PhotoLikelihoods.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

// How often this happens.
constexpr double Stranger = 0.3; // among several flights' photos
constexpr double AtOnce = 1e-3;  // another flight's photo was taken during this one
constexpr double LostLine = 0.4; // after one that isn't there either
constexpr double OddTime = 1e-7;
constexpr double OddAmongStrangers = 1e-3; // and yet the flight's own, of odd places and times
constexpr double BesideFlights = 0.01;     // another flight's photo was taken when none flew

constexpr double TimeBetween = 0.3; // a photo was taken at any time between two others

} // namespace

PhotoLikelihoods::PhotoLikelihoods(const FlightMoments& moments, const ClockErrors& clock,
                                   const PlaceErrors& places)
    : m_moments(moments), m_clock(clock), m_places(places),
      m_reach(std::max(10., moments.usualStep))
{
    for (std::size_t lens = 0; lens < m_expected.size(); ++lens)
        for (const auto& exposure : moments.exposures[lens]) {
            m_expected[lens].push_back({.drone = places.Expect(exposure),
                                        .time = exposure.time + clock.ahead,
                                        .hasLine = exposure.line != nullptr});
        }
}

double PhotoLikelihoods::OfLost(const Photo& photo) const
{
    return LostLine * (photo.HasTime() ? TimeBetween : 1) *
           (photo.HasPlace() ? PlaceErrors::DensityWithin(m_reach) : 1);
}

double PhotoLikelihoods::OfLostBeside(const Photo& photo, const Expected& expected) const
{
    constexpr double Seconds = 10;
    const auto near = [](double square) { return 1 / ((1 + square) * (1 + square)); };
    const double late = std::norm((photo.time - expected.time) / Seconds),
                 off = std::norm((photo.place - expected.drone.place) / m_reach);
    return OfLost(photo) * (std::isfinite(late) ? near(late) : 1) *
           (std::isfinite(off) ? near(off) : 1);
}

double PhotoLikelihoods::OfStranger(const Photo& photo) const
{
    if (m_moments.AreItsOwn())
        return OfLost(photo);
    constexpr double Apart = 200; // metres
    const double place = photo.HasPlace() ? PlaceErrors::DensityWithin(Apart) : 1;
    const double time = photo.time - m_clock.ahead;
    return place * Stranger * (m_moments.flown.Has(time) ? AtOnce : 1) *
           (std::isnan(time) || m_moments.IsDuringRival(time) ? 1 : BesideFlights);
}

void PhotoLikelihoods::Weigh(const Photo& photo, int lowest, const DriftFilter& filter,
                             std::span<OfLead> leads) const
{
    const auto& expected = m_expected[photo.lens];
    for (int number = photo.number + lowest; OfLead & lead : leads) {
        const bool isWithin =
            number >= m_moments.first && number <= m_moments.last && number < std::ssize(expected);
        lead.told = 0;
        lead.taken = isWithin ? OfExposure(photo, expected[number], filter, lead) : 0;
        lead.own = isWithin && expected[number].hasLine ? lead.taken : 0;
        lead.beside = isWithin ? OfLostBeside(photo, expected[number]) : 0;
        ++number;
    }
}

double PhotoLikelihoods::OfExposure(const Photo& photo, const Expected& expected,
                                    const DriftFilter& filter, OfLead& lead) const
{
    double likelihood = (m_moments.AreItsOwn() ? 1 : 1 - Stranger) *
                        (photo.HasTime() ? OfTime(photo.time - expected.time) : 1);
    const PlaneOffset surprise = expected.drone.place - photo.place - lead.drift;
    if (const double square = std::norm(surprise); std::isfinite(square)) {
        const auto [usual, late, odd] =
            m_places.DensitiesOf(square, expected.drone, filter.Variance());
        likelihood *= usual + late + odd * (m_moments.AreItsOwn() ? 1 : OddAmongStrangers);
        lead.told = usual / (usual + late + odd);
        lead.drift += filter.Gain() * lead.told * surprise;
    }
    return likelihood;
}

double PhotoLikelihoods::OfTime(double late) const
{
    constexpr double WhenSet = 0.5;
    if (std::isnan(late)) // with this clock
        return m_moments.AreItsOwn() ? TimeBetween : 1;
    const double likelihood =
        OddTime * (m_moments.AreItsOwn() ? 1 : OddAmongStrangers) + m_clock.Density(late);
    return std::isnan(m_clock.laterAhead)
               ? likelihood
               : likelihood + WhenSet * m_clock.Density(late + m_clock.ahead - m_clock.laterAhead);
}

} // namespace JqAlgorithm

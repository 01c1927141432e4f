#include "drone/PhotoLikelihoods.h"

#include <algorithm>

namespace JqAlgorithm {
namespace {

// How often this happens.
constexpr double Stranger = 0.3; // among several flights' photos
constexpr double AtOnce = 1e-3;  // another flight's photo was taken during this one
constexpr double LostLine = 0.4; // after one that isn't there either
constexpr double Foreign = 1e-6; // and yet it has the number of one of the flight's
constexpr double OddTime = 1e-7;
constexpr double OddAmongStrangers = 1e-3; // and yet the flight's own, of odd places and times

constexpr double TimeBetween = 0.3; // a photo was taken at any time between two others

} // namespace

PhotoLikelihoods::PhotoLikelihoods(const FlightMoments& moments, const ClockErrors& clock,
                                   const PlaceErrors& places, bool areItsOwn)
    : m_moments(moments), m_clock(clock), m_places(places), m_areItsOwn(areItsOwn),
      m_elsewhere(places.DensityWithin(areItsOwn ? std::max(10., moments.usualStep) : 200))
{
    constexpr double BetweenFlights = 30; // seconds
    for (std::size_t lens = 0; lens < m_expected.size(); ++lens)
        for (const auto& exposure : moments.exposures[lens]) {
            const double time = exposure.time + clock.ahead;
            m_expected[lens].push_back(
                {places.Expect(exposure), time, exposure.velocityError, exposure.line != nullptr});
            if (exposure.line) {
                m_begin = std::min(m_begin, time - BetweenFlights);
                m_end = std::max(m_end, time + BetweenFlights);
            }
        }
}

double PhotoLikelihoods::OfStranger(const Photo& photo) const
{
    const bool isAtOnce = photo.time > m_begin && photo.time < m_end;
    return (photo.HasPlace() ? m_elsewhere : 1) *
           (m_areItsOwn ? LostLine * (photo.HasTime() ? TimeBetween : 1)
                        : Stranger * (isAtOnce ? AtOnce : 1));
}

void PhotoLikelihoods::Get(const Photo& photo, int lowest, std::span<double> all,
                           std::span<double> own) const
{
    const auto& expected = m_expected[photo.lens];
    const double stranger = OfStranger(photo);
    for (std::size_t k = 0; k < all.size(); ++k) {
        const int number = photo.number + lowest + int(k);
        const bool isWithin =
            number >= m_moments.first && number <= m_moments.last && number < std::ssize(expected);
        const double taken = isWithin ? OfExposure(photo, expected[number]) : 0;
        own[k] = isWithin && expected[number].hasLine ? taken : 0;
        all[k] = taken + (m_areItsOwn && isWithin ? Foreign : 1) * stranger;
    }
}

double PhotoLikelihoods::OfExposure(const Photo& photo, const Expected& expected) const
{
    double likelihood = (m_areItsOwn ? 1 : 1 - Stranger) *
                        (photo.HasTime() ? OfTime(photo.time - expected.time) : 1);
    if (const double square = std::norm(expected.place - photo.place); std::isfinite(square)) {
        const auto [usual, late, odd] = m_places.DensitiesOf(square, expected.velocityError);
        likelihood *= usual + late + odd * (m_areItsOwn ? 1 : OddAmongStrangers);
    }
    return likelihood;
}

double PhotoLikelihoods::OfTime(double late) const
{
    constexpr double WhenSet = 0.5;
    if (std::isnan(late)) // with this clock
        return m_areItsOwn ? TimeBetween : 1;
    const double likelihood =
        OddTime * (m_areItsOwn ? 1 : OddAmongStrangers) + m_clock.Density(late);
    return std::isnan(m_clock.laterAhead)
               ? likelihood
               : likelihood + WhenSet * m_clock.Density(late + m_clock.ahead - m_clock.laterAhead);
}

} // namespace JqAlgorithm

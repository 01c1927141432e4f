#include "drone/PlaceErrors.h"

#include "OrderStatistics.h"

#include <random>

namespace JqAlgorithm {
namespace {

// Seconds: a photo has the last place that the drone knew.
constexpr double UsualLag = 0.15;

} // namespace

void PlaceErrors::Learn(const std::vector<PhotoMatch>& matches, double share)
{
    constexpr std::size_t Enough = 200;
    constexpr std::size_t Few = 8; // photos, which don't tell how exact their places are
    std::vector<PhotoMatch> placed, some;
    std::ranges::copy_if(matches, std::back_inserter(placed), [](const PhotoMatch& match) {
        return std::isfinite(std::abs(match.exposure->place - match.photo->place));
    });
    if (placed.empty())
        return;
    // By chance: at regular intervals all may lie at the same place of their strips.
    std::ranges::sample(placed, std::back_inserter(some), std::ptrdiff_t(Enough),
                        std::minstd_rand());
    *this = {.lag = UsualLag, .weight = weight};
    spread = SpreadBy(some, share);
    if (const PlaceErrors biased = AroundMiddleOf(some, share); biased.spread < spread)
        *this = biased;
    Fit(some);
    spread = std::max(placed.size() < Few ? 3 : LeastSpread, spread);
}

/// With the bias that photos have in the middle, unless too many of them have others' exposures.
PlaceErrors PlaceErrors::AroundMiddleOf(const std::vector<PhotoMatch>& placed, double share) const
{
    std::vector<double> north, east;
    for (const auto& [photo, exposure] : placed) {
        const PlaneOffset off = Expect(*exposure) - photo->place;
        north.push_back(off.real());
        east.push_back(off.imag());
    }
    PlaceErrors biased = *this;
    biased.bias = {MedianOf(std::move(north)), MedianOf(std::move(east))};
    biased.spread = biased.SpreadBy(placed, share);
    return biased;
}

double PlaceErrors::SpreadBy(const std::vector<PhotoMatch>& placed, double share) const
{
    std::vector<double> squares;
    for (const PhotoMatch& match : placed)
        squares.push_back(SquareOff(match));
    const double usual = NthSmallest(squares, std::size_t(share * double(squares.size())));
    // Of normal errors, north and east alike.
    return std::max(LeastSpread, std::sqrt(usual / (-2 * std::log(1 - share))));
}

/// Least squares, where what looks odd hardly counts.
void PlaceErrors::Fit(const std::vector<PhotoMatch>& placed)
{
    constexpr int Enough = 12;
    constexpr double Same = 0.02, Fast = 10; // of the spread; metres a second
    for (int pass = 0; pass < Enough; ++pass) {
        PlaneOffset offsets, velocities;
        double count = 0, along = 0, ways = 0, squares = 0;
        const double variance = spread * spread;
        for (const PhotoMatch& match : placed) {
            const auto& [photo, exposure] = match;
            const double square = SquareOff(match);
            const Densities densities = DensitiesOf(square, exposure->velocityError);
            const double own = (densities.usual + densities.late * variance /
                                                      VarianceOfLate(exposure->velocityError)) /
                               densities.Sum();
            const PlaneOffset offset = exposure->place - photo->place;
            count += own;
            squares += own * square;
            offsets += own * offset;
            velocities += own * exposure->velocity;
            along += own * (std::conj(offset) * exposure->velocity).real();
            ways += own * std::norm(exposure->velocity);
        }
        if (count < 1)
            break;
        const PlaceErrors before = *this;
        spread = std::max(LeastSpread, std::sqrt(squares / (2 * count)));
        lag = (along - (std::conj(offsets) * velocities).real() / count) /
              (ways - std::norm(velocities) / count + variance / (weight * UsualLag * UsualLag));
        bias = (offsets - lag * velocities) / count;
        if (std::abs(spread - before.spread) + std::abs(bias - before.bias) +
                Fast * std::abs(lag - before.lag) <
            Same * spread)
            break;
    }
}

PlaceErrors::Densities PlaceErrors::DensitiesOf(double square, double velocityError) const
{
    constexpr double Late = 0.2, Odd = 0.001;            // of all photos
    const double far = std::clamp(20 * spread, 1., 10.); // metres
    const double variance = spread * spread, ofLate = VarianceOfLate(velocityError);
    const auto normal = [&](double ofThese) {
        constexpr double Drift = 12, Nothing = 40; // logarithms; no error drifts farther
        const double off = square / (2 * ofThese), cost = weight * off + std::max(0., off - Drift);
        return cost > Nothing        ? 0
               : ofThese == variance ? std::exp(-cost)
                                     : std::exp(-cost) * Weighed(variance / ofThese);
    };
    const double wide = 1 + square / (far * far);
    return {.usual = (1 - Late) * normal(variance),
            .late = Late * normal(ofLate),
            .odd = Odd * DensityWithin(far) / (wide * wide)};
}

bool PlaceErrors::IsOdd(const FlightMoments::Photo& photo,
                        const FlightMoments::Exposure& exposure) const
{
    const auto [usual, late, odd] =
        DensitiesOf(SquareOff({&photo, &exposure}), exposure.velocityError);
    constexpr double Hardly = 1e-4;
    return usual + late < Hardly * odd;
}

/// A bias is most likely as small as the places are exact, but may be some metres, and so a lag.
double PlaceErrors::Cost(double usualSpeed) const
{
    constexpr double UsualBias = 2, UsualSpread = 4; // metres
    const auto part = [](double value, double usual) {
        return value * value / (2 * usual * usual);
    };
    return 1.5 * std::log1p(std::norm(bias) / (spread * spread)) +
           std::log1p(std::abs(lag) * usualSpeed / spread) + part(std::abs(bias), UsualBias) +
           part(lag, UsualLag) + part(spread, UsualSpread);
}

} // namespace JqAlgorithm

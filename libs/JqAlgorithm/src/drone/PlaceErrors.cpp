#include "drone/PlaceErrors.h"

#include "OrderStatistics.h"
#include "drone/SomeOf.h"

namespace JqAlgorithm {
namespace {

// Seconds: a photo has the last place that the drone knew.
constexpr double UsualLag = 0.15;
constexpr double Half = 0.5;         // of the photos
constexpr std::size_t Telling = 200; // photos, of which each fit takes no more

} // namespace

void PlaceErrors::Learn(std::vector<PhotoMatch> matches, double usualSpeed)
{
    std::erase_if(matches, [](const PhotoMatch& match) {
        return !std::isfinite(std::abs(match.exposure->place - match.photo->place));
    });
    if (matches.empty())
        return;
    const std::vector<PhotoMatch> some = SomeOf(matches, Telling);
    double least = INFINITY;
    for (const bool isFarOff : {false, true}) {
        const PlaceErrors guess = Guess(some, isFarOff);
        for (const bool hasBias : {true, false}) { // as a lag seems on a straight flight
            PlaceErrors fitted = guess;
            fitted.photos = double(matches.size());
            if (!hasBias) {
                fitted.spread = std::max(guess.spread, std::abs(guess.bias));
                fitted.bias = {};
            }
            fitted.Fit(OffsetsAbout(guess.lag, some), hasBias);
            const Offsets offsets = OffsetsAbout(fitted.lag, some);
            fitted.Fit(offsets, hasBias);
            const double cost = fitted.photos * fitted.Misfit(offsets) + fitted.Cost(usualSpeed);
            if (cost < least) {
                least = cost;
                *this = fitted;
            }
        }
    }
    FitDrifting(OffsetsAbout(lag, matches));
}

PlaceErrors::Offsets PlaceErrors::OffsetsAbout(double lag, const std::vector<PhotoMatch>& matches)
{
    Offsets offsets;
    for (const auto& [photo, exposure] : matches) {
        offsets.push_back(exposure->Earlier(lag));
        offsets.back().place += lag * offsets.back().velocity - photo->place;
    }
    return offsets;
}

PlaceErrors PlaceErrors::Guess(const std::vector<PhotoMatch>& matches, bool isFarOff)
{
    static const std::vector<double> Usual{0, 0.05, 0.1, 0.15, 0.2, 0.25, 0.3},
        FarOff{0.4, 0.5, 0.65, 0.85, 1.1, 1.4, 1.8, 2.3, 3, 3.8, 4.8, 6};
    constexpr double Near = 0.1; // metres
    PlaceErrors best;
    double least = INFINITY;
    for (const double late : isFarOff ? FarOff : Usual)
        for (const double guessedLag : {late, -late}) {
            PlaceErrors guess{.lag = guessedLag};
            const Offsets offsets = OffsetsAbout(guessedLag, matches);
            for (const PlaneOffset guessedBias : {PlaneOffset(), guess.MiddleOf(offsets)}) {
                guess.bias = guessedBias;
                guess.spread = guess.SpreadBy(offsets, Half);
                double cost = guess.Cost(0);
                for (const Offset& offset : offsets) // also those that are farther off
                    cost += std::log1p(std::norm(guess.ErrorOf(offset)) / (Near * Near));
                if (cost < least) {
                    least = cost;
                    best = guess;
                }
            }
        }
    return best;
}

/// The bias that photos have in the middle, unless too many of them have others' exposures.
PlaneOffset PlaceErrors::MiddleOf(const Offsets& offsets) const
{
    std::vector<double> north, east;
    for (const Offset& offset : offsets) {
        const PlaneOffset error = ErrorOf(offset);
        north.push_back(error.real());
        east.push_back(error.imag());
    }
    return {MedianOf(std::move(north)), MedianOf(std::move(east))};
}

double PlaceErrors::SpreadBy(const Offsets& offsets, double share) const
{
    std::vector<double> squares;
    for (const Offset& offset : offsets)
        squares.push_back(std::norm(ErrorOf(offset)));
    const double usual = NthSmallest(squares, std::size_t(share * double(squares.size())));
    // Of normal errors, north and east alike.
    return std::max(LeastSpread, std::sqrt(usual / (-2 * std::log(1 - share))));
}

/// Least squares, where what looks odd hardly counts.
void PlaceErrors::Fit(const Offsets& offsets, bool hasBias)
{
    constexpr int Enough = 12;
    constexpr double Same = 0.02, Fast = 10; // of the spread; metres a second
    for (int pass = 0; pass < Enough; ++pass) {
        PlaneOffset places, velocities;
        double count = 0, along = 0, ways = 0, squares = 0;
        const double variance = spread * spread;
        for (const auto& offset : offsets) {
            const auto& [place, velocity, varianceOfLate, _] = offset;
            const double square = std::norm(ErrorOf(offset));
            const Densities densities = DensitiesOf(square, offset, variance);
            const double own =
                (densities.usual + densities.late * variance / (variance + varianceOfLate)) /
                densities.Sum();
            count += own;
            squares += own * square;
            places += own * place;
            velocities += own * velocity;
            along += own * (std::conj(place) * velocity).real();
            ways += own * std::norm(velocity);
        }
        if (count < 1)
            break;
        const PlaceErrors before = *this;
        spread = std::max(LeastSpread, std::sqrt(squares / (2 * count)));
        const double meant = hasBias ? 1 / count : 0;
        lag = (along - (std::conj(places) * velocities).real() * meant) /
              (ways - std::norm(velocities) * meant + variance / (UsualLag * UsualLag + lag * lag));
        bias = (places - lag * velocities) * meant;
        if (std::abs(spread - before.spread) + std::abs(bias - before.bias) +
                Fast * std::abs(lag - before.lag) <
            Same * spread)
            break;
    }
}

/// What speaks against a photo, as a logarithm.
double PlaceErrors::Misfit(const Offsets& offsets) const
{
    double cost = 0;
    for (const Offset& offset : offsets)
        cost -= std::log(DensitiesOf(std::norm(ErrorOf(offset)), offset, spread * spread).Sum());
    return cost / double(offsets.size());
}

/// From photo to photo, errors that drift hardly change: that tells the lag, and how much is drift.
void PlaceErrors::FitDrifting(const Offsets& offsets)
{
    constexpr int Enough = 2;
    constexpr double Most = 0.8; // of the photos
    const auto errorsBy = [&](const PlaceErrors& guess) {
        std::vector<PlaceDrift::Error> errors;
        for (const Offset& offset : offsets)
            errors.push_back({guess.ErrorOf(offset), offset.varianceOfLate});
        return errors;
    };
    PlaceErrors guess = *this;
    guess.spread = SpreadBy(offsets, Most); // also when half of them are exact
    double least = drift.CostOf(errorsBy(*this), spread * spread);
    const auto takeIfLikelier = [&] {
        const double cost = guess.drift.CostOf(errorsBy(guess), guess.spread * guess.spread);
        if (cost < least) {
            least = cost;
            *this = guess;
        }
    };
    for (int pass = 0; pass < Enough; ++pass) {
        guess.drift = PlaceDrift::Of(errorsBy(guess), guess.spread * guess.spread);
        if (guess.drift.share == 0)
            return;
        takeIfLikelier();
        const double lasting = guess.drift.share * guess.drift.memory;
        Offsets changes;
        for (std::size_t i = 1; i < offsets.size(); ++i)
            changes.push_back({offsets[i].place - lasting * offsets[i - 1].place,
                               offsets[i].velocity - lasting * offsets[i - 1].velocity,
                               offsets[i].varianceOfLate});
        PlaceErrors change = guess;
        change.bias *= 1 - lasting;
        change.spread = change.SpreadBy(changes, Half);
        change.Fit(SomeOf(changes, Telling), true);
        guess.lag = change.lag;
        guess.bias = {};
        guess.bias = guess.MiddleOf(offsets);
        guess.spread = guess.SpreadBy(offsets, Most);
        takeIfLikelier();
    }
}

PlaceErrors::Densities PlaceErrors::DensitiesOf(double square, const FlightMoments::Passage& drone,
                                                double variance) const
{
    constexpr double Late = 0.2, Odd = 0.001;            // of all photos
    const double far = std::clamp(20 * spread, 1., 10.); // metres
    const auto normal = [&](double ofThese) {
        constexpr double Nothing = 40; // logarithm
        const double cost = square / (2 * ofThese);
        return cost > Nothing ? 0 : std::exp(-cost) * LeastSpread * LeastSpread / ofThese;
    };
    const double wide = 1 + square / (far * far);
    const double late = drone.isKnown ? Late : 1;
    return {.usual = (1 - late) * normal(variance),
            .late = late * normal(variance + drone.varianceOfLate),
            .odd = Odd * DensityWithin(far) / (wide * wide)};
}

bool PlaceErrors::IsOdd(const FlightMoments::Photo& photo,
                        const FlightMoments::Exposure& exposure) const
{
    const auto drone = Expect(exposure);
    const auto [usual, late, odd] =
        DensitiesOf(std::norm(drone.place - photo.place), drone, spread * spread);
    constexpr double Hardly = 1e-4;
    return usual + late < Hardly * odd;
}

/// They are most likely smaller than the photos can tell, or else nearly as likely of any size up
/// to some metres.
double PlaceErrors::Cost(double usualSpeed) const
{
    constexpr double UsualBias = 2, UsualSpread = 4; // metres
    // A photo knows no later place, but the antenna may fly ahead of the camera.
    constexpr double Ahead = 0.2, Early = 0.05; // metres, seconds
    const double usualLag =
        lag < 0 ? std::min(UsualLag, std::hypot(Early, Ahead / usualSpeed)) : UsualLag;
    const auto part = [](double value, double usual) {
        return value * value / (2 * usual * usual);
    };
    constexpr double Nearly = 1.1;
    const double farOff = 3e-7 * std::exp(std::min(lag, 0.) / 0.2); // of all drones; hardly early
    const double told = spread / std::sqrt(photos);
    return Nearly * std::log1p(std::norm(bias) / (told * told)) +
           std::log1p(std::abs(lag) * usualSpeed / told) + part(std::abs(bias), UsualBias) +
           part(spread, UsualSpread) - std::log(std::exp(-part(lag, usualLag)) + farOff);
}

} // namespace JqAlgorithm

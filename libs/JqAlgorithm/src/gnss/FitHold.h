#pragma once

#include <algorithm>
#include <complex>
#include <vector>

// How known values hang on one another: docs/known-values.md.
namespace JqAlgorithm::Gnss {

/// How a point hangs on the known values of a fit.
struct FitHold {
    double leverage = 0; // the variance of what the fit gives there, by that of one known value
    bool tookPart = false;

    /// The share of an error in its known value that the residual shows; the fit follows the rest.
    double Redundancy() const { return tookPart ? std::max(0., 1 - leverage) : 1; }
};

/// What comes so near the largest error can't be told from it.
inline constexpr double DistinctError = 0.9;

/// Of so small a redundancy, 100 m show by 0.1 m.
inline constexpr double NoEffect = 1e-6;

/// What is fitted, with so many terms.
enum FitTerms {
    Shift = 1, // or a constant
    ShiftTurnAndScale = 2,
    HeightPlane = 3, // and a quadratic surface has 6
};

/// North and east in metres; or heights, without an imaginary part.
using FitValues = std::vector<std::complex<double>>;

/// At each of the places `at`, for a fit to known values at the places `fitted`.
std::vector<double> FitLeverages(const FitValues& fitted, const FitValues& at, int terms);

/// What a least-squares fit to values at these places gives there.
FitValues FittedValues(const FitValues& places, const FitValues& values, int terms);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/conversion/FitChecks.h"

#include <complex>

namespace JqAlgorithm::Gnss {

/// Of the position that a receiver finds by itself, in metres.
inline constexpr double LargestReceiverError = 30;

/// North and east in metres, or a height alone.
struct KnownValue {
    const JqDomain::Gnss::CoordinateRow* row;
    std::complex<double> known, adjusted;
    double sigma;                    // of the adjusted one
    std::complex<double> observed{}; // the same before the fit, of X and Y or of the height
    bool isTicked = true;            // otherwise it counts since the parameters lead from it
    FitHold hold{};
    double limit = 0; // how far the two may lie apart; infinite where nothing checks the known one

    std::complex<double> Difference() const { return adjusted - known; }
};

/// Known values of one kind beside the adjusted ones.
struct KnownComparison {
    const char* what;
    double knownSigma;
    std::vector<KnownValue> values{};
    std::vector<std::string> suspects{}; // the points that may have caused the differences
    double largest = 0;                  // difference of these
    bool mayBeParameters = false;        // or the parameters, as all are off together
    /// How far most of them are off, though not by their own fault: they lie on another plane, or
    /// the free network beside them.
    double away = 0;
};

/// X and Y, height, latitude and longitude, ellipsoidal height. They point to the rows.
using KnownComparisons = std::array<KnownComparison, 4>;
KnownComparisons CompareWithKnown(const JqDomain::Gnss::Project& project,
                                  std::span<const JqDomain::Gnss::CoordinateRow> rows);

} // namespace JqAlgorithm::Gnss

#pragma once

#include "gnss/conversion/FitChecks.h"

#include <complex>

namespace JqAlgorithm::Gnss {

struct KnownValue {
    const JqDomain::Gnss::CoordinateRow* row;
    std::complex<double> difference; // adjusted minus known: north and east, or the height alone
    double sigma;                    // of the adjusted one
    FitHold hold{};
    double limit = 0; // how far the two may lie apart; infinite where nothing checks the known one
};

/// Known values of one kind beside the adjusted ones.
struct KnownComparison {
    const char* what;
    double knownSigma;
    std::vector<KnownValue> values{};
    std::vector<std::string> suspects{}; // the points that may have caused the differences
    double largest = 0;                  // difference of these
};

/// X and Y, height, latitude and longitude, ellipsoidal height. They point to the rows.
std::array<KnownComparison, 4>
CompareWithKnown(const JqDomain::Gnss::Project& project,
                 std::span<const JqDomain::Gnss::CoordinateRow> rows);

} // namespace JqAlgorithm::Gnss

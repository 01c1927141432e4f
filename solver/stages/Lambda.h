#pragma once

#include "foundation/dMatrix.h"

#include <optional>
#include <span>

// Integer least squares: the LAMBDA decorrelation of de Jonge and Tiberius (1996) and the search
// of Chang, Yang and Zhou (2005). Float vectors are columns, in cycles; Q is their covariance, at
// any scale. A search gives nothing when Q is not positive definite, when there is nothing to
// search, or after 30000 steps.

namespace mostrane {

/// The two integer vectors nearest to a float one: all that the ratio test needs.
struct IntegerCandidates {
    kerv::dMatrix best, second;
    double bestDistance = 0, secondDistance = 0; // squared, in the metric of Q

    double Ratio() const { return secondDistance / (bestDistance + 1e-12); }
};

std::optional<IntegerCandidates> LambdaSolve(const kerv::dMatrix& a, const kerv::dMatrix& Q);

/// Values further than 0.3 from an integer may also be fixed to a half.
std::optional<IntegerCandidates> LambdaSolveHalfCycle(const kerv::dMatrix& a,
                                                      const kerv::dMatrix& Q);

/// Searches only the selected values. In both candidates the others hold their float values given
/// the best integers.
std::optional<IntegerCandidates> LambdaSolveSubset(const kerv::dMatrix& a, const kerv::dMatrix& Q,
                                                   std::span<const int> selected);

bool IsPositiveDefinite(const kerv::dMatrix& Q);

} // namespace mostrane

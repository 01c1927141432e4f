#pragma once

#include "stages/ARProblem.h"

namespace mostrane {

/// Resolves the ambiguities of a float solution, period by period. A period that fails the ratio
/// test gets a second try, with the position that the accepted periods give.
class CmbPeriodARSolver {
public:
    /// The solved equations must outlive this.
    CmbPeriodARSolver(double ratioThreshold, const MultiPeriodEq& equations);

    /// False when no period could be searched. May throw kerv::matrix_error.
    bool Run();

    /// That of the best period at its first try; 1 to 99.
    double ratio() const { return m_ratio; }
    /// The fixed ambiguities in time order, whole or half cycles; also those of periods that did
    /// not pass the ratio test. Of a pair of frequencies both are fixed.
    AmbRstInfoList Resolved() const;

private:
    ARProblem ResolveWithFixedPeriods(const PeriodEquations& period,
                                      std::span<const ARProblem* const> accepted) const;

    double m_threshold;
    const MultiPeriodEq& m_equations;
    double m_ratio = 1;
    std::vector<ARProblem> m_problems; // one per period of the equations
};

} // namespace mostrane

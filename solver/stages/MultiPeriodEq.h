#pragma once

#include "foundation/SolutionRecords.h"

#include <vector>

namespace mostrane {

/// The normal equations of one adjustment, with A the design matrix, P the weights and l the
/// observations less their model.
struct NormalEquations {
    explicit NormalEquations(int size = 0)
        : normal(size, size), rhs(size, 1), unweightedRhs(size, 1)
    {
    }

    kerv::dMatrix normal;        // A'PA
    kerv::dMatrix rhs;           // A'Pl
    kerv::dMatrix unweightedRhs; // A'l
};

/// Estimates with their cofactors: the common parameters, then the ambiguities in cycles. In mode
/// L1L2 all those of the first frequency come before those of the second.
struct FloatEstimate {
    int nCommon = 0;
    kerv::dMatrix x, Q;
};

/// One period of a float solution; its parameters are ordered as in FloatEstimate.
struct PeriodEquations : NormalEquations {
    using NormalEquations::NormalEquations;

    std::vector<int> ambInfoIndex; // its records in ambInfos: an ambiguity each, in mode L1L2 two
    kerv::dMatrix x0;              // the values that the observations were reduced by
    // From MultiPeriodEq::Solve; c stands for the common parameters, a for the ambiguities.
    kerv::dMatrix increment;
    kerv::dMatrix periodCross;      // -Naa⁻¹ Nac
    kerv::dMatrix periodAmbInverse; // Naa⁻¹
};

/// A float solution in which rover position and GLONASS bias rates are common to all periods and
/// every period has ambiguities of its own. These are eliminated period by period, so the work
/// grows only linearly with the length of the session.
class MultiPeriodEq {
public:
    int mode = ModeL1;
    int localCommon = 0;                  // the number of common parameters
    std::vector<PeriodEquations> periods; // only those with ambiguities, in time order
    AmbRstInfoList ambInfos;
    kerv::dMatrix qCommon; // from Solve; not scaled by sigma0²
    double rms = 0;
    double sigma0 = 0;
    int dof = 0;

    int ParamCount() const;

    /// Throws kerv::matrix_error when the equations are singular.
    void Solve();

    /// Turns l'Pl (with &NormalEquations::rhs) or l'l (with unweightedRhs) into the same sum over
    /// the residuals after Solve; at least 1e-12.
    double ReduceWeightedSum(double sum, kerv::dMatrix NormalEquations::*rightSide) const;

    FloatEstimate PeriodFloatSolution(const PeriodEquations& period) const;
    AmbRstInfoList PeriodInfos(const PeriodEquations& period) const;
};

} // namespace mostrane

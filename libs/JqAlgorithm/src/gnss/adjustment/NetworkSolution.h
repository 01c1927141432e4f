#pragma once

#include "gnss/adjustment/NetworkModel.h"

namespace JqAlgorithm::Gnss {

/// A solved network in geocentric terms. In a free network corrections and point cofactors refer
/// to the inner constraint, so they don't depend on which point was held while solving.
class NetworkSolution {
public:
    /// The model must outlive it.
    NetworkSolution(const NetworkModel& model, const AdjustmentCallbacks& callbacks);

    Triple Correction(int point) const { return m_corrections[point]; }
    Matrix3 PointCofactor(int point) const;

    /// Of the adjusted vector between the ends of a baseline.
    Matrix3 VectorCofactor(int from, int to) const;

    /// How much of VectorCofactor may be rounding: it is a difference of the ends' cofactors.
    double VectorCofactorNoise(int from, int to) const;

    /// The full matrix over X, Y and Z of these points, by rows.
    std::vector<double> JointCofactor(const std::vector<int>& points,
                                      const CancelCallback& cancel) const;

private:
    void ApplyInnerConstraint(const CancelCallback& cancel);
    Matrix3 HeldDatumCofactor(int first, int second) const;
    Matrix3 InFinalDatum(const Matrix3& cofactor, int first, int second) const;

    const NetworkModel& m_model;
    std::unique_ptr<PointLeastSquares> m_system;
    std::vector<Triple> m_corrections;
    std::vector<Matrix3> m_withMean; // cofactor of each point with the mean of all; zero if held
    Matrix3 m_ofMean{};
};

} // namespace JqAlgorithm::Gnss

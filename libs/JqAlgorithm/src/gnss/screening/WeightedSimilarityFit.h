#pragma once

#include "gnss/AdjustmentProgress.h"
#include "gnss/screening/SimilarityModel.h"

// Private to this folder: it needs Eigen.
namespace JqAlgorithm::Gnss {

/// The horizontal components of the controls share one variance, the vertical ones another.
enum ComponentGroup { HorizontalGroup = 0, VerticalGroup = 1 };

inline ComponentGroup GroupOf(const SimilarityModel::Row& row)
{
    return row.component < 2 ? HorizontalGroup : VerticalGroup;
}

struct WeightedSimilarityFit {
    const char* fault = nullptr; // the user's message; the rest is then empty
    Eigen::VectorXd unknowns{};
    Eigen::VectorXd residuals{};        // observed minus fitted
    Eigen::MatrixXd influence{};        // squares of how far each observation moves each residual
    Eigen::VectorXd networkVariances{}; // the free network's share of each residual's variance
};

/// Fits with the covariance `networkCovariance` + diag(`controlVariances`). Costs one Cholesky
/// factorisation: everything else goes through matrices of seven rows.
WeightedSimilarityFit FitWeighted(const SimilarityModel& model,
                                  const Eigen::MatrixXd& networkCovariance,
                                  const Eigen::VectorXd& controlVariances,
                                  const CancelCallback& cancel);

/// The part of the unweighted residuals that one group alone could explain.
struct GroupScatter {
    double sumOfSquares = 0;
    int degreesOfFreedom = 0;
};

/// Splits the residual space along the directions in which the groups' shares are extreme, and
/// gives each direction to the group that has at least half of it. Nothing without full rank.
std::array<GroupScatter, 2> ScatterByGroup(const SimilarityModel& model);

} // namespace JqAlgorithm::Gnss

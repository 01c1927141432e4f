#include "gnss/screening/WeightedSimilarityFit.h"

#include <Eigen/Cholesky>
#include <Eigen/Eigenvalues>

namespace JqAlgorithm::Gnss {
namespace {

using Eigen::Index;
using Eigen::MatrixXd;
using Eigen::VectorXd;

} // namespace

WeightedSimilarityFit FitWeighted(const SimilarityModel& model, const MatrixXd& networkCovariance,
                                  const VectorXd& controlVariances, const CancelCallback& cancel)
{
    const MatrixXd& a = model.design;
    const Eigen::LLT<MatrixXd> factor(networkCovariance + MatrixXd(controlVariances.asDiagonal()));
    if (factor.info() != Eigen::Success)
        return {"七参数筛查协方差非正定"};
    const auto lower = factor.matrixL();
    const auto whitened = FitLeastSquares(lower.solve(a), lower.solve(model.observed));
    if (!whitened)
        return {"七参数筛查降权后点位分布不足"};
    StopIfCanceled(cancel);

    // The unknowns are gain·observed, so the residuals are (I - a·gain)·observed.
    const MatrixXd weighted = factor.matrixU().solve(whitened->orthonormal);
    const MatrixXd gain = whitened->toOrthonormal * weighted.transpose();
    const MatrixXd withUnknowns = networkCovariance * gain.transpose();
    const MatrixXd ofUnknowns = gain * withUnknowns;

    WeightedSimilarityFit fit;
    fit.unknowns = whitened->unknowns;
    fit.residuals = model.observed - a * fit.unknowns;
    fit.networkVariances = networkCovariance.diagonal() +
                           (a * ofUnknowns - 2 * withUnknowns).cwiseProduct(a).rowwise().sum();
    StopIfCanceled(cancel);
    fit.influence.noalias() = a * gain;
    fit.influence.diagonal().array() -= 1;
    fit.influence = fit.influence.cwiseAbs2();
    return fit;
}

// All but seven of those directions lie wholly in one group, so a 7 × 7 eigenproblem is enough (or
// one of as many unknowns as the model has). A unit vector u of the model's own space, with the
// share s in one group, pairs with one mixed residual direction that has the share 1 - s there.
std::array<GroupScatter, 2> ScatterByGroup(const SimilarityModel& model)
{
    const auto fit = FitLeastSquares(model.design, model.observed);
    if (!fit)
        return {};
    const VectorXd residuals = model.observed - model.design * fit->unknowns;
    std::array<GroupScatter, 2> scatter;
    MatrixXd horizontalBasis = fit->orthonormal;
    for (Index k = 0; k < residuals.size(); ++k) {
        const ComponentGroup group = GroupOf(model.rows[k]);
        scatter[group].sumOfSquares += residuals[k] * residuals[k];
        ++scatter[group].degreesOfFreedom;
        if (group == VerticalGroup)
            horizontalBasis.row(k).setZero();
    }
    const MatrixXd shares = horizontalBasis.transpose() * horizontalBasis;
    const Eigen::SelfAdjointEigenSolver<MatrixXd> split(shares);
    if (split.info() != Eigen::Success)
        return {};
    const VectorXd overlaps = (horizontalBasis * split.eigenvectors()).transpose() * residuals;
    for (Index i = 0; i < overlaps.size(); ++i) {
        const double horizontalShare = split.eigenvalues()[i];
        const double major = std::max(horizontalShare, 1 - horizontalShare);
        const double square = overlaps[i] * overlaps[i];
        GroupScatter& loser = scatter[horizontalShare > 0.5 ? HorizontalGroup : VerticalGroup];
        GroupScatter& winner = scatter[horizontalShare > 0.5 ? VerticalGroup : HorizontalGroup];
        --loser.degreesOfFreedom;
        loser.sumOfSquares -= square / major;
        winner.sumOfSquares += square * (1 + major) / (major * major);
    }
    return scatter;
}

} // namespace JqAlgorithm::Gnss

#include "flightlayers/StripRigidFit.h"

#include <Eigen/LU>

namespace JqAlgorithm {
namespace {

using Eigen::MatrixXd;
using Eigen::Vector3d;
using Eigen::VectorXd;

Vector3d BasisAt(EastNorth place, EastNorth reference)
{
    const EastNorth lever = (place - reference) * (1 / StripRigidSolution::Lever);
    return {1, lever.east, lever.north};
}

/// With every strip, and no correction yet.
StripRigidSolution StartSolution(const FlightLayerFoldConstraintMap& constraints)
{
    StripRigidSolution solution;
    EastNorth sum;
    std::size_t count = 0;
    for (const auto& [strips, cells] : constraints) {
        solution.parameters.insert({{strips.first, {}}, {strips.second, {}}});
        for (const FlightLayerFoldConstraint& cell : cells)
            sum = sum + cell.centre;
        count += cells.size();
    }
    solution.reference = sum * (1.0 / count);
    return solution;
}

/// The unknowns are `width` for each strip but the last, whose parameters are minus their sum.
class NormalEquations {
public:
    NormalEquations(int strips, int width)
        : m_width(width), m_normal(MatrixXd::Zero(strips * width, strips * width)),
          m_right(VectorXd::Zero(strips * width))
    {
    }

    /// All cells of a pair act on the same two blocks, so they come summed up.
    void AddPair(int first, int second, const Eigen::Matrix3d& squares, const Vector3d& products)
    {
        for (const int row : {first, second}) {
            m_right.segment(row * m_width, m_width) +=
                (row == first ? -1 : 1) * products.head(m_width);
            for (const int column : {first, second})
                m_normal.block(row * m_width, column * m_width, m_width, m_width) +=
                    (row == column ? 1 : -1) * squares.topLeftCorner(m_width, m_width);
        }
    }

    /// The parameters of all strips.
    std::optional<VectorXd> Solve(double tiltDamping, double& pivotRatio) const
    {
        const int unknowns = m_right.size() - m_width;
        MatrixXd toAll = MatrixXd::Identity(m_right.size(), unknowns);
        toAll.bottomRows(m_width) =
            -MatrixXd::Identity(m_width, m_width).replicate(1, unknowns / m_width);
        const MatrixXd rows = m_normal.topRows(unknowns) -
                              m_normal.bottomRows(m_width).replicate(unknowns / m_width, 1);
        MatrixXd normal =
            rows.leftCols(unknowns) - rows.rightCols(m_width).replicate(1, unknowns / m_width);
        for (int i = 0; i < unknowns; ++i)
            normal(i, i) += i % m_width == 0 ? 1e-8 : tiltDamping;
        const Eigen::PartialPivLU<MatrixXd> factors(normal);
        const VectorXd pivots = factors.matrixLU().diagonal().cwiseAbs();
        if (!(pivots.minCoeff() > 1e-10))
            return {};
        pivotRatio = pivots.maxCoeff() / pivots.minCoeff();
        return toAll * factors.solve(toAll.transpose() * m_right);
    }

private:
    int m_width;
    MatrixXd m_normal;
    VectorXd m_right;
};

/// With Huber's weights from the residuals of `solution`.
NormalEquations Linearize(const FlightLayerFoldConstraintMap& constraints, int shares,
                          const StripRigidSolution& solution, int width, double threshold)
{
    NormalEquations equations(solution.parameters.size(), width);
    for (const auto& [strips, cells] : constraints) {
        const auto first = solution.parameters.find(strips.first),
                   second = solution.parameters.find(strips.second);
        const Vector3d difference =
            Vector3d(first->second.data()) - Vector3d(second->second.data());
        Eigen::Matrix3d squares = Eigen::Matrix3d::Zero();
        Vector3d products = Vector3d::Zero();
        for (const FlightLayerFoldConstraint& cell : cells) {
            const Vector3d basis = BasisAt(cell.centre, solution.reference);
            for (int share = 0; share < shares; ++share) {
                const double residual = std::abs(cell.values[share] + difference.dot(basis));
                const double weight = residual <= threshold ? 1 : threshold / residual;
                squares += weight * basis * basis.transpose();
                products += weight * cell.values[share] * basis;
            }
        }
        equations.AddPair(std::distance(solution.parameters.begin(), first),
                          std::distance(solution.parameters.begin(), second), squares, products);
    }
    return equations;
}

} // namespace

double StripRigidSolution::CorrectionAt(int strip, EastNorth place) const
{
    const auto found = parameters.find(strip);
    return found == parameters.end()
               ? 0
               : Vector3d(found->second.data()).dot(BasisAt(place, reference));
}

std::optional<StripRigidSolution>
FitStripRigidParameters(const FlightLayerFoldConstraintMap& constraints, int shares,
                        const RigidFitConfiguration& configuration)
{
    StripRigidSolution solution = StartSolution(constraints);
    const int width = configuration.tiltModel ? 3 : 1;
    for (double change = INFINITY; change >= 1e-10 && solution.iterations < 40;
         ++solution.iterations) {
        const double threshold = solution.iterations == 0 ? INFINITY : configuration.huberThreshold;
        const auto all = Linearize(constraints, shares, solution, width, threshold)
                             .Solve(configuration.tiltDamping, solution.pivotRatio);
        if (!all)
            return {};
        change = 0;
        for (int next = 0; auto& [strip, parameters] : solution.parameters) {
            for (int i = 0; i < width; ++i, ++next) {
                change = std::max(change, std::abs((*all)[next] - parameters[i]));
                parameters[i] = (*all)[next];
            }
        }
    }
    return solution;
}

} // namespace JqAlgorithm

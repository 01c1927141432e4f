#pragma once

#include "gnss/AdjustmentProgress.h"
#include "gnss/Matrix3.h"

#include <memory>
#include <vector>

namespace JqAlgorithm::Gnss {

/// Up to three equations of unit weight: blocks[0]·x[points[0]] + blocks[1]·x[points[1]] = right.
/// A point of -1 is absent, and a row of zeros says nothing.
struct PointEquation {
    std::array<int, 2> points{-1, -1};
    std::array<Matrix3, 2> blocks{};
    Triple right{};
};

/// Which of a point's three components stay zero instead of being unknowns.
using HeldComponents = std::array<bool, 3>;

/// Least squares over a network of points with three components each, by multifrontal QR: no
/// normal equations are formed, so weights may differ by many orders of magnitude. Time and memory
/// follow the network's sparsity. Errors carry the user's message.
class PointLeastSquares {
public:
    /// Solves, and refuses a system that does not determine every unknown.
    PointLeastSquares(const std::vector<HeldComponents>& held, std::vector<PointEquation> equations,
                      const CancelCallback& cancel);
    ~PointLeastSquares();

    Triple Solution(int point) const;

    /// Prepares Cofactor().
    void ComputeCofactors(const CancelCallback& cancel);

    /// One block of the cofactor matrix Q: of a point with itself, or of two points that share an
    /// equation.
    Matrix3 Cofactor(int first, int second) const;

    /// Q·G, where G has three columns and one block for each point. Reaches any part of Q, at the
    /// price of two passes over the whole factor.
    std::vector<Matrix3> CofactorTimes(const std::vector<Matrix3>& g,
                                       const CancelCallback& cancel) const;

    /// Gᵀ·Q·G: the cofactor of the three functions whose gradients are the columns of G.
    Matrix3 PropagateCofactor(const std::vector<Matrix3>& g, const CancelCallback& cancel) const;

private:
    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace JqAlgorithm::Gnss

#include "gnss/adjustment/PointLeastSquares.h"

#include "Errors.h"

#include <Eigen/Core>
#include <Eigen/OrderingMethods>
#include <Eigen/SparseCore>

#include <algorithm>
#include <numeric>
#include <utility>

// The points are eliminated in an order that keeps the triangular factor R sparse; a point's place
// in that order is its position. Neighbours in the order that touch the same later points form a
// front: one dense block, which takes the equations that start there and the rows left over by
// earlier fronts, and is made triangular. Its top rows are rows of R; the others move on.
namespace JqAlgorithm::Gnss {
namespace {

using Eigen::Index;
using Eigen::MatrixXd;
using Eigen::VectorXd;

constexpr double RankThreshold = 1e-10; // of a diagonal entry of R; the columns have length 1
constexpr int MaxFrontPoints = 32;      // wider fronts are no faster
constexpr Index PanelWidth = 12;        // reflections that are applied to a column in one go

struct Front {
    int ownPoints = 0;          // the first ones of `positions`, eliminated here
    std::vector<int> positions; // ascending
    MatrixXd factor;            // its rows of R
    MatrixXd cofactor;          // the same entries of Q

    Index Own() const { return 3 * Index(ownPoints); }
    Index Columns() const { return 3 * Index(positions.size()); }
    Index Later() const { return Columns() - Own(); }
    Index FirstRow() const { return 3 * Index(positions.front()); }

    Index ColumnOf(int position) const
    {
        return 3 *
               (std::lower_bound(positions.begin(), positions.end(), position) - positions.begin());
    }
};

/// Equations on their way to a front: three columns a point, then the right-hand side.
struct Rows {
    std::vector<int> positions; // ascending
    MatrixXd values;
    std::vector<Index> starts; // each row is zero before this column
};

/// The rows of a front, sorted by their start, so that a column is zero below `heights`.
struct Staircase {
    MatrixXd values;
    std::vector<Index> heights;
};

/// I - tau·v·vᵀ on `length` rows from `row` on. v is 1, then what stands below that row in
/// `column`.
struct Reflection {
    Index row;
    Index column;
    Index length;
    double tau;
};

std::vector<int> MinimumDegreePositions(int pointCount, const std::vector<PointEquation>& equations)
{
    std::vector<Eigen::Triplet<float>> entries;
    for (int point = 0; point < pointCount; ++point)
        entries.emplace_back(point, point, 1.0f);
    for (const auto& equation : equations) {
        if (equation.points[0] >= 0 && equation.points[1] >= 0)
            entries.emplace_back(equation.points[0], equation.points[1], 1.0f);
    }
    Eigen::SparseMatrix<float> graph(pointCount, pointCount);
    graph.setFromTriplets(entries.begin(), entries.end());
    Eigen::AMDOrdering<int>::PermutationType order;
    Eigen::AMDOrdering<int>()(graph, order);
    std::vector<int> positions(pointCount);
    for (int position = 0; position < pointCount; ++position)
        positions[order.indices()[position]] = position;
    return positions;
}

/// Takes, for each position, the later ones with which it shares an equation.
std::vector<Front> PlanFronts(std::vector<std::vector<int>> later, const CancelCallback& cancel)
{
    std::vector<Front> fronts;
    for (int position = 0; position < int(later.size()); ++position) {
        StopIfCanceled(cancel);
        std::vector<int> touched = std::move(later[position]);
        touched.push_back(position);
        std::sort(touched.begin(), touched.end());
        touched.erase(std::unique(touched.begin(), touched.end()), touched.end());
        if (touched.size() > 2)
            later[touched[1]].insert(later[touched[1]].end(), touched.begin() + 2, touched.end());

        Front* last = fronts.empty() ? nullptr : &fronts.back();
        if (last && last->ownPoints < MaxFrontPoints &&
            std::equal(touched.begin(), touched.end(), last->positions.begin() + last->ownPoints,
                       last->positions.end()))
            ++last->ownPoints;
        else
            fronts.push_back({1, std::move(touched), {}, {}});
    }
    return fronts;
}

Staircase Stack(const Front& front, const std::vector<Rows>& parts)
{
    const auto frontColumn = [&](const Rows& part, Index column) {
        return front.ColumnOf(part.positions[column / 3]) + column % 3;
    };
    std::vector<Index> nextRow(front.Columns() + 1);
    for (const Rows& part : parts) {
        for (const Index start : part.starts)
            ++nextRow[frontColumn(part, start) + 1];
    }
    std::partial_sum(nextRow.begin(), nextRow.end(), nextRow.begin());
    Staircase stack{MatrixXd::Zero(nextRow.back(), front.Columns() + 1),
                    {nextRow.begin() + 1, nextRow.end()}};
    std::vector<Index> rows;
    for (const Rows& part : parts) {
        rows.clear();
        for (const Index start : part.starts)
            rows.push_back(nextRow[frontColumn(part, start)]++);
        const Index right = part.values.cols() - 1;
        for (Index column = 0; column <= right; ++column) {
            const Index target = column < right ? frontColumn(part, column) : front.Columns();
            for (std::size_t row = 0; row < rows.size() && part.starts[row] <= column; ++row)
                stack.values(rows[row], target) = part.values(Index(row), column);
        }
    }
    return stack;
}

Reflection MakeReflection(MatrixXd& values, Index row, Index column, Index length)
{
    double& head = values(row, column);
    auto tail = values.col(column).segment(row + 1, length - 1);
    const double tailSquare = tail.squaredNorm();
    if (tailSquare <= std::numeric_limits<double>::min())
        return {row, column, length, 0};
    const double diagonal = -std::copysign(std::sqrt(head * head + tailSquare), head);
    tail /= head - diagonal;
    const double tau = (diagonal - head) / diagonal;
    head = diagonal;
    return {row, column, length, tau};
}

void Reflect(MatrixXd& values, const std::vector<Reflection>& reflections, Index column)
{
    for (const auto& [row, source, length, tau] : reflections) {
        double* head = &values(row, column);
        const Eigen::Map<const VectorXd> v(&values(row, source) + 1, length - 1);
        Eigen::Map<VectorXd> tail(head + 1, length - 1);
        const double amount = tau * (*head + v.dot(tail));
        *head -= amount;
        tail -= amount * v;
    }
}

/// Householder QR that leaves the zeros under the staircase alone. Returns the start of each row
/// that still says something; what stands before a start is scratch.
std::vector<Index> Triangularise(Staircase& stack, const CancelCallback& cancel)
{
    const Index columns = stack.values.cols() - 1;
    std::vector<Index> starts;
    std::vector<Reflection> panel;
    for (Index first = 0; first < columns; first += PanelWidth) {
        StopIfCanceled(cancel);
        const Index end = std::min(first + PanelWidth, columns);
        panel.clear();
        for (Index column = first; column < end; ++column) {
            Reflect(stack.values, panel, column);
            const Index row = Index(starts.size());
            if (row >= stack.heights[column])
                continue;
            starts.push_back(column);
            const auto reflection =
                MakeReflection(stack.values, row, column, stack.heights[column] - row);
            if (reflection.tau != 0)
                panel.push_back(reflection);
        }
        for (Index column = end; column <= columns; ++column)
            Reflect(stack.values, panel, column);
    }
    return starts;
}

/// Scales the columns to length 1 and returns the factors; a held component gets 0.
std::vector<Triple> Equilibrate(const std::vector<HeldComponents>& held,
                                std::vector<PointEquation>& equations)
{
    const auto forEachEntry = [&](auto visit) {
        for (auto& equation : equations) {
            for (int end = 0; end < 2; ++end) {
                for (int k = 0; k < 9 && equation.points[end] >= 0; ++k)
                    visit(equation.points[end], k % 3, equation.blocks[end][k / 3][k % 3]);
            }
        }
    };
    std::vector<Triple> scale(held.size());
    forEachEntry([&](int point, int c, double value) { scale[point][c] += value * value; });
    for (std::size_t point = 0; point < held.size(); ++point) {
        for (int c = 0; c < 3; ++c) {
            double& entry = scale[point][c];
            Require(held[point][c] || (entry > 0 && std::isfinite(entry)),
                    "观测精度尺度无效或存在未约束分量");
            entry = held[point][c] ? 0 : 1 / std::sqrt(entry);
        }
    }
    forEachEntry([&](int point, int c, double& value) { value *= scale[point][c]; });
    return scale;
}

/// Gives each held component the equation x = 0, so that every point has three columns, and takes
/// wholly held points out of the other equations, where they would only cause fill.
void PinHeldComponents(const std::vector<HeldComponents>& held,
                       std::vector<PointEquation>& equations)
{
    for (auto& equation : equations) {
        for (int& point : equation.points) {
            if (point >= 0 && held[point] == HeldComponents{true, true, true})
                point = -1;
        }
    }
    for (int point = 0; point < int(held.size()); ++point) {
        if (held[point] == HeldComponents{})
            continue;
        PointEquation pin{{point, -1}, {}, {}};
        for (int c = 0; c < 3; ++c)
            pin.blocks[0][c][c] = held[point][c] ? 1 : 0;
        equations.push_back(pin);
    }
}

} // namespace

struct PointLeastSquares::Impl {
    std::vector<Triple> scale;   // by point
    std::vector<int> positionOf; // by point
    std::vector<int> frontAt;    // by position
    std::vector<Front> fronts;
    MatrixXd solution; // one column, scaled, by position

    void Plan(std::vector<PointEquation>& equations, const CancelCallback& cancel);
    Rows RowsOf(const PointEquation& equation) const;
    void Factorise(const std::vector<PointEquation>& equations, const CancelCallback& cancel);
    void SolveUpper(MatrixXd& x, const CancelCallback& cancel) const;
    void SolveLower(MatrixXd& x, const CancelCallback& cancel) const;
    void CheckSolution(const std::vector<PointEquation>& equations,
                       const CancelCallback& cancel) const;
    MatrixXd LaterCofactors(const Front& front) const;

    Triple ScaledSolution(int point) const
    {
        const Index row = 3 * Index(positionOf[point]);
        return {solution(row, 0), solution(row + 1, 0), solution(row + 2, 0)};
    }

    Matrix3 ScaleMatrix(int point) const
    {
        return {{{scale[point][0], 0, 0}, {0, scale[point][1], 0}, {0, 0, scale[point][2]}}};
    }
};

/// Also turns each equation so that its first point is the one eliminated first.
void PointLeastSquares::Impl::Plan(std::vector<PointEquation>& equations,
                                   const CancelCallback& cancel)
{
    positionOf = MinimumDegreePositions(int(scale.size()), equations);
    std::vector<std::vector<int>> later(scale.size());
    for (auto& equation : equations) {
        auto& [first, second] = equation.points;
        if (first < 0 || (second >= 0 && positionOf[second] < positionOf[first])) {
            std::swap(first, second);
            std::swap(equation.blocks[0], equation.blocks[1]);
        }
        if (second >= 0)
            later[positionOf[first]].push_back(positionOf[second]);
    }
    fronts = PlanFronts(std::move(later), cancel);
    for (std::size_t f = 0; f < fronts.size(); ++f)
        frontAt.insert(frontAt.end(), fronts[f].ownPoints, int(f));
}

Rows PointLeastSquares::Impl::RowsOf(const PointEquation& equation) const
{
    const int ends = equation.points[1] < 0 ? 1 : 2;
    Rows rows{{}, MatrixXd(3, 3 * ends + 1), {0, 0, 0}};
    for (int end = 0; end < ends; ++end)
        rows.positions.push_back(positionOf[equation.points[end]]);
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3 * ends; ++column)
            rows.values(row, column) = equation.blocks[column / 3][row][column % 3];
        rows.values(row, 3 * ends) = equation.right[row];
    }
    return rows;
}

/// Leaves the transformed right-hand side in `solution`.
void PointLeastSquares::Impl::Factorise(const std::vector<PointEquation>& equations,
                                        const CancelCallback& cancel)
{
    std::vector<std::vector<Rows>> waiting(fronts.size());
    for (const auto& equation : equations) {
        StopIfCanceled(cancel);
        if (equation.points[0] >= 0)
            waiting[frontAt[positionOf[equation.points[0]]]].push_back(RowsOf(equation));
    }
    solution.resize(3 * Index(scale.size()), 1);
    for (std::size_t f = 0; f < fronts.size(); ++f) {
        StopIfCanceled(cancel);
        Front& front = fronts[f];
        Staircase stack = Stack(front, std::exchange(waiting[f], {}));
        const std::vector<Index> starts = Triangularise(stack, cancel);
        const Index own = front.Own();
        Require(Index(starts.size()) >= own && starts[own - 1] == own - 1 &&
                    (stack.values.diagonal().head(own).array().abs() >= RankThreshold).all(),
                "约束不足或网形病态，无法唯一确定全部点位分量");
        front.factor = stack.values.topLeftCorner(own, front.Columns());
        solution.middleRows(front.FirstRow(), own) = stack.values.topRightCorner(own, 1);

        const Index left = Index(starts.size()) - own;
        if (left == 0)
            continue;
        Rows rest{{front.positions.begin() + front.ownPoints, front.positions.end()},
                  stack.values.block(own, own, left, front.Later() + 1),
                  {starts.begin() + own, starts.end()}};
        for (Index& start : rest.starts)
            start -= own;
        waiting[frontAt[rest.positions.front()]].push_back(std::move(rest));
    }
}

/// x = R⁻¹·x.
void PointLeastSquares::Impl::SolveUpper(MatrixXd& x, const CancelCallback& cancel) const
{
    for (auto front = fronts.rbegin(); front != fronts.rend(); ++front) {
        StopIfCanceled(cancel);
        MatrixXd later(front->Later(), x.cols());
        for (Index k = 0; k < later.rows() / 3; ++k)
            later.middleRows<3>(3 * k) =
                x.middleRows<3>(3 * front->positions[front->ownPoints + k]);
        auto own = x.middleRows(front->FirstRow(), front->Own());
        own.noalias() -= front->factor.rightCols(later.rows()) * later;
        front->factor.leftCols(front->Own()).triangularView<Eigen::Upper>().solveInPlace(own);
    }
}

/// x = R⁻ᵀ·x.
void PointLeastSquares::Impl::SolveLower(MatrixXd& x, const CancelCallback& cancel) const
{
    for (const Front& front : fronts) {
        StopIfCanceled(cancel);
        auto own = x.middleRows(front.FirstRow(), front.Own());
        front.factor.leftCols(front.Own())
            .transpose()
            .triangularView<Eigen::Lower>()
            .solveInPlace(own);
        const MatrixXd later = front.factor.rightCols(front.Later()).transpose() * own;
        for (Index k = 0; k < later.rows() / 3; ++k)
            x.middleRows<3>(3 * front.positions[front.ownPoints + k]) -= later.middleRows<3>(3 * k);
    }
}

/// The residuals of a least-squares solution are orthogonal to every column.
void PointLeastSquares::Impl::CheckSolution(const std::vector<PointEquation>& equations,
                                            const CancelCallback& cancel) const
{
    Require(solution.allFinite(), "稀疏平差求解失败");
    std::vector<Triple> gradient(scale.size());
    double rightSquare = 0;
    double residualSquare = 0;
    for (const auto& [points, blocks, right] : equations) {
        StopIfCanceled(cancel);
        Triple residual = -1.0 * right;
        for (int end = 0; end < 2 && points[end] >= 0; ++end)
            residual = residual + blocks[end] * ScaledSolution(points[end]);
        for (int end = 0; end < 2 && points[end] >= 0; ++end)
            gradient[points[end]] = gradient[points[end]] + Transposed(blocks[end]) * residual;
        rightSquare += Dot(right, right);
        residualSquare += Dot(residual, residual);
    }
    double gradientSquare = 0;
    double unknowns = 0; // the squared Frobenius norm, as every column has length 1
    for (std::size_t point = 0; point < scale.size(); ++point) {
        gradientSquare += Dot(gradient[point], gradient[point]);
        unknowns += 3 - double(std::count(scale[point].begin(), scale[point].end(), 0.0));
    }
    const double limit = 1e-7 * (std::sqrt(rightSquare) + 1 + std::sqrt(unknowns * residualSquare));
    Require(std::isfinite(gradientSquare) && std::sqrt(gradientSquare) <= limit,
            "求解后的观测方程校核未通过");
}

/// Q among the later points of a front. The fronts of those points hold all of it.
MatrixXd PointLeastSquares::Impl::LaterCofactors(const Front& front) const
{
    const int* later = front.positions.data() + front.ownPoints;
    const Index count = front.Later() / 3;
    MatrixXd q(3 * count, 3 * count);
    for (Index i = 0; i < count; ++i) {
        const Front& source = fronts[frontAt[later[i]]];
        const Index row = source.ColumnOf(later[i]);
        Index at = row / 3;
        for (Index j = i; j < count; ++j) {
            while (source.positions[at] != later[j])
                ++at;
            const auto block = source.cofactor.block<3, 3>(row, 3 * at);
            q.block<3, 3>(3 * j, 3 * i) = block.transpose();
            q.block<3, 3>(3 * i, 3 * j) = block;
        }
    }
    return q;
}

PointLeastSquares::PointLeastSquares(const std::vector<HeldComponents>& held,
                                     std::vector<PointEquation> equations,
                                     const CancelCallback& cancel)
    : m(std::make_unique<Impl>())
{
    m->scale = Equilibrate(held, equations);
    PinHeldComponents(held, equations);
    StopIfCanceled(cancel);
    m->Plan(equations, cancel);
    m->Factorise(equations, cancel);
    StopIfCanceled(cancel);
    m->SolveUpper(m->solution, cancel);
    StopIfCanceled(cancel);
    m->CheckSolution(equations, cancel);
}

PointLeastSquares::~PointLeastSquares() = default;

Triple PointLeastSquares::Solution(int point) const
{
    return m->ScaleMatrix(point) * m->ScaledSolution(point);
}

// Takahashi's recurrence: the entries of Q = R⁻¹·R⁻ᵀ on the pattern of R depend only on each other.
void PointLeastSquares::ComputeCofactors(const CancelCallback& cancel)
{
    for (auto front = m->fronts.rbegin(); front != m->fronts.rend(); ++front) {
        StopIfCanceled(cancel);
        const Index own = front->Own();
        const Index later = front->Later();
        MatrixXd inverse = MatrixXd::Identity(own, own);
        front->factor.leftCols(own).triangularView<Eigen::Upper>().solveInPlace(inverse);
        const MatrixXd coupling = inverse * front->factor.rightCols(later);

        MatrixXd& q = front->cofactor;
        q.resize(own, own + later);
        q.rightCols(later).noalias() = -coupling * m->LaterCofactors(*front);
        q.leftCols(own).noalias() = inverse * inverse.transpose();
        q.leftCols(own).noalias() -= q.rightCols(later) * coupling.transpose();
        Require(q.allFinite(), "协方差传播失败");
    }
}

Matrix3 PointLeastSquares::Cofactor(int first, int second) const
{
    if (m->scale[first] == Triple{} || m->scale[second] == Triple{})
        return {};
    if (m->positionOf[first] > m->positionOf[second])
        return Transposed(Cofactor(second, first));
    const Front& front = m->fronts[m->frontAt[m->positionOf[first]]];
    const Index row = front.ColumnOf(m->positionOf[first]);
    const Index column = front.ColumnOf(m->positionOf[second]);
    Matrix3 block;
    for (int k = 0; k < 9; ++k)
        block[k / 3][k % 3] = front.cofactor(row + k / 3, column + k % 3);
    return m->ScaleMatrix(first) * block * m->ScaleMatrix(second);
}

std::vector<Matrix3> PointLeastSquares::CofactorTimes(const std::vector<Matrix3>& g,
                                                      const CancelCallback& cancel) const
{
    MatrixXd x(3 * Index(g.size()), 3);
    for (std::size_t point = 0; point < g.size(); ++point) {
        for (int k = 0; k < 9; ++k)
            x(3 * m->positionOf[point] + k / 3, k % 3) =
                m->scale[point][k / 3] * g[point][k / 3][k % 3];
    }
    m->SolveLower(x, cancel);
    m->SolveUpper(x, cancel);
    Require(x.allFinite(), "协方差传播失败");
    std::vector<Matrix3> product(g.size());
    for (std::size_t point = 0; point < g.size(); ++point) {
        for (int k = 0; k < 9; ++k)
            product[point][k / 3][k % 3] =
                m->scale[point][k / 3] * x(3 * m->positionOf[point] + k / 3, k % 3);
    }
    return product;
}

Matrix3 PointLeastSquares::PropagateCofactor(const std::vector<Matrix3>& g,
                                             const CancelCallback& cancel) const
{
    const std::vector<Matrix3> product = CofactorTimes(g, cancel);
    Matrix3 sum{};
    for (std::size_t point = 0; point < g.size(); ++point)
        sum = sum + Transposed(g[point]) * product[point];
    return sum;
}

} // namespace JqAlgorithm::Gnss

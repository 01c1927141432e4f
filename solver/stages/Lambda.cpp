#include "stages/Lambda.h"

#include "foundation/SolverNumbers.h"
#include "stages/Tuning.h"

#include <array>
#include <limits>

namespace mostrane {
namespace {

using kerv::dMatrix;
using Values = std::vector<double>;

/// Q = L' diag(D) L with L unit lower triangular: D[i] is the variance of value i given all later
/// ones.
struct Factors {
    dMatrix L;
    Values D;
};

std::optional<Factors> LambdaLtDL(dMatrix Q)
{
    const int n = int(Q.Rows());
    Factors factors{dMatrix(n, n), Values(n)};
    for (int i = n - 1; i >= 0; --i) {
        const double* pivotRow = Q.Row(i);
        if (!(pivotRow[i] > 0))
            return std::nullopt;
        factors.D[i] = pivotRow[i];
        double* lower = factors.L.Row(i);
        for (int j = 0; j <= i; ++j)
            lower[j] = pivotRow[j] / pivotRow[i];
        for (int j = 0; j < i; ++j) {
            double* row = Q.Row(j);
            for (int k = 0; k <= j; ++k)
                row[k] -= pivotRow[k] * lower[j];
        }
    }
    return factors;
}

/// A float vector on its way into a space where its values are hardly correlated. The way back is
/// kept in integers, so candidates return without rounding error.
class Decorrelation {
public:
    Decorrelation(const dMatrix& a, Factors factors)
        : L(std::move(factors.L)), D(std::move(factors.D)), z(a.Rows()), n(int(a.Rows())),
          m_origin(n, 1), m_axes(n, n)
    {
        m_axes.SetIdentity();
        for (int i = 0; i < n; ++i) {
            m_origin(i, 0) = std::round(a(i, 0));
            z[i] = a(i, 0) - m_origin(i, 0);
        }
        LambdaReduce();
    }

    dMatrix Back(const Values& integers) const
    {
        dMatrix result = m_origin;
        for (int i = 0; i < n; ++i) {
            for (int k = 0; k < n; ++k)
                result(k, 0) += integers[i] * m_axes(i, k);
        }
        return result;
    }

    dMatrix L;
    Values D, z;
    int n;

private:
    void LambdaReduce()
    {
        int lastSwap = n - 2;
        for (int j = n - 2; j >= 0;) {
            if (j <= lastSwap) {
                for (int i = j + 1; i < n; ++i)
                    LambdaGauss(i, j);
            }
            const double swappedVariance = D[j] + Square(L(j + 1, j)) * D[j + 1];
            if (swappedVariance + 1e-6 < D[j + 1]) {
                LambdaPermute(j, swappedVariance);
                lastSwap = j;
                j = std::min(j + 1, n - 2); // the pairs beyond are as they were
            } else {
                --j;
            }
        }
    }

    void LambdaGauss(int i, int j)
    {
        if (std::abs(L.Row(i)[j]) < 0.5)
            return;
        const double multiple = std::round(L.Row(i)[j]);
        for (int k = i; k < n; ++k)
            L.Row(k)[j] -= multiple * L.Row(k)[i];
        z[j] -= multiple * z[i];
        for (int k = 0; k < n; ++k)
            m_axes.Row(i)[k] += multiple * m_axes.Row(j)[k];
    }

    void LambdaPermute(int j, double swappedVariance)
    {
        double *upper = L.Row(j), *lower = L.Row(j + 1);
        const double eta = D[j] / swappedVariance;
        const double lambda = D[j + 1] * lower[j] / swappedVariance;
        D[j] = eta * D[j + 1];
        D[j + 1] = swappedVariance;
        for (int k = 0; k < j; ++k) {
            const double first = upper[k], second = lower[k];
            upper[k] = second - lower[j] * first;
            lower[k] = eta * first + lambda * second;
        }
        lower[j] = lambda;
        for (int k = j + 2; k < n; ++k)
            std::swap(L.Row(k)[j], L.Row(k)[j + 1]);
        std::swap(z[j], z[j + 1]);
        std::swap_ranges(m_axes.Row(j), m_axes.Row(j) + n, m_axes.Row(j + 1));
    }

    dMatrix m_origin; // the rounded float vector
    dMatrix m_axes;   // row i: what one step in z[i] is in the original values
};

/// One value of the search tree. It visits the integers by their distance from its estimate.
struct Level {
    double distanceAbove = 0; // of the levels already chosen
    double estimate = 0;      // given those
    double integer = 0;
    double step = 0;

    void Start(double conditionalEstimate, double distance)
    {
        distanceAbove = distance;
        estimate = conditionalEstimate;
        integer = std::round(estimate);
        step = estimate > integer ? 1 : -1;
    }
    void Next()
    {
        integer += step;
        step = step > 0 ? -step - 1 : -step + 1;
    }
};

struct Candidate {
    Values integers;
    double distance = std::numeric_limits<double>::infinity();
};

/// Depth first, inside an ellipsoid that shrinks to the second-best candidate found so far.
std::optional<std::array<Candidate, 2>> LambdaSearch(const Decorrelation& space)
{
    const int top = space.n - 1;
    std::array<Candidate, 2> nearest;
    std::vector<Level> levels(space.n);
    dMatrix shifts(space.n, space.n); // row k: what the levels above k add to the estimates
    int k = top;
    levels[k].Start(space.z[k], 0);
    for (int count = 0; count < tuning::MostSearchSteps; ++count) {
        Level& level = levels[k];
        const double offset = level.integer - level.estimate;
        const double distance = level.distanceAbove + Square(offset) / space.D[k];
        if (!(distance < nearest[1].distance)) {
            if (k == top)
                return nearest[1].integers.empty() ? std::nullopt : std::optional(nearest);
            levels[++k].Next();
        } else if (k > 0) {
            --k;
            for (int i = 0; i <= k; ++i)
                shifts.Row(k)[i] = shifts.Row(k + 1)[i] + offset * space.L.Row(k + 1)[i];
            levels[k].Start(space.z[k] + shifts(k, k), distance);
        } else {
            nearest[1] = {Values(space.n), distance};
            std::ranges::transform(levels, nearest[1].integers.begin(), &Level::integer);
            if (distance < nearest[0].distance)
                std::swap(nearest[0], nearest[1]);
            level.Next();
        }
    }
    return std::nullopt;
}

} // namespace

bool IsPositiveDefinite(const dMatrix& Q)
{
    return LambdaLtDL(Q).has_value();
}

std::optional<IntegerCandidates> LambdaSolve(const dMatrix& a, const dMatrix& Q)
{
    std::optional<Factors> factors = LambdaLtDL(Q);
    if (!factors || a.Rows() == 0)
        return std::nullopt;
    const Decorrelation space(a, std::move(*factors));
    const auto nearest = LambdaSearch(space);
    if (!nearest)
        return std::nullopt;
    const auto& [best, second] = *nearest;
    return IntegerCandidates{space.Back(best.integers), space.Back(second.integers), best.distance,
                             second.distance};
}

std::optional<IntegerCandidates> LambdaSolveHalfCycle(const dMatrix& a, const dMatrix& Q)
{
    const std::size_t n = a.Rows();
    dMatrix scale(n, n), unscale(n, n);
    for (std::size_t i = 0; i < n; ++i) {
        scale(i, i) = std::abs(a(i, 0) - std::round(a(i, 0))) > tuning::HalfCycleFraction ? 2 : 1;
        unscale(i, i) = 1 / scale(i, i);
    }
    std::optional<IntegerCandidates> found = LambdaSolve(scale * a, scale * Q * scale);
    if (found) {
        found->best = unscale * found->best;
        found->second = unscale * found->second;
    }
    return found;
}

std::optional<IntegerCandidates> LambdaSolveSubset(const dMatrix& a, const dMatrix& Q,
                                                   std::span<const int> selected)
{
    const dMatrix searched = a.SelectRows(selected);
    const dMatrix crossQ = Q.SelectRows(selected).Transposed();
    const dMatrix searchedQ = crossQ.SelectRows(selected);
    const std::optional<IntegerCandidates> found = LambdaSolve(searched, searchedQ);
    if (!found)
        return std::nullopt;

    const dMatrix conditioned = a - crossQ * (Inverse(searchedQ) * (searched - found->best));
    IntegerCandidates all{conditioned, conditioned, found->bestDistance, found->secondDistance};
    for (std::size_t i = 0; i < selected.size(); ++i) {
        all.best(selected[i], 0) = found->best(i, 0);
        all.second(selected[i], 0) = found->second(i, 0);
    }
    return all;
}

} // namespace mostrane

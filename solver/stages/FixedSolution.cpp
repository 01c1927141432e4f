#include "stages/FixedNormals.h"

namespace mostrane {
namespace {

using kerv::dMatrix;

struct ReducedSolution {
    dMatrix increment; // of every parameter
    dMatrix Q;         // of those observed, of which the coordinates are the first
};

/// Parameters that no observation touches, such as the delays of a span without data, stay as they
/// are. Throws kerv::matrix_error when the rest, or the position, is not determined.
ReducedSolution SolveReducedNormals(const NormalEquations& equations)
{
    const std::size_t size = equations.normal.Rows();
    std::vector<int> active;
    for (std::size_t i = 0; i < size; ++i) {
        const std::span row(equations.normal.Row(i), size);
        if (i < 3 || std::ranges::any_of(row, [](double n) { return std::abs(n) > 1e-12; }))
            active.push_back(int(i));
    }
    ReducedSolution solution{
        dMatrix(size, 1),
        Inverse(equations.normal.SelectRows(active).Transposed().SelectRows(active))};
    const dMatrix increment = solution.Q * equations.rhs.SelectRows(active);
    for (std::size_t i = 0; i < active.size(); ++i)
        solution.increment(active[i], 0) = increment(i, 0);
    return solution;
}

double MedianRms(const AmbRstInfoList& records)
{
    std::vector<double> values;
    for (const AmbRstInfo& record : records)
        values.push_back(record.rms[0]);
    return Median(std::move(values));
}

/// The iterated, robustly weighted adjustment with the ambiguities held fixed.
class FixedSolution {
public:
    FixedSolution(StaticSolve& solve, SolveResultFixed result, bool withGradients)
        : m_solve(solve), m_result(std::move(result)), m_common(solve, m_result.mode),
          m_zenith(solve, m_result.mode, withGradients)
    {
        m_estimate.aprioriSigma = AprioriSigma(solve.config, m_result.mode);
    }

    bool Run()
    {
        const double convergence =
            m_result.mode == ModeLw ? tuning::FixedWideLaneStep : tuning::FixedStep;
        FixedIteration iteration{.common = m_common,
                                 .zenith = m_zenith,
                                 .aprioriSigma = m_estimate.aprioriSigma,
                                 .robustScale = tuning::FirstFixedScale};
        for (; iteration.number < tuning::MostPasses; ++iteration.number) {
            if (iteration.number > 0)
                iteration.mutedSpan = m_zenith.ConstrainLargestZenithDelay();
            FixedNormals normals = AccumulateFixedNormals(m_solve, iteration, m_result);
            if (m_solve.IsStopped() || normals.used <= 3)
                return false;
            if (m_common.DropUnobservedBiasRates(normals, m_solve))
                continue;
            const double move = ApplyFixedCorrections(normals);
            if (!std::isfinite(move))
                return false;
            if (move < convergence && iteration.number >= tuning::SettledPass) {
                m_result.usageRatio =
                    UsageRatio(m_solve, normals.used, m_solve.firstPassObservations);
                break;
            }
            // A few bad arcs raise the overall RMS, but not that of the typical arc.
            const double scale = iteration.number == 0
                                     ? m_estimate.rms
                                     : std::min(m_estimate.rms, MedianRms(m_result.ambiguities));
            iteration.robustScale =
                std::clamp(scale, tuning::LeastFixedScale, tuning::LargestScale);
        }
        StoreFixedResult();
        return true;
    }

private:
    /// Returns how far the rover moved.
    double ApplyFixedCorrections(FixedNormals& normals)
    {
        m_common.AddPriorConstraints(m_estimate.aprioriSigma, normals);
        const ReducedSolution solution = SolveReducedNormals(normals);
        const double move = m_common.Apply(solution.increment);
        m_zenith.Apply(solution.increment, m_common.Count());

        const dMatrix step = solution.increment.Transposed();
        const double weightedSquares = normals.weightedSquares - (step * normals.rhs)(0, 0);
        const double squares = normals.squares - (step * normals.unweightedRhs)(0, 0);
        m_estimate.rover = m_common.rover;
        m_estimate.degreesOfFreedom = normals.used - 3;
        m_estimate.sigma0 =
            std::sqrt(std::max(std::abs(weightedSquares), 1e-12) / m_estimate.degreesOfFreedom);
        m_estimate.rms = std::sqrt(std::max(squares, 1e-12) / normals.used);
        m_estimate.covariance = BaselineCovariance(solution.Q, m_estimate) *
                                normals.arcMeans.VarianceFactor(m_common.Count());
        return move;
    }

    void StoreFixedResult()
    {
        DescribeBaseline(m_estimate, m_solve.basePosition, m_result);
        m_solve.results.fixedResults.push_back(std::move(m_result));
        m_solve.roverPosition = m_common.rover;
    }

    StaticSolve& m_solve;
    SolveResultFixed m_result;
    CommonParameters m_common;
    ZenithDelayModel m_zenith;
    BaselineEstimate m_estimate;
};

} // namespace

bool StaticSolve::SolveFixed(int solutionMode, SolveResultFixed fixed, bool withGradients)
{
    const int leastAmbiguities =
        solutionMode == ModeL1L2 ? tuning::FewestFixedOfPairs : tuning::FewestFixed;
    if (fixed.mode != solutionMode || fixed.ambiguities.empty() ||
        maxPeriodAmbiguities < leastAmbiguities)
        return false;
    try {
        return FixedSolution(*this, std::move(fixed), withGradients).Run();
    } catch (const kerv::matrix_error&) {
        return false;
    }
}

} // namespace mostrane

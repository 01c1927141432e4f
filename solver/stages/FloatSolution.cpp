#include "stages/DoubleDifferences.h"
#include "stages/TimeCorrelation.h"

namespace mostrane {
namespace {

using kerv::dMatrix;

AmbRstInfoList InitFromAmbiguityParas(int mode, const SolveData& data)
{
    AmbRstInfoList records;
    for (const AmbiguityPara& parameter : data.ambiguities) {
        const int sat = parameter.satellite;
        const SDObsData& first = data.epochs[parameter.firstEpoch];
        const SDObsData& last = data.epochs[parameter.lastEpoch];
        const double elevation = (first[sat].baseAzEl.elevation + last[sat].baseAzEl.elevation) / 2;
        records.push_back({.status = parameter.status,
                           .satellite = sat,
                           .firstEpoch = parameter.firstEpoch,
                           .lastEpoch = parameter.lastEpoch,
                           .startTime = first.epoch,
                           .endTime = last.epoch,
                           .mode = mode,
                           .meanElevation = elevation * DegreesPerRadian});
    }
    return records;
}

/// Too few observations, too many rejected ones, or residuals that no constant explains.
bool IsUnsound(const AmbRstInfo& record, int minEpochs)
{
    const double largestRms =
        record.mode == ModeLw ? tuning::LargestWideLaneArcRms : tuning::LargestArcRms;
    for (int frequency = 0; frequency < FrequencyCount(record.mode); ++frequency) {
        const int used = record.used[frequency];
        if (used < std::max(minEpochs, tuning::ShortestArc) || record.rms[frequency] > largestRms ||
            tuning::UsedPerRejected * record.rejected[frequency] > used)
            return true;
    }
    return false;
}

struct Partial {
    int column;
    double value;
};

void AddObservation(std::span<const Partial> row, double reduced, double weight,
                    NormalEquations& equations)
{
    for (const auto& [column, value] : row) {
        double* normal = equations.normal.Row(column);
        const double weighted = weight * value;
        for (const Partial& other : row)
            normal[other.column] += weighted * other.value;
        *equations.rhs.Row(column) += weighted * reduced;
        *equations.unweightedRhs.Row(column) += value * reduced;
    }
}

/// The iterated, robustly weighted adjustment of position and real-valued ambiguities.
class FloatSolution {
public:
    FloatSolution(StaticSolve& solve, int mode)
        : m_solve(solve), m_mode(mode), m_common(solve, mode)
    {
        m_result.mode = mode;
        m_result.ambiguities = InitFromAmbiguityParas(mode, solve);
        m_estimate.aprioriSigma = AprioriSigma(solve.config, mode);
    }

    bool Run()
    {
        const double convergence = m_mode == ModeLw     ? tuning::FloatWideLaneStep
                                   : m_mode == ModeL1L2 ? tuning::FloatPairStep
                                                        : tuning::FloatStep;
        for (m_pass = 0; m_pass < tuning::MostPasses; ++m_pass) {
            if (m_result.ambiguities.empty())
                return false;
            MultiPeriodEq equations = AccumulateFloatNormals();
            if (m_solve.IsStopped())
                return false;
            if (m_pass == 0)
                m_solve.firstPassObservations = m_sums.used;
            if (ScreenFloatAmbiguities() || m_common.DropUnobservedBiasRates(m_sums, m_solve))
                continue;
            const double move = SolvePass(std::move(equations));
            if (!std::isfinite(move) || m_solved.dof <= 0)
                return false;
            if (move < convergence && m_pass >= tuning::SettledPass)
                break;
        }
        if (m_solved.periods.empty() || m_result.ambiguities.empty())
            return false;
        StoreFloatResult();
        return true;
    }

private:
    MultiPeriodEq AccumulateFloatNormals()
    {
        m_sums = {};
        ResetObservationCounts(m_result);
        MultiPeriodEq equations;
        equations.mode = m_mode;
        equations.localCommon = m_common.Count();
        DoubleDifferencer differencer(m_solve, m_mode, TroposphereSource::SurfaceWeather, m_common,
                                      m_result.ambiguities);
        for (const StaticPeriod& period : m_solve.periods) {
            PeriodEquations own = EmptyEquations(period);
            if (own.ambInfoIndex.empty())
                continue;
            for (int e = period.firstEpoch; e <= period.lastEpoch && !m_solve.IsStopped(); ++e) {
                for (int frequency = 0; frequency < FrequencyCount(m_mode); ++frequency) {
                    for (const DoubleDifference& row : differencer.Form(period, e, frequency))
                        Accumulate(row, m_solve.epochs[e].epoch, frequency, own);
                }
            }
            equations.periods.push_back(std::move(own));
        }
        m_result.RefreshResidualStatistics();
        return equations;
    }

    PeriodEquations EmptyEquations(const StaticPeriod& period) const
    {
        std::vector<int> members;
        for (int i = 0; i < m_result.ambiguities.count(); ++i) {
            const AmbRstInfo& record = m_result.ambiguities[i];
            if (record.firstEpoch >= period.firstEpoch && record.lastEpoch <= period.lastEpoch)
                members.push_back(i);
        }
        PeriodEquations equations(m_common.Count() + FrequencyCount(m_mode) * int(members.size()));
        equations.ambInfoIndex = std::move(members);
        return equations;
    }

    /// The records are sorted by time, so those of a period follow each other.
    int AmbiguityColumn(const PeriodEquations& period, int record, int frequency) const
    {
        return m_common.Count() + frequency * int(period.ambInfoIndex.size()) + record -
               period.ambInfoIndex.front();
    }

    void Accumulate(const DoubleDifference& row, const Epoch& time, int frequency,
                    PeriodEquations& period)
    {
        AmbRstInfo& record = m_result.ambiguities[row.record];
        if (m_pass == 0 && record.used[frequency] + record.rejected[frequency] == 0)
            record.value[frequency] = std::round(row.reduced / row.cycle);
        const double reduced = row.reduced - row.cycle * record.value[frequency];
        const double robustWeight =
            RobustWeight(reduced / m_robustScale, tuning::FloatFullWeight[frequency],
                         m_solve.config.outlierFactor);
        if (robustWeight < LeastWeight && m_pass < tuning::MostPasses - 1) {
            ++record.rejected[frequency];
            return;
        }
        const double weight =
            robustWeight * SystemWeight(row, frequency) * ClassWeight(record.status);

        const bool hasBias = row.slot == SlotGlonass && m_common.biasCount > 0;
        const XYZPosition position = row.PositionPartials();
        const Partial partials[] = {{0, position.X},
                                    {1, position.Y},
                                    {2, position.Z},
                                    {AmbiguityColumn(period, row.record, frequency), row.cycle},
                                    {3 + frequency, row.megahertz}};
        AddObservation(std::span(partials, hasBias ? 5 : 4), reduced, weight, period);

        ++m_sums.used;
        m_sums.glonassUsed[frequency] += hasBias;
        m_sums.squares += Square(reduced);
        m_sums.weightedSquares += weight * Square(reduced);
        ++record.used[frequency];
        m_result.residuals.AddSatResidual(frequency, row.own.sat, time, reduced);
    }

    double SystemWeight(const DoubleDifference& row, int frequency) const
    {
        if (row.slot == SlotGlonass)
            return tuning::FloatGlonassWeight[frequency];
        return m_pass < tuning::SettledPass && IsBdsGeo(row.own.sat)
                   ? tuning::EarlyGeostationaryWeight
                   : 1;
    }

    /// Returns whether it removed any, which spoils the pass.
    bool ScreenFloatAmbiguities()
    {
        const int before = m_result.ambiguities.count();
        m_result.ambiguities.RemoveIf([this](const AmbRstInfo& record) {
            return IsUnsound(record, m_solve.config.minPeriodEpochs);
        });
        return m_result.ambiguities.count() < before;
    }

    /// Returns how far the rover moved.
    double SolvePass(MultiPeriodEq equations)
    {
        m_common.AddPriorConstraints(m_estimate.aprioriSigma, equations.periods.front());
        equations.Solve();
        for (PeriodEquations& period : equations.periods)
            ApplyFloatCorrections(period);
        const double move = m_common.Apply(equations.periods.front().increment);

        equations.ambInfos = m_result.ambiguities;
        equations.dof = m_sums.used - equations.ParamCount();
        equations.sigma0 =
            std::sqrt(equations.ReduceWeightedSum(m_sums.weightedSquares, &NormalEquations::rhs) /
                      equations.dof);
        equations.rms =
            std::sqrt(equations.ReduceWeightedSum(m_sums.squares, &NormalEquations::unweightedRhs) /
                      m_sums.used);
        m_robustScale = std::clamp(equations.rms,
                                   m_pass < tuning::LateFloatPass ? tuning::LeastEarlyFloatScale
                                                                  : tuning::LeastFloatScale,
                                   tuning::LargestScale);
        m_solved = std::move(equations);
        return move;
    }

    /// Notes in x0 what the period was reduced by, then moves its ambiguities.
    void ApplyFloatCorrections(PeriodEquations& period)
    {
        period.x0 = dMatrix(period.increment.Rows(), 1);
        period.x0.SetSubMatrix(0, 0, m_common.Values());
        for (const int record : period.ambInfoIndex) {
            for (int frequency = 0; frequency < FrequencyCount(m_mode); ++frequency) {
                const int column = AmbiguityColumn(period, record, frequency);
                double& value = m_result.ambiguities[record].value[frequency];
                period.x0(column, 0) = value;
                value += period.increment(column, 0);
            }
        }
        m_solve.maxPeriodAmbiguities =
            std::max(m_solve.maxPeriodAmbiguities, int(period.x0.Rows()) - m_common.Count());
    }

    /// A block per period, zero between the periods.
    dMatrix AmbiguityCofactors() const
    {
        const std::size_t c = m_solved.localCommon, count = m_solved.ParamCount() - c;
        dMatrix all(count, count);
        std::size_t first = 0;
        for (const PeriodEquations& period : m_solved.periods) {
            const std::size_t a = period.normal.Rows() - c;
            all.SetSubMatrix(first, first,
                             m_solved.PeriodFloatSolution(period).Q.SubMatrix(c, c, a, a));
            first += a;
        }
        return all;
    }

    void StoreFloatResult()
    {
        m_estimate.rover = m_common.rover;
        m_estimate.degreesOfFreedom = m_solved.dof;
        m_estimate.rms = m_solved.rms;
        m_estimate.sigma0 = m_solved.sigma0;
        m_estimate.covariance = BaselineCovariance(m_solved.qCommon, m_estimate) *
                                AveragedVarianceFactor(m_result.residuals);
        DescribeBaseline(m_estimate, m_solve.basePosition, m_result);
        m_result.ambiguityCovariance = AmbiguityCofactors() * Square(m_solved.sigma0);
        m_result.usageRatio = UsageRatio(m_solve, m_solved.dof + m_solved.ParamCount(),
                                         m_solve.firstPassObservations);
        m_solve.results.floatResults.push_back(std::move(m_result));
        m_solve.equations = std::move(m_solved);
        m_solve.roverPosition = m_common.rover;
    }

    StaticSolve& m_solve;
    int m_mode;
    CommonParameters m_common;
    SolveResultFloat m_result;
    BaselineEstimate m_estimate;
    MultiPeriodEq m_solved; // of the last pass that was solved
    int m_pass = 0;
    PassSums m_sums;
    double m_robustScale = tuning::FirstFloatScale;
};

} // namespace

bool StaticSolve::SolveFloat(int solutionMode)
{
    maxPeriodAmbiguities = 0;
    try {
        return FloatSolution(*this, solutionMode).Run();
    } catch (const kerv::matrix_error&) {
        return false;
    }
}

} // namespace mostrane

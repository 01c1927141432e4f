#include "stages/FixedNormals.h"

namespace mostrane {
namespace {

/// An observation with the few partials that it can have.
enum Column : int { ColumnReduced, ColumnX, ColumnY, ColumnZ, ColumnBias, ColumnZenith };
constexpr int MaxColumns = ColumnZenith + ZenithDelayModel::MaxPerSpan;
using Row = std::array<double, MaxColumns>;

/// The sums over all rows that share their parameters: one zenith-delay span, one frequency.
struct Block {
    std::array<Row, MaxColumns> weighted{}; // row' P row, lower triangle
    Row unweighted{};                       // row × reduced

    void AddProduct(const Row& row, double factor, int columns)
    {
        for (int i = 0; i < columns; ++i) {
            const double scaled = factor * row[i];
            for (int j = 0; j <= i; ++j)
                weighted[i][j] += scaled * row[j];
        }
    }
};

/// The double differences of a slot share their reference, so their covariance is diag(d) + r·11'.
/// Its inverse is diag(1/d) - (1/d)(1/d)' / (1/r + Σ 1/d): no matrix needs inverting.
struct SlotCorrelation {
    double inverseVariances = 0; // 1/r + Σ 1/d
    double referenceShare = 0;   // 1/r
    int reference = 0;
    Row rows{}; // Σ √weight / d × row

    /// The reference's residual is this, negated.
    double MeanReduced() const { return rows[ColumnReduced] / inverseVariances; }
};

class Accumulator {
public:
    Accumulator(StaticSolve& solve, const FixedIteration& iteration, SolveResultFixed& result)
        : m_solve(solve), m_iteration(iteration), m_zenith(iteration.zenith), m_result(result),
          m_differencer(solve, result.mode,
                        m_zenith.IsEstimated() ? TroposphereSource::GptWithGmf
                                               : TroposphereSource::Gpt,
                        iteration.common, result.ambiguities),
          m_distance((solve.roverPosition - solve.basePosition).Length()),
          m_columns(ColumnZenith + m_zenith.PerSpan()), m_secondHalf(solve.epochs.count() / 2),
          m_blocks(m_zenith.SpanCount() + 1), m_normals(iteration.common.Count() + m_zenith.Count())
    {
    }

    void AddEpoch(const StaticPeriod& period, int epochIndex)
    {
        if (epochIndex >= m_secondHalf) {
            m_normals.arcMeans.BeginStretch();
            m_secondHalf = m_solve.epochs.count();
        }
        const int span = m_zenith.SpanOf(epochIndex);
        for (int frequency = 0; frequency < FrequencyCount(m_result.mode); ++frequency) {
            const auto differences = m_differencer.Form(period, epochIndex, frequency);
            if (frequency == 0)
                NoteDop(differences);
            AddCorrelated(differences, m_solve.epochs[epochIndex].epoch, span, frequency);
        }
    }

    FixedNormals Finish()
    {
        for (int span = -1; span < m_zenith.SpanCount(); ++span) {
            for (int frequency = 0; frequency < FrequencyCount(m_result.mode); ++frequency)
                AddBlock(span, frequency);
        }
        return std::move(m_normals);
    }

private:
    void NoteDop(std::span<const DoubleDifference> differences)
    {
        m_directions.clear();
        for (const DoubleDifference& difference : differences)
            m_directions.push_back(
                m_differencer.roverFrame().ToNEU(difference.own.model.lineOfSight));
        const auto dop = ComputeDop(m_directions);
        for (std::size_t i = 0; dop && i < dop->size(); ++i) {
            m_result.minDop[i] = std::min(m_result.minDop[i], (*dop)[i]);
            m_result.maxDop[i] = std::max(m_result.maxDop[i], (*dop)[i]);
        }
    }

    void AddCorrelated(std::span<const DoubleDifference> differences, const Epoch& time, int span,
                       int frequency)
    {
        Block& block = m_blocks[span + 1][frequency];
        std::array<SlotCorrelation, ReferenceSlotCount> slots;
        for (const DoubleDifference& difference : differences) {
            const bool geostationary = IsBdsGeo(difference.own.sat);
            const double inverseVariance =
                1 / (Variance(difference.slot, difference.own) *
                     (geostationary ? tuning::GeostationaryVariance : 1));
            SlotCorrelation& slot = slots[difference.slot];
            if (slot.inverseVariances == 0) {
                slot.inverseVariances = slot.referenceShare =
                    1 / Variance(difference.slot, *difference.reference);
                slot.reference = difference.reference->sat;
            }
            slot.inverseVariances += inverseVariance;

            const Row row = RowOf(difference, span, frequency);
            const double weight = Weight(difference, geostationary, row[ColumnReduced], frequency);
            if (weight < LeastWeight) {
                ++m_result.ambiguities[difference.record].rejected[frequency];
                continue;
            }
            NoteUsed(difference, time, row[ColumnReduced], frequency);
            block.AddProduct(row, weight * inverseVariance, m_columns);
            const double share = std::sqrt(weight) * inverseVariance;
            m_residuals.push_back({difference.own.sat, difference.slot, share, row[ColumnReduced]});
            for (int i = 0; i < m_columns; ++i) {
                slot.rows[i] += share * row[i];
                block.unweighted[i] += row[i] * row[ColumnReduced];
            }
        }
        for (const SlotCorrelation& slot : slots) {
            if (slot.inverseVariances > 0) {
                block.AddProduct(slot.rows, -1 / slot.inverseVariances, m_columns);
                m_normals.arcMeans.Add(slot.reference, slot.referenceShare, -slot.MeanReduced());
            }
        }
        for (const auto& [sat, slot, weight, reduced] : m_residuals)
            m_normals.arcMeans.Add(sat, weight, reduced - slots[slot].MeanReduced());
        m_residuals.clear();
    }

    double Variance(int slot, const SingleDifference& single) const
    {
        return FixedObservationVariance(slot, single.model.sinRoverElevation, m_distance,
                                        single.combination);
    }

    Row RowOf(const DoubleDifference& difference, int span, int frequency) const
    {
        const double ambiguity = m_result.ambiguities[difference.record].value[frequency];
        const XYZPosition position = difference.PositionPartials();
        Row row = {difference.reduced - difference.cycle * ambiguity, position.X, position.Y,
                   position.Z, difference.megahertz};
        if (span >= 0) {
            const ZenithDelayModel::Partials partials = m_zenith.PartialsOf(difference);
            std::ranges::copy(partials, row.begin() + ColumnZenith);
            row[ColumnReduced] -= m_zenith.Delay(span, partials);
        }
        return row;
    }

    double Weight(const DoubleDifference& difference, bool geostationary, double reduced,
                  int frequency) const
    {
        const AmbRstInfo& record = m_result.ambiguities[difference.record];
        double weight = ClassWeight(frequency == 0 ? record.status : record.status2);
        if (difference.slot == SlotGlonass)
            weight *= tuning::FixedGlonassWeight;
        else if (geostationary && (frequency == 0 || m_iteration.number < tuning::SettledPass))
            weight *= tuning::FixedGeostationaryWeight;
        return weight * RobustWeight(reduced / m_iteration.robustScale, tuning::FixedFullWeight,
                                     m_solve.config.outlierFactor);
    }

    void NoteUsed(const DoubleDifference& difference, const Epoch& time, double reduced,
                  int frequency)
    {
        ++m_normals.used;
        m_normals.glonassUsed[frequency] += difference.slot == SlotGlonass;
        ++m_result.ambiguities[difference.record].used[frequency];
        m_result.residuals.AddSatResidual(frequency, difference.own.sat, time, reduced);
    }

    /// The parameter that a column of a block stands for, or -1.
    int ParameterOf(int column, int span, int frequency) const
    {
        if (column < ColumnBias)
            return column - ColumnX;
        if (column == ColumnBias)
            return m_iteration.common.biasCount > 0 ? 3 + frequency : -1;
        const int first = m_iteration.common.Count() + span * m_zenith.PerSpan();
        return span >= 0 ? first + column - ColumnZenith : -1;
    }

    void AddBlock(int span, int frequency)
    {
        const Block& block = m_blocks[span + 1][frequency];
        const bool muted = span >= 0 && span == m_iteration.mutedSpan;
        constexpr double NextToNothing = 1e-12; // the span's own parameters stay determined
        const double scale = Square(m_iteration.aprioriSigma) * (muted ? NextToNothing : 1);
        m_normals.squares += block.unweighted[ColumnReduced];
        m_normals.weightedSquares += scale * block.weighted[ColumnReduced][ColumnReduced];
        for (int i = ColumnX; i < m_columns; ++i) {
            const int row = ParameterOf(i, span, frequency);
            if (row < 0)
                continue;
            m_normals.rhs(row, 0) += scale * block.weighted[i][ColumnReduced];
            m_normals.unweightedRhs(row, 0) += block.unweighted[i];
            for (int j = ColumnX; j < m_columns; ++j) {
                if (const int column = ParameterOf(j, span, frequency); column >= 0)
                    m_normals.normal(row, column) +=
                        scale * block.weighted[std::max(i, j)][std::min(i, j)];
            }
        }
    }

    StaticSolve& m_solve;
    const FixedIteration& m_iteration;
    const ZenithDelayModel& m_zenith;
    SolveResultFixed& m_result;
    DoubleDifferencer m_differencer;
    double m_distance;
    int m_columns;
    int m_secondHalf;                           // the epoch at which it begins, until then
    std::vector<std::array<Block, 2>> m_blocks; // by span + 1 and frequency
    FixedNormals m_normals;
    std::vector<NEUPosition> m_directions;
    struct SatelliteResidual {
        int sat, slot;
        double weight, reduced;
    };
    std::vector<SatelliteResidual> m_residuals; // of one epoch
};

} // namespace

FixedNormals AccumulateFixedNormals(StaticSolve& solve, const FixedIteration& iteration,
                                    SolveResultFixed& result)
{
    ResetObservationCounts(result);
    result.minDop.fill(100);
    result.maxDop.fill(0);
    Accumulator accumulator(solve, iteration, result);
    for (const StaticPeriod& period : solve.periods) {
        for (int e = period.firstEpoch; e <= period.lastEpoch && !solve.IsStopped(); ++e)
            accumulator.AddEpoch(period, e);
    }
    result.RefreshResidualStatistics();
    return accumulator.Finish();
}

double FixedObservationVariance(int slot, double sinElevation, double distance,
                                const Combination& combination)
{
    const double atZenith = slot == SlotGlonass ? tuning::GlonassZenithSigma : tuning::ZenithSigma;
    const double byElevation =
        atZenith * (1 + tuning::HorizonSine) / (sinElevation + tuning::HorizonSine);
    const double byDistance = distance * tuning::DistanceSigma;
    return (Square(combination.a) + Square(combination.b)) * 2 *
           (Square(byElevation) + Square(byDistance));
}

std::optional<std::array<double, 5>> ComputeDop(std::span<const NEUPosition> directions)
{
    if (directions.size() <= 4)
        return std::nullopt;
    kerv::dMatrix normal(4, 4);
    for (const NEUPosition& direction : directions) {
        const double row[] = {direction.N, direction.E, direction.U, 1};
        for (int i = 0; i < 4; ++i) {
            for (int j = 0; j < 4; ++j)
                normal.Row(i)[j] += row[i] * row[j];
        }
    }
    try {
        const kerv::dMatrix Q = Inverse(normal);
        const double horizontal = Q(0, 0) + Q(1, 1), vertical = Q(2, 2), time = Q(3, 3);
        if (horizontal > 0 && vertical > 0 && time > 0)
            return std::array{std::sqrt(horizontal + vertical + time),
                              std::sqrt(horizontal + vertical), std::sqrt(horizontal),
                              std::sqrt(vertical), std::sqrt(time)};
    } catch (const kerv::matrix_error&) {
        // Singular: the epoch has no DOP, but its double differences are as good as any.
    }
    return std::nullopt;
}

} // namespace mostrane

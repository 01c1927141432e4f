#include "gnss/adjustment/AdjustmentPrecision.h"

#include "gnss/LocalFrame.h"
#include "gnss/adjustment/ResidualTests.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// Rounding can leave a variance of zero slightly negative.
double Root(double variance)
{
    return std::sqrt(std::max(0.0, variance));
}

Triple Sigmas(double sigma0, const Triple& cofactors)
{
    return sigma0 * Triple{Root(cofactors[0]), Root(cofactors[1]), Root(cofactors[2])};
}

/// The cofactors of east, north and up at a position.
Triple LocalCofactors(const NetworkModel& model, const Matrix3& cofactor, const Triple& position)
{
    const Matrix3 frame =
        LocalFrameAxes(position, model.datum.positioned, model.input.sourceEllipsoid);
    return Diagonal(Transposed(frame) * cofactor * frame);
}

/// Visits 0 to count - 1 and reports each new percentage between `from` and `from + span`.
template <class Visit>
void ForEachReporting(std::size_t count, const AdjustmentCallbacks& callbacks, int from, int span,
                      const char* text, Visit visit)
{
    int reported = -1;
    for (std::size_t k = 0; k < count; ++k) {
        StopIfCanceled(callbacks.cancel);
        const int percent = from + int(k * span / count);
        if (percent != reported)
            ReportAdjustmentProgress(callbacks, percent, text);
        reported = percent;
        visit(int(k));
    }
}

AdjustedPoint DescribePoint(const NetworkModel& model, const NetworkSolution& solution, int index)
{
    const NetworkPoint& source = model.points[index];
    AdjustedPoint point;
    point.name = model.network.points[index];
    point.xyz = source.approximate + solution.Correction(index);
    point.local =
        Transposed(model.points[model.datum.point].frame) * (point.xyz - model.datum.position);
    if (model.datum.positioned)
        point.geodetic = ToGeodetic(point.xyz, model.input.sourceEllipsoid);
    const Matrix3 cofactor = solution.PointCofactor(index);
    const Triple local = LocalCofactors(model, cofactor, point.xyz);
    point.cofactor = UpperTriangle(cofactor);
    point.horizontalCofactor = Root(local[0] + local[1]);
    point.verticalCofactor = Root(local[2]);
    point.horizontalHeld = !model.IsFree() && source.held[0];
    point.verticalHeld = !model.IsFree() && source.held[2];
    return point;
}

BaselineResidual DescribeBaseline(const NetworkModel& model, const NetworkSolution& solution,
                                  const AdjustmentResult& result, int index)
{
    const Baseline& observed = *model.network.baselines[index];
    const auto [from, to] = model.network.ends[index];
    BaselineResidual baseline;
    baseline.id = observed.id;
    // From the small corrections: geocentric coordinates are only good to a nanometre.
    baseline.residual =
        solution.Correction(to) - solution.Correction(from) - model.Misclosure(index);
    baseline.observedLength = Length(observed.delta);
    baseline.adjustedDelta = observed.delta + baseline.residual;
    baseline.adjustedLength = Length(baseline.adjustedDelta);

    const Matrix3 prior = SymmetricMatrix(model.CovarianceOf(index));
    const Matrix3 adjusted = solution.VectorCofactor(from, to);
    const Matrix3 residual = prior - adjusted;
    const Triple local =
        LocalCofactors(model, adjusted, 0.5 * (result.points[from].xyz + result.points[to].xyz));
    baseline.adjustedCofactor = UpperTriangle(adjusted);
    baseline.residualCofactor = UpperTriangle(residual);
    baseline.horizontalCofactor = Root(local[0] + local[1]);
    baseline.verticalCofactor = Root(local[2]);

    const double noise = solution.VectorCofactorNoise(from, to);
    for (int c = 0; c < 3; ++c) {
        if (result.degreesOfFreedom < 1 || !(residual[c][c] > std::max(1e-9 * prior[c][c], noise)))
            continue;
        baseline.anyTestable = baseline.testable[c] = true;
        baseline.maxStandardizedResidual =
            std::max(baseline.maxStandardizedResidual,
                     std::abs(baseline.residual[c]) / std::sqrt(residual[c][c]));
    }
    return baseline;
}

void CompareControls(const NetworkModel& model, AdjustmentResult& result)
{
    if (!model.datum.positioned || model.mode == AdjustmentMode::TwoDimensional)
        return;
    for (std::size_t i = 0; i < model.points.size(); ++i) {
        const ControlPoint* control = model.points[i].control;
        if (!control || control->use == ControlPointUse::Excluded)
            continue;
        const auto [east, north, up] =
            LocalDifference(result.points[i].xyz, control->coordinate, model.input.sourceEllipsoid);
        result.controlResiduals.push_back({control->id, control->use, east, north, up});
        if (model.points[i].weighted && control->horizontal)
            result.vtpv += (east * east + north * north) / std::pow(control->horizontalSigma, 2);
        if (model.points[i].weighted && control->vertical)
            result.vtpv += std::pow(up / control->verticalSigma, 2);
    }
}

/// The part of vᵀPv by which vectors of the same receivers contradict each other. The programs that
/// solve each vector for itself leave such closures, which say nothing about the network: only the
/// independent vectors count as observations.
double ContradictionWithinSessions(const NetworkModel& model, const AdjustmentResult& result,
                                   const CancelCallback& cancel)
{
    const IndependentVectors& independent = model.independent;
    std::vector<HeldComponents> held(independent.receiverCount, {true, true, true});
    std::vector<PointEquation> equations;
    double total = 0;
    for (std::size_t k = 0; k < result.baselines.size(); ++k) {
        const ReceiverPair& pair = independent.receivers[k];
        if (independent.covarianceFactors[k] <= 1) // no vector too many
            continue;
        const Matrix3 whitening = WhiteningMatrix(model.CovarianceOf(k)).value();
        equations.push_back({{pair.from, pair.to},
                             {-1.0 * whitening, whitening},
                             whitening * result.baselines[k].residual});
        for (const int receiver : {pair.from, pair.to}) {
            if (receiver != pair.representative)
                held[receiver] = {};
        }
    }
    if (equations.empty())
        return 0;
    const PointLeastSquares sessions(held, equations, cancel);
    for (const auto& [ends, blocks, right] : equations) {
        const Triple misfit =
            blocks[0] * sessions.Solution(ends[0]) + blocks[1] * sessions.Solution(ends[1]) - right;
        total += Dot(misfit, misfit);
    }
    return total;
}

template <class Record>
void ScaleCofactors(Record& record, double sigma0)
{
    record.precisionValid = true;
    record.sigmaHorizontal = sigma0 * record.horizontalCofactor;
    record.sigmaVertical = sigma0 * record.verticalCofactor;
    record.sigmaTotal = std::hypot(record.sigmaHorizontal, record.sigmaVertical);
}

void ScalePoints(const NetworkModel& model, AdjustmentResult& result)
{
    double weakest = -1;
    for (AdjustedPoint& point : result.points) {
        ScaleCofactors(point, result.sigma0);
        const Matrix3 cofactor = SymmetricMatrix(point.cofactor);
        const Triple sigmas = Sigmas(result.sigma0, LocalCofactors(model, cofactor, point.xyz));
        point.covariance = UpperTriangle(result.sigma0 * result.sigma0 * cofactor);
        point.sigmaEast = sigmas[0];
        point.sigmaNorth = sigmas[1];
        point.sigmaUp = sigmas[2];
        if (!(point.horizontalHeld && point.verticalHeld) && point.sigmaTotal > weakest) {
            weakest = point.sigmaTotal;
            result.weakestPoint = point.name;
        }
    }
}

void ScaleBaselines(AdjustmentResult& result, const CancelCallback& cancel)
{
    double weakest = -1;
    for (BaselineResidual& baseline : result.baselines) {
        StopIfCanceled(cancel);
        ScaleCofactors(baseline, result.sigma0);
        const Matrix3 adjusted = SymmetricMatrix(baseline.adjustedCofactor);
        baseline.sigmaDelta = Sigmas(result.sigma0, Diagonal(adjusted));
        baseline.sigmaResidual =
            Sigmas(result.sigma0, Diagonal(SymmetricMatrix(baseline.residualCofactor)));
        if (!(baseline.adjustedLength > 0))
            continue;
        const Triple along = (1 / baseline.adjustedLength) * baseline.adjustedDelta;
        baseline.sigmaLength = result.sigma0 * Root(Dot(along, adjusted * along));
        baseline.relativeLengthPrecision = baseline.sigmaLength / baseline.adjustedLength;
        baseline.relativeTotalPrecision = baseline.sigmaTotal / baseline.adjustedLength;
        if (baseline.relativeTotalPrecision > weakest) {
            weakest = baseline.relativeTotalPrecision;
            result.weakestBaseline = baseline.id;
        }
    }
}

} // namespace

void DescribeSolution(const NetworkModel& model, const NetworkSolution& solution,
                      const AdjustmentCallbacks& callbacks, AdjustmentResult& result)
{
    const auto& baselines = model.network.baselines;
    result.points.reserve(model.points.size());
    result.baselines.reserve(baselines.size());
    ForEachReporting(model.points.size(), callbacks, 55, 15, "计算点位精度",
                     [&](int k) { result.points.push_back(DescribePoint(model, solution, k)); });
    ForEachReporting(baselines.size(), callbacks, 70, 20, "计算基线残差与可检验性", [&](int k) {
        result.baselines.push_back(DescribeBaseline(model, solution, result, k));
        const Triple whitened =
            WhiteningMatrix(model.CovarianceOf(k)).value() * result.baselines.back().residual;
        result.vtpv += Dot(whitened, whitened);
    });
    result.vtpv -= ContradictionWithinSessions(model, result, callbacks.cancel);
    result.vtpv = std::max(result.vtpv, 0.0);
    CompareControls(model, result);
    if (result.degreesOfFreedom > 0)
        result.sigma0 = std::sqrt(result.vtpv / result.degreesOfFreedom);
    if (HasPosteriorPrecision(result)) {
        ScalePoints(model, result);
        ScaleBaselines(result, callbacks.cancel);
    }
}

} // namespace JqAlgorithm::Gnss

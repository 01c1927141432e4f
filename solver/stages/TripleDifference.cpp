#include "stages/Adjustment.h"
#include "stages/CarrierDifferences.h"
#include "stages/Tuning.h"

#include <optional>
#include <utility>

namespace mostrane {
namespace {

constexpr double L1Wavelength = 0.19029367279836487;

/// The normal equations of the three rover coordinates.
struct TripleDifferenceSums {
    std::array<XYZPosition, 3> normal{};
    XYZPosition rhs, unweightedRhs;
    double weightedSquares = 0, squares = 0;
    int count = 0;

    void Add(const XYZPosition& partials, double value, double weight)
    {
        for (int axis = 0; axis < 3; ++axis)
            normal[axis] = normal[axis] + partials * (weight * partials[axis]);
        rhs = rhs + partials * (weight * value);
        unweightedRhs = unweightedRhs + partials * value;
        weightedSquares += weight * Square(value);
        squares += Square(value);
        ++count;
    }
};

double WeightOf(int sat, double standardised, const SolveConfig& config)
{
    const double weight =
        RobustWeight(standardised, tuning::TripleFullWeight, config.outlierFactor);
    return weight > tuning::FittingWeight && IsBdsGeo(sat) ? weight / tuning::GeostationaryVariance
                                                           : weight;
}

/// A triple difference is the change of a double difference between neighbouring epochs of a
/// period.
TripleDifferenceSums Accumulate(StaticSolve& solver, const XYZPosition& rover, double scale,
                                bool withIonosphere)
{
    struct Previous {
        int index = -2;
        CarrierDifference difference;
    };
    TripleDifferenceSums sums;
    CarrierDifferences differences(solver, solver.ScreenedMode(), rover, withIonosphere);
    for (const StaticPeriod& period : solver.periods) {
        std::vector<Previous> previous(MaxSatellite + 1);
        for (int index = period.firstEpoch; index <= period.lastEpoch && !solver.IsStopped();
             ++index) {
            for (const CarrierDifference& now : differences.Form(solver.epochs[index], period)) {
                const auto [earlier, before] = std::exchange(previous[now.sat], {index, now});
                if (earlier != index - 1)
                    continue;
                for (const int carrier : differences.Carriers()) {
                    const double change = now.metres[carrier] - before.metres[carrier];
                    const double weight = WeightOf(now.sat, change / scale, solver.config);
                    if (weight > 0)
                        sums.Add(now.partials - before.partials, change, weight);
                }
            }
        }
    }
    return sums;
}

/// Nothing when the differences don't determine a position and its precision.
std::optional<BaselineEstimate> Adjust(const TripleDifferenceSums& sums, const XYZPosition& rover)
{
    if (sums.count <= 3)
        return {};
    const auto& [x, y, z] = sums.normal;
    kerv::dMatrix cofactors;
    try {
        cofactors = kerv::Inverse({3, 3, {x.X, x.Y, x.Z, y.X, y.Y, y.Z, z.X, z.Y, z.Z}});
    } catch (const kerv::matrix_error&) {
        return {};
    }
    XYZPosition step;
    for (int axis = 0; axis < 3; ++axis)
        step[axis] = sums.rhs.Dot({cofactors(axis, 0), cofactors(axis, 1), cofactors(axis, 2)});
    if (!std::isfinite(step.Length()))
        return {};

    const int freedom = sums.count - 3;
    const double variance = std::abs(sums.weightedSquares - sums.rhs.Dot(step)) / freedom;
    return BaselineEstimate{
        .rover = rover + step,
        .covariance = cofactors * variance,
        .degreesOfFreedom = freedom,
        .rms = std::sqrt(std::abs(sums.squares - sums.unweightedRhs.Dot(step)) / sums.count),
        .sigma0 = std::sqrt(variance)};
}

} // namespace

int StaticSolve::SolveTripleDifference()
{
    BaselineEstimate estimate{.rover = roverPosition, .rms = tuning::FirstTripleScale};
    int firstCount = 0;
    double usageRatio = 0; // stays 0 without convergence
    for (int iteration = 0; iteration < tuning::MostPasses; ++iteration) {
        const XYZPosition from = estimate.rover;
        const bool isNear = iteration > 0;
        const auto sums =
            Accumulate(*this, from, std::max(estimate.rms, tuning::LeastTripleScale), isNear);
        if (IsStopped())
            return STATIC_NOT_SOLVED;
        const auto adjusted = Adjust(sums, from);
        if (!adjusted)
            return STATIC_TRIPLE_DIFFERENCE_FAILED;
        estimate = *adjusted;
        if (iteration == 0)
            firstCount = sums.count;
        if (isNear && (estimate.rover - from).Length() < tuning::TripleStep) {
            usageRatio = UsageRatio(*this, sums.count, firstCount);
            break;
        }
    }

    // Eight phases go into one triple difference.
    estimate.aprioriSigma = std::sqrt(8.0) * config.phaseNoise * L1Wavelength;
    DescribeBaseline(estimate, basePosition, results.tdResult);
    results.tdResult.mode = std::min<int>(mode, ModeL1L2);
    results.tdResult.usageRatio = usageRatio;
    roverPosition = estimate.rover;
    return STATIC_TRIPLE_DIFFERENCE_SUCCEEDED;
}

} // namespace mostrane

#include "stages/Adjustment.h"

#include "stages/Tuning.h"

namespace mostrane {

void DescribeBaseline(const BaselineEstimate& estimate, const XYZPosition& base,
                      SolveResult& result)
{
    const kerv::dMatrix& covariance = estimate.covariance;
    const kerv::dMatrix rotation = NEURotationMatrix(estimate.rover.ToBLH());
    result.baseline = estimate.rover - base;
    result.length = result.baseline.Length();
    result.heightDifference = NEUPosition(base, estimate.rover).U;
    result.horizontalDistance =
        std::sqrt(std::max(0.0, Square(result.length) - Square(result.heightDifference)));
    result.degreesOfFreedom = estimate.degreesOfFreedom;
    result.varianceRatio = Square(estimate.sigma0 / estimate.aprioriSigma);
    result.ecefCovariance = covariance;
    result.neuCovariance = rotation * covariance * rotation.Transposed();
    result.rms = estimate.rms;
    result.sigma0 = estimate.sigma0;

    result.positionSigma = result.lengthSigma = result.relativePrecision = 0;
    const bool sameAntenna = result.length < tuning::Nothing && estimate.rms < tuning::Nothing;
    if (sameAntenna)
        return;
    const double length = std::max(result.length, 1e-8);
    double variance = 0, varianceAlong = 0;
    for (int axis = 0; axis < 3; ++axis) {
        variance += covariance(axis, axis);
        varianceAlong += Square(result.baseline[axis] / length) * covariance(axis, axis);
    }
    result.positionSigma = std::sqrt(variance);
    result.lengthSigma = std::sqrt(varianceAlong);
    result.relativePrecision = result.positionSigma / length * 1e6;
}

double UsageRatio(const SolveData& data, int keptObservations, int firstObservations)
{
    if (data.inputSpan <= 0)
        return 0;
    constexpr double NotZero = 0.0001;
    return keptObservations / (firstObservations + NotZero) * data.differenceSpan / data.inputSpan;
}

} // namespace mostrane

#include "gnss/adjustment/ResidualTests.h"

#include "Errors.h"
#include "gnss/AdjustmentProgress.h"
#include "gnss/Matrix3.h"
#include "gnss/adjustment/Distributions.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

int CountSet(const std::array<bool, 3>& flags)
{
    return int(std::count(flags.begin(), flags.end(), true));
}

} // namespace

bool HasPosteriorPrecision(const AdjustmentResult& result)
{
    return result.degreesOfFreedom > 0 && std::isfinite(result.sigma0);
}

void TestVarianceFactor(double referenceFactor, AdjustmentResult& result)
{
    ChiSquareTest& test = result.chiSquare;
    if (!HasPosteriorPrecision(result)) {
        test.note = "网络没有冗余观测，不能计算 χ²";
        return;
    }
    const auto accepts = [&](double value) { return test.lower <= value && value <= test.upper; };
    test.tested = true;
    test.lower = ChiSquareQuantile(test.alpha / 2, result.degreesOfFreedom);
    test.upper = ChiSquareQuantile(1 - test.alpha / 2, result.degreesOfFreedom);
    test.target = (test.lower + test.upper) / 2;
    test.statistic = result.vtpv / (referenceFactor * referenceFactor);
    test.passed = accepts(test.statistic);

    const double suggested = std::sqrt(result.vtpv / test.target);
    if (!(std::isfinite(suggested) && suggested > 0))
        return;
    test.suggestedFactorValid = true;
    test.suggestedReferenceFactor = suggested;
    test.suggestedFactorStatistic = result.vtpv / (suggested * suggested);
    test.suggestedFactorPassed = accepts(test.suggestedFactorStatistic);
    test.sigmaRatio = result.sigma0 / suggested;
    for (BaselineResidual& baseline : result.baselines)
        baseline.maxStandardizedResidual /= suggested;
}

void TestOutliers(AdjustmentResult& result)
{
    TauTest& test = result.tau;
    for (const BaselineResidual& baseline : result.baselines)
        test.testableComponents += CountSet(baseline.testable);
    if (result.degreesOfFreedom <= 1)
        test.note = "自由度须大于 1";
    else if (!HasPosteriorPrecision(result) || result.sigma0 <= 0)
        test.note = "验后单位权中误差不可用或为零";
    else if (test.testableComponents == 0)
        test.note = "没有具有正残差方差的基线分量";
    if (!test.note.empty())
        return;

    test.tested = true;
    test.critical = TauCriticalValue(result.degreesOfFreedom, test.testableComponents, test.alpha);
    for (BaselineResidual& baseline : result.baselines) {
        for (int c = 0; c < 3; ++c) {
            if (baseline.testable[c])
                baseline.tau[c] = std::abs(baseline.residual[c]) / baseline.sigmaResidual[c];
            baseline.tauExceeded[c] = baseline.tau[c] > test.critical;
        }
        test.flaggedComponents += CountSet(baseline.tauExceeded);
        test.flaggedBaselines += CountSet(baseline.tauExceeded) > 0;
    }
}

void CheckBaselineComponents(const NetworkInput& input, AdjustmentResult& result,
                             const JqShared::CancelCallback& cancel)
{
    const bool isFree = result.mode == AdjustmentMode::Free;
    result.checkedBaselines = result.exceededBaselines = result.exceededComponents = 0;
    for (BaselineResidual& baseline : result.baselines) {
        StopIfCanceled(cancel);
        baseline.checkLimit =
            3 * std::hypot(input.baselineCheckFixedError,
                           baseline.observedLength * input.baselineCheckProportionalErrorPpm / 1e6);
        Require(std::isfinite(baseline.checkLimit), "基线分量检核限差超出有限数值范围");
        baseline.checked = baseline.anyTestable && (isFree || baseline.hasFreeResidual);
        baseline.checkValues = {};
        if (baseline.checked)
            baseline.checkValues = baseline.residual - (isFree ? Triple{} : baseline.freeResidual);
        for (int c = 0; c < 3; ++c) {
            baseline.componentExceeded[c] =
                baseline.testable[c] && std::abs(baseline.checkValues[c]) > baseline.checkLimit;
        }
        baseline.checkExceeded = CountSet(baseline.componentExceeded) > 0;
        result.checkedBaselines += baseline.checked;
        result.exceededBaselines += baseline.checkExceeded;
        result.exceededComponents += CountSet(baseline.componentExceeded);
    }
}

} // namespace JqAlgorithm::Gnss

#include "gnss/screening/WrongControls.h"

#include "gnss/adjustment/Distributions.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {
namespace {

using Eigen::Index;
using Eigen::VectorXd;

// That a sound network gets a suspect. By trial with four to eight controls: less would miss a
// height that is 0.3 m off among five of 3 cm.
constexpr double FalseAlarm = 0.05;

/// Those of the fit with the smallest sum of absolute residuals. Least squares would spread a gross
/// error over all points.
VectorXd LeastAbsoluteResiduals(const SimilarityModel& model)
{
    constexpr int passes = 60;
    constexpr double smallest = 1e-5;
    VectorXd residuals = VectorXd::Ones(model.observed.size());
    for (int pass = 0; pass < passes; ++pass) {
        const VectorXd roots = residuals.cwiseAbs().cwiseMax(smallest).cwiseSqrt().cwiseInverse();
        const auto fit =
            FitLeastSquares(roots.asDiagonal() * model.design, roots.cwiseProduct(model.observed));
        if (!fit)
            return VectorXd::Zero(residuals.size());
        residuals = model.observed - model.design * fit->unknowns;
    }
    return residuals;
}

/// In how many ways `chosen` of `count` can be the wrong ones.
double Combinations(int count, int chosen)
{
    double combinations = 1;
    for (int i = 0; i < chosen; ++i)
        combinations *= double(count - i) / (i + 1);
    return combinations;
}

struct PointResiduals {
    int point = 0;
    int rows = 0;
    double largest = 0;
    double sumOfSquares = 0;
};

/// By size; only points that have a row of this group.
std::vector<PointResiduals> ResidualsByPoint(const SimilarityModel& model,
                                             const VectorXd& residuals, ComponentGroup group)
{
    std::vector<PointResiduals> points;
    for (Index k = 0; k < residuals.size(); ++k) {
        if (GroupOf(model.rows[k]) != group)
            continue;
        if (points.empty() || points.back().point != model.rows[k].point)
            points.push_back({model.rows[k].point});
        PointResiduals& point = points.back();
        ++point.rows;
        point.largest = std::max(point.largest, std::abs(residuals[k]));
        point.sumOfSquares += residuals[k] * residuals[k];
    }
    std::ranges::sort(points, {}, &PointResiduals::largest);
    return points;
}

} // namespace

WrongControls FindWrongControls(const SimilarityModel& model, std::size_t pointCount,
                                double networkSigma)
{
    const VectorXd residuals = LeastAbsoluteResiduals(model);
    const bool isShift = model.design.cols() == 3;
    WrongControls wrong(pointCount);
    for (const ComponentGroup group : {HorizontalGroup, VerticalGroup}) {
        const auto points = ResidualsByPoint(model, residuals, group);
        const int count = int(points.size());
        // Turns and the scale take two unknowns of each group.
        int freedom = (group == HorizontalGroup ? -2 : -1) - (isShift ? 0 : 2);
        double sumOfSquares = 0;
        for (int sound = 0; sound < count; ++sound) {
            const PointResiduals& next = points[sound];
            if (2 * sound > count && sound >= 3 && freedom > 0) {
                const double sigma = std::max(std::sqrt(sumOfSquares / freedom), networkSigma);
                const double level = FalseAlarm / next.rows / Combinations(count, count - sound);
                if (next.largest > StudentCriticalValue(freedom, level) * sigma) {
                    for (int k = sound; k < count; ++k)
                        wrong[points[k].point][group] = true;
                    break;
                }
            }
            freedom += next.rows;
            sumOfSquares += next.sumOfSquares;
        }
    }
    return wrong;
}

} // namespace JqAlgorithm::Gnss

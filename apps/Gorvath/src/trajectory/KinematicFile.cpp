#include "trajectory/KinematicFile.h"

#include "OrderStatistics.h"
#include "baseline/ArcPlot.h"
#include "gnss/Matrix3.h"
#include "gnss/document/LenientJson.h"
#include "trajectory/TrajectoryRun.h"

namespace Gorvath {

using namespace JqAlgorithm::Gnss;
using JqIO::Gnss::NumbersToJson;

namespace {

/// A base that writes a file an hour leaves a step without observations between two of them. Where
/// the period ends with the base's file, it goes on for one interval, so that no photo falls in.
Period BeyondBaseFile(Period period, const JqDomain::Gnss::ObservationFile& base)
{
    constexpr double Slack = 0.001, LongestStep = 30;
    const double step = std::min(base.interval, LongestStep);
    if (period.start <= base.startGps + Slack)
        period.start -= step;
    if (period.end >= base.endGps - Slack)
        period.end += step;
    return period;
}

} // namespace

QJsonObject SolveKinematicFile(const QJsonObject& request, Exchange& exchange)
{
    const TrajectoryTask task(request);
    const Trajectory trajectory =
        SolveTrajectory(task, BeyondBaseFile(RequestedPeriod(request), task.base), exchange);
    const auto& epochs = trajectory.epochs;
    const auto lastFixed = std::ranges::find_if(epochs.rbegin(), epochs.rend(),
                                                [](const auto& epoch) { return epoch.IsFixed(); });
    const SolvedEpoch& shown = lastFixed == epochs.rend() ? epochs.back() : *lastFixed;
    const auto fixed = int(std::ranges::count_if(epochs, &SolvedEpoch::IsFixed));

    const auto variance = [&](int axis) {
        return std::pow(std::max(shown.sigmas[axis], 0.003), 2);
    };
    // Without RTKLIB's correlations, which may be indefinite.
    const Covariance covariance{variance(0), 0, 0, variance(1), 0, variance(2)};
    const QString summary =
        QString("动态轨迹：%1 个历元，固定 %2 个").arg(epochs.size()).arg(fixed);
    return {{"engine", TrajectoryEngine},
            {"status", shown.IsFixed() ? "Fixed" : "Float"},
            {"frequencyMode", "PPK"},
            {"delta", NumbersToJson(shown.position - task.base.position)},
            {"covariance", NumbersToJson(covariance)},
            {"hasRatio", true},
            {"ratio", shown.ratio},
            {"ratioThreshold", task.RatioThreshold()},
            {"satellites", shown.satellites},
            {"solutionEpochs", int(epochs.size())},
            {"expectedEpochs", trajectory.observedEpochs},
            {"fixedEpochs", fixed},
            {"qualifiedEpochs", fixed},
            {"configuration", trajectory.configuration},
            {"ppkBaseWarning", trajectory.baseWarning},
            {"message", trajectory.MessageOf(summary)}};
}

} // namespace Gorvath

#include "trajectory/RecordPoints.h"

#include "ErrorText.h"
#include "OrderStatistics.h"
#include "coordinates/CoordinateRecords.h"
#include "gnss/LocalFrame.h"
#include "gnss/document/LenientJson.h"
#include "gnss/document/ObservationFileJson.h"
#include "trajectory/TrajectoryRun.h"

#include <QDir>

namespace Gorvath {
namespace {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqIO::Gnss::NumbersToJson;

std::vector<ObservationFile> PointsOf(const QJsonObject& request)
{
    std::vector<ObservationFile> points;
    JqIO::Gnss::AppendRecordsFromJson(request[u"ppkOccupations"], points,
                                      JqIO::Gnss::ObservationFileFromJson);
    if (points.empty()) // the task has satellites of its own, and so a run of its own
        points.push_back(JqIO::Gnss::ObservationFileFromJson(request[u"rover"].toObject()));
    return points;
}

std::vector<SolvedEpoch> EpochsOn(const ObservationFile& point,
                                  const std::vector<SolvedEpoch>& trajectory)
{
    constexpr double HalfStep = 0.0005; // periods are entered to the millisecond
    std::vector<SolvedEpoch> epochs;
    std::ranges::copy_if(trajectory, std::back_inserter(epochs), [&](const SolvedEpoch& epoch) {
        return epoch.time >= point.startGps - HalfStep && epoch.time <= point.endGps + HalfStep;
    });
    return epochs;
}

Triple MeanPosition(const std::vector<SolvedEpoch>& epochs)
{
    Triple sum{};
    for (const SolvedEpoch& epoch : epochs)
        sum = sum + epoch.position;
    return (1.0 / double(epochs.size())) * sum;
}

/// Along the local axes: east, north, up.
Triple Scatter(const std::vector<SolvedEpoch>& epochs, const Triple& mean, const Matrix3& axes)
{
    Triple squares{};
    for (const SolvedEpoch& epoch : epochs) {
        const Triple local = Transposed(axes) * (epoch.position - mean);
        for (int i = 0; i < 3; ++i)
            squares[i] += local[i] * local[i] / double(epochs.size());
    }
    return {std::sqrt(squares[0]), std::sqrt(squares[1]), std::sqrt(squares[2])};
}

/// What a longer stay wouldn't improve: the base's reflections and the troposphere.
constexpr Triple LastingError{0.005, 0.005, 0.010};

QJsonObject SolvePoint(const ObservationFile& point, std::vector<SolvedEpoch> epochs,
                       const TrajectoryTask& task, const Trajectory& trajectory)
{
    Require(!epochs.empty(), "记录点时段内没有解出历元：" + point.station);
    const int solved = int(epochs.size());
    std::vector<SolvedEpoch> fixes = AgreeingFixes(epochs);
    const int fixed = int(fixes.size());
    if (fixed > 0)
        epochs = std::move(fixes);
    const Triple antenna = MeanPosition(epochs);
    const Matrix3 axes = LocalFrameAxes(antenna, true, {});
    const Triple scatter = Scatter(epochs, antenna, axes);
    Matrix3 local{};
    for (int i = 0; i < 3; ++i)
        local[i][i] =
            scatter[i] * scatter[i] / double(epochs.size()) + LastingError[i] * LastingError[i];
    std::vector<double> ratios;
    for (const SolvedEpoch& epoch : epochs)
        ratios.push_back(epoch.ratio);
    return {{"success", true},
            {"message", trajectory.MessageOf(fixed ? "固定解" : "浮点解：整周模糊度未能固定")},
            {"ppkBaseWarning", trajectory.baseWarning},
            {"engine", TrajectoryEngine},
            {"status", fixed ? "Fixed" : "Float"},
            {"frequencyMode", "PPK"},
            {"reference", NumbersToJson(task.base.position)},
            {"delta", NumbersToJson(antenna - axes * point.antennaDelta - task.base.position)},
            {"covariance", NumbersToJson(UpperTriangle(axes * local * Transposed(axes)))},
            {"hasRms", true},
            {"rms", Length(scatter)},
            {"hasRatio", true},
            {"ratio", JqAlgorithm::MedianOf(std::move(ratios))},
            {"ratioThreshold", task.RatioThreshold()},
            {"satellites", std::ranges::min(epochs, {}, &SolvedEpoch::satellites).satellites},
            {"solutionEpochs", solved},
            {"fixedEpochs", fixed},
            {"qualifiedEpochs", fixed},
            {"configuration", trajectory.configuration}};
}

} // namespace

QJsonObject SolveRecordPoints(const QJsonObject& request, Exchange& exchange)
{
    const TrajectoryTask task(request);
    Trajectory trajectory;
    std::string failure; // the other tasks of a group start no worker: each looks into its folder
    (void)JqShared::Attempt(&failure, [&] {
        constexpr Period WholeFile{0, 1e11};
        trajectory = SolveTrajectory(task, WholeFile, exchange);
    });
    QJsonObject asked;
    for (const ObservationFile& point : PointsOf(request)) {
        const QString folder = exchange.Path(QString("point-%1").arg(point.recordIndex));
        QDir().mkpath(folder);
        QJsonObject result;
        std::string error;
        if (!JqShared::Attempt(&error, [&] {
                RequireNoError(failure);
                const auto epochs = EpochsOn(point, trajectory.epochs);
                WriteTrajectory(folder + "/solution.pos", epochs);
                result = SolvePoint(point, epochs, task, trajectory);
            }))
            result = FailureResult(error);
        SaveOutput(folder + "/result.json", result);
        if (point.recordIndex == task.rover.recordIndex)
            asked = result;
    }
    Require(asked[u"success"].toBool(), asked[u"message"].toString());
    return asked;
}

} // namespace Gorvath

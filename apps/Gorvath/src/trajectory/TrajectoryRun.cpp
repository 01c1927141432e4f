#include "trajectory/TrajectoryRun.h"

#include "ErrorText.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ObservationSelectionJson.h"
#include "gnss/document/ProcessingSettingsJson.h"
#include "gnss/results/PpkTrajectoryReader.h"
#include "rtklib/RtklibProcess.h"
#include "text/Utf8.h"
#include "trajectory/RtklibOptions.h"
#include "trajectory/TrajectoryInput.h"

#include <QDir>

namespace Gorvath {
namespace {

using namespace JqIO::Gnss;

/// One direction of time. A run that is given up, or that fails, leaves no process.
class DirectionRun {
public:
    DirectionRun(const TrajectoryTask& task, Direction direction, const Exchange& exchange)
        : m_forward(direction == Direction::Forward),
          m_solution(exchange.Path(Name(m_forward) + ".pos")),
          m_process("rnx2rtkp", Arguments(task, direction, exchange), exchange.Path("."))
    {
    }

    bool IsRunning() { return !m_process.EndsWithin(50); }

    /// The share of the period that it has passed.
    double Progress(Period period)
    {
        // "processing : 2026/01/06 02:10:00 Q=1", ever again on one line
        const QByteArray messages = m_process.TakeMessages();
        if (const auto last = messages.lastIndexOf("processing : ");
            last >= 0 && messages.size() >= last + 32) {
            (void)JqShared::Attempt(nullptr, [&] {
                const QByteArray time = messages.mid(last + 13, 19) + ".000 0 0 0 0 0";
                const double seconds = ParseTrajectoryLine(time.toStdString()).time;
                const double share = (seconds - period.start) / (period.end - period.start);
                m_share = std::clamp(m_forward ? share : 1 - share, m_share, 1.0);
            });
        }
        return m_share;
    }

    std::vector<SolvedEpoch> TakeEpochs()
    {
        m_process.RequireSuccess();
        auto epochs = ReadSolvedEpochs(m_solution);
        QFile::remove(m_solution);
        return epochs;
    }

private:
    static QString Name(bool forward) { return forward ? "forward" : "backward"; }

    static QStringList Arguments(const TrajectoryTask& task, Direction direction,
                                 const Exchange& exchange)
    {
        const QString name = Name(direction == Direction::Forward);
        SaveOutput(exchange.Path(name + ".conf"),
                   RtklibOptions(task.settings, task.base, task.rover, direction).toUtf8());
        QStringList arguments{"-k",        name + ".conf", "-o",     name + ".pos",
                              "rover.obs", "base.obs",     "nav.rnx"};
        for (const std::string& product : task.settings.preciseFiles)
            arguments << ToQString(product);
        return arguments;
    }

    bool m_forward;
    QString m_solution;
    RtklibProcess m_process;
    double m_share = 0;
};

/// The option "pos1-soltype": 0 forward, 1 backward, 2 both.
std::vector<SolvedEpoch> SolveBothWays(const TrajectoryTask& task, Period period,
                                       Exchange& exchange)
{
    const double wanted =
        *JqAlgorithm::Gnss::OptionNumber(task.settings.options.at("pos1-soltype"));
    std::vector<std::unique_ptr<DirectionRun>> runs;
    if (wanted != 1)
        runs.push_back(std::make_unique<DirectionRun>(task, Direction::Forward, exchange));
    if (wanted != 0)
        runs.push_back(std::make_unique<DirectionRun>(task, Direction::Backward, exchange));

    for (bool running = true; running;) {
        running = false;
        double share = 1;
        for (const auto& run : runs) {
            running |= run->IsRunning();
            share = std::min(share, run->Progress(period));
        }
        exchange.ThrowIfCanceled();
        constexpr int FirstPercent = 30, LastPercent = 95;
        exchange.Report(FirstPercent + int(share * (LastPercent - FirstPercent)), "正在解算轨迹");
    }
    auto epochs = runs.front()->TakeEpochs();
    return runs.size() == 1 ? epochs : MergeDirections(epochs, runs.back()->TakeEpochs());
}

} // namespace

TrajectoryTask::TrajectoryTask(const QJsonObject& json)
    : request(json), base(ObservationFileFromJson(json[u"base"].toObject())),
      rover(ObservationFileFromJson(json[u"rover"].toObject())),
      settings(ProcessingSettingsFromJson(json[u"settings"].toObject())),
      selections(ObservationSelectionsFromJson(json[u"observationSelections"].toArray()))
{
    RequireNoError(JqAlgorithm::Gnss::ValidateProcessingSettings(settings));
    Require(base.hasPosition, "缺少近似坐标，请在观测属性中填写：" + base.name);
}

double TrajectoryTask::RatioThreshold() const
{
    return *JqAlgorithm::Gnss::OptionNumber(settings.options.at("pos2-arthres"));
}

Trajectory SolveTrajectory(const TrajectoryTask& task, Period period, Exchange& exchange)
{
    exchange.Report(12, "正在读取观测");
    const RoverEpochs rover = WriteTrajectoryInput(task, period, exchange);
    Trajectory trajectory{SolveBothWays(task, rover.period, exchange), rover.count};
    Require(!trajectory.epochs.empty(),
            "没有解出任何历元，请检查基站与流动站的共同时段、共同卫星和导航文件");
    WriteTrajectory(exchange.Path("trajectory.pos"), trajectory.epochs);
    QFile::remove(exchange.Path("solution.pos"));
    Require(QFile::copy(exchange.Path("trajectory.pos"), exchange.Path("solution.pos")),
            "无法保存解算资料：solution.pos");
    trajectory.configuration =
        QString("engine=%1\n").arg(TrajectoryEngine) +
        RtklibOptions(task.settings, task.base, task.rover, Direction::Forward);
    SaveOutput(exchange.Path("effective.conf"), trajectory.configuration.toUtf8());
    return trajectory;
}

} // namespace Gorvath

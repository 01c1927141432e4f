#include "trajectory/TrajectoryRun.h"

#include "Errors.h"
#include "gnss/Matrix3.h"
#include "gnss/results/PpkTrajectoryReader.h"
#include "rtklib/RtklibProcess.h"
#include "text/Utf8.h"
#include "trajectory/OrbitChecks.h"
#include "trajectory/RtklibOptions.h"

namespace Gorvath {
namespace {

using namespace JqAlgorithm::Gnss;

/// One direction of time. A run that is given up, or that fails, leaves no process.
class DirectionRun {
public:
    DirectionRun(const TrajectoryTask& task, const TrajectoryModel& model, Direction direction,
                 const Exchange& exchange)
        : m_forward(direction == Direction::Forward),
          m_solution(exchange.Path(Name(m_forward) + ".pos")),
          m_process("rnx2rtkp", Arguments(task, model, direction, exchange), exchange.Path("."))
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
                const double seconds = JqIO::Gnss::ParseTrajectoryLine(time.toStdString()).time;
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

    static QStringList Arguments(const TrajectoryTask& task, const TrajectoryModel& model,
                                 Direction direction, const Exchange& exchange)
    {
        const QString name = Name(direction == Direction::Forward);
        SaveOutput(exchange.Path(name + ".conf"), RtklibOptions(task, model, direction).toUtf8());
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

TrajectoryModel ChooseModel(Period observed, OrbitChecks& checks)
{
    // Within a few minutes the troposphere can't be told from the height.
    constexpr double ShortestForTroposphere = 600;
    const Triple baseMark = checks.BaseMark();
    return {baseMark, observed.end - observed.start >= ShortestForTroposphere &&
                          checks.RoverLeavesLevelOf(baseMark)};
}

/// The option "pos1-soltype": 0 forward, 1 backward, 2 both.
std::vector<SolvedEpoch> SolveBothWays(const TrajectoryTask& task, const TrajectoryModel& model,
                                       Period period, Exchange& exchange)
{
    const double wanted = task.Option("pos1-soltype");
    std::vector<std::unique_ptr<DirectionRun>> runs;
    if (wanted != 1)
        runs.push_back(std::make_unique<DirectionRun>(task, model, Direction::Forward, exchange));
    if (wanted != 0)
        runs.push_back(std::make_unique<DirectionRun>(task, model, Direction::Backward, exchange));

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

Trajectory SolveTrajectory(const TrajectoryTask& task, Period period, Exchange& exchange)
{
    exchange.Report(12, "正在读取观测");
    auto input = ReadTrajectoryInput(task, period, [&] { exchange.ThrowIfCanceled(); });
    const Period observed = input.RoverPeriod();
    Trajectory trajectory{.observedEpochs = int(input.rover.size())};
    OrbitChecks checks(task, input);
    checks.MarkPhaseJumps();
    const TrajectoryModel model = ChooseModel(observed, checks);
    WriteTrajectoryInput(std::move(input), exchange);

    trajectory.epochs = SolveBothWays(task, model, observed, exchange);
    Require(!trajectory.epochs.empty(),
            "没有解出任何历元，请检查基站与流动站的共同时段、共同卫星和导航文件");
    const Triple shift = task.base.position - model.baseMark;
    for (SolvedEpoch& epoch : trajectory.epochs)
        epoch.position = epoch.position + shift;
    if (const double error = Length(shift); error > 0) // all photos are off by as much
        trajectory.baseWarning = QString("基站坐标与其观测值相差约 %1 m，请核对：%2")
                                     .arg(error, 0, 'f', 0)
                                     .arg(ToQString(task.base.name));

    WriteTrajectory(exchange.Path("trajectory.pos"), trajectory.epochs);
    WriteTrajectory(exchange.Path("solution.pos"), trajectory.epochs);
    trajectory.configuration = QString("engine=%1\n").arg(TrajectoryEngine) +
                               RtklibOptions(task, model, Direction::Forward);
    SaveOutput(exchange.Path("effective.conf"), trajectory.configuration.toUtf8());
    return trajectory;
}

} // namespace Gorvath

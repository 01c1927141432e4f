#include "BastolinWindow.h"
#include "ErrorText.h"
#include "app/ProgramFolders.h"
#include "baselines/GnssBaselineRunController.h"
#include "baselines/GnssImportController.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/SimulatedRinex.h"
#include "gnss/baselines/TaskSignatures.h"
#include "gnss/store/ProcessingDirectory.h"

#include <QProgressBar>

using namespace JqDomain::Gnss;

namespace JqBenchmark {

namespace {

/// As many files of one session give 2,278 baselines.
ProjectOnDisk SessionOf(int files)
{
    std::vector<ObservationFile> session;
    for (int i = 0; i < files; ++i)
        session.push_back(JqTest::StaticFile("S" + std::to_string(100 + i)));
    ProjectOnDisk disk(std::move(session));
    RequireNoError(JqIO::Gnss::WriteProject(disk.project.projectFilePath, disk.project));
    return disk;
}

/// Leaves what the worker leaves, without solving anything.
std::vector<BaselineProcessingResult> SolveAtOnce(const Project& project,
                                                  const std::vector<std::string>& ids,
                                                  const JqShared::CancelCallback& canceled,
                                                  const JqShared::ProgressCallback& progress,
                                                  const JqService::Gnss::TaskResultCallback& done)
{
    std::vector<BaselineProcessingResult> results;
    for (const std::string& id : ids) {
        if (canceled())
            break;
        progress(40, "多频联合估计");
        BaselineTask task = *std::ranges::find(project.tasks, id, &BaselineTask::id);
        JqTest::Solve(task);
        auto& result = results.emplace_back();
        result.success = true;
        result.taskId = id;
        result.solution = task.result;
        result.inputSignature = JqService::Gnss::TaskInputSignature(project, task);
        result.directory = JqIO::Gnss::AcquireProcessingDirectory(project, id);
        result.directoryPath = *result.directory;
        const auto write = [&](const char* name, const QByteArray& bytes) {
            JqTest::WriteBytes(ToQString(result.directoryPath) + '/' + name, bytes);
        };
        for (const char* name :
             {"request.json", "progress.json", "result.json", "ambiguities.json"})
            write(name, "{}");
        write("residual-plot.json", R"({"residualFile":"residual.bin"})");
        write("residual.bin", QByteArray(50'000, 'r'));
        write("solution.pos", QByteArray(20'000, 's'));
        write("effective.conf", QByteArray(2'000, 'c'));
        write("worker.log", QByteArray(2'000, 'l'));
        done(result);
    }
    return results;
}

void SolveBaselines(benchmark::State& state)
{
    const ProjectOnDisk disk = SessionOf(68);
    BastolinWindow bastolin;
    bastolin.open(disk.project.projectFilePath);
    bastolin.part<DuVazuVa::GnssBaselineRunController>().setTaskProcessor(SolveAtOnce);
    const auto& project = bastolin.context.state.project();
    for ([[maybe_unused]] auto round : state) {
        Watch(state, "run", [&] { bastolin.run("gnssProcessAllBaselines"); });
        QElapsedTimer clock;
        clock.start();
        Watch(state, "again", [&] { bastolin.run("gnssProcessAllBaselines"); });
        state.counters["again_s"] = double(clock.elapsed()) / 1000;
        Watch(state, "save", [&] { bastolin.run("gnssSaveProject"); });
        Watch(state, "save_as", [&] {
            bastolin.answers.choose(disk.folder.path("copy/网.vezevo"));
            bastolin.run("gnssSaveProjectAs");
        });
        Require(!bastolin.context.state.isModified() && project.tasks.back().current, "not saved");
        auto& controller = bastolin.context.state.controller();
        Watch(state, "height", [&] {
            bastolin.context.state.finishEdit(
                controller.BatchUpdateObservations({project.files.front().id}, {}, {}, {}, 1.5));
            bastolin.finish();
        });
        Watch(state, "settings", [&] {
            auto settings = project.processingSettings;
            settings.interval = 15;
            bastolin.context.state.finishEdit(
                controller.SaveProcessingSettings({}, settings, true));
            bastolin.finish();
        });
    }
    state.counters["baselines"] = double(project.tasks.size());
}

/// 500 files of 25 sessions, which make 4,750 baselines.
QStringList WriteObservations(const QString& folder)
{
    QStringList paths;
    for (int session = 0; session < 25; ++session) {
        GnssSimulator::Scenario scenario{.duration = 300, .systems = GnssSimulator::Gps};
        scenario.start += session * 1800;
        const GnssSimulator::Sky sky(scenario);
        const QString start = QString("%1/%2/").arg(folder).arg(session);
        JqTest::WriteBytes(start + "day.24p",
                           QByteArray::fromStdString(JqTest::SimulatedNavigationFile(sky)));
        for (int station = 0; station < 20; ++station) {
            const std::string name = "S" + std::to_string(100 + session * 20 + station);
            const GnssSimulator::Receiver receiver{
                .mark = GnssSimulator::Site::At(30 + station * 0.01, 114 + session * 0.01, 30),
                .seed = unsigned(station)};
            paths << start + ToQString(name) + ".24o";
            JqTest::WriteBytes(
                paths.last(),
                QByteArray::fromStdString(JqTest::SimulatedObservationFile(sky, receiver, name)));
        }
    }
    return paths;
}

void StartImport(BastolinWindow& bastolin, const JqTest::TempFolder& folder)
{
    JqShared::SetProgramDirectory(QCoreApplication::applicationDirPath() + "/../suite/Jq");
    const std::string project = folder.utf8Path("job/net.vezevo");
    RequireNoError(JqIO::Gnss::WriteProject(project, {}));
    bastolin.open(project);
    bastolin.part<DuVazuVa::GnssImportController>().importObservationPaths(
        WriteObservations(folder.path("raw")), "自动");
}

void ImportObservations(benchmark::State& state)
{
    const JqTest::TempFolder folder;
    BastolinWindow bastolin;
    const auto& context = bastolin.context;
    for ([[maybe_unused]] auto round : state) {
        StartImport(bastolin, folder);
        Watch(state, "import", [&] { bastolin.finish(); });
    }
    state.counters["files"] = double(context.state.project().files.size());
    state.counters["baselines"] = double(context.state.project().tasks.size());
    Watch(state, "delete", [&] {
        std::vector<std::string> ids;
        for (const auto& file : context.state.project().files)
            ids.push_back(file.id);
        RequireNoError(context.jobs.await(
            [&](auto& controller) { return controller.DeleteObservations(ids); }));
        context.state.refresh();
        bastolin.finish();
    });
}

std::any StartBaselines(BastolinWindow& bastolin)
{
    const auto disk = std::make_shared<ProjectOnDisk>(SessionOf(68));
    bastolin.open(disk->project.projectFilePath);
    bastolin.part<DuVazuVa::GnssBaselineRunController>().setTaskProcessor(SolveAtOnce);
    bastolin.context.ribbon.trigger("gnssProcessAllBaselines");
    const auto isHalfDone = [&] {
        return std::ranges::count_if(bastolin.context.state.liveTasks(), [](const auto& task) {
                   return task.result.has_value();
               }) > 1000;
    };
    Require(JqTest::waitUntil(isHalfDone, std::chrono::minutes(5)), "no progress");
    return disk;
}

std::any StartImport(BastolinWindow& bastolin)
{
    const auto folder = std::make_shared<JqTest::TempFolder>();
    StartImport(bastolin, *folder);
    const auto* total = bastolin.window.findChild<QProgressBar*>("gnssImportTotal");
    Require(JqTest::waitUntil([&] { return total->value() >= 25; }), "no progress");
    return folder;
}

/// With the real worker, which is in the midst of its first baselines.
std::any StartWorkers(BastolinWindow& bastolin)
{
    const auto folder = std::make_shared<JqTest::TempFolder>();
    StartImport(bastolin, *folder);
    bastolin.finish();
    bastolin.context.ribbon.trigger("gnssProcessAllBaselines");
    const auto hasResult = [&] {
        return std::ranges::any_of(bastolin.context.state.liveTasks(),
                                   [](const auto& task) { return task.result.has_value(); });
    };
    Require(JqTest::waitUntil(hasResult, std::chrono::minutes(5)), "no progress");
    return folder;
}

} // namespace

void AddBaselineJobs()
{
    AddJob("Bastolin/import", ImportObservations);
    AddInterruptions("Bastolin/import", StartImport);
    AddJob("Bastolin/baselines", SolveBaselines);
    AddInterruptions("Bastolin/baselines", StartBaselines);
    AddInterruptions("Bastolin/workers", StartWorkers);
}

} // namespace JqBenchmark

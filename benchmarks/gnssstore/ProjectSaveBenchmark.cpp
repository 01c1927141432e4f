#include "ErrorText.h"
#include "Errors.h"
#include "Measure.h"
#include "gnss/store/GnssCacheIO.h"
#include "gnss/store/ProjectFile.h"
#include "gnss/store/ProjectFolder.h"

#include <QCoreApplication>
#include <QFileInfo>

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;

namespace {

void AddObservationFiles(Project& project, const JqBenchmark::Scratch& field, int count)
{
    for (int i = 0; i < count; ++i) {
        const std::string id = "G" + std::to_string(i);
        std::ofstream(field / id) << id;
        CacheDatabase cache(project.independentCaches[id] = field / (id + ".jqcache"),
                            CacheDatabase::Scratch());
        cache.WriteBlock(id, "observations", {.data = QByteArray(100'000, 'o')});
        cache.WriteAssetMetadata(id, {});
        project.files.push_back({.id = id,
                                 .path = field / id,
                                 .station = id,
                                 .originalHeader = std::string(2000, 'h'),
                                 .cacheId = id,
                                 .startGps = 1.7e9,
                                 .endGps = 1.7e9 + 7200});
    }
}

/// Solved tasks whose outputs are filed already.
void AddSolvedTasks(Project& project, int count)
{
    const ProjectFolder folder(project.projectFilePath);
    for (int i = 0; i < count; ++i) {
        const Baseline baseline{
            .id = "G1-G2_" + std::to_string(i),
            .from = "G1",
            .to = "G2",
            .delta = {i / 3.0, i / 7.0, i / 11.0},
            .covariance = {1e-6 / 3, 1e-7 / 3, 1e-7 / 7, 1e-6 / 7, 1e-7 / 9, 1e-6 / 9}};
        project.tasks.push_back({.id = baseline.id,
                                 .hasResult = true,
                                 .current = true,
                                 .configuration = std::string(300, 'c'),
                                 .outputDirectory = folder.Path("solutions").toStdString(),
                                 .outputKey = "none",
                                 .result = baseline});
    }
    RequireNoError(
        SaveProject(folder.FilePath().toStdString(), project)); // gives each task its key

    ProjectFileNames index = folder.ReadIndex();
    for (const BaselineTask& task : project.tasks) {
        for (const QString output :
             {"solutions/%1.result.json", "solutions/%1.solution.pos",
              "solutions/%1.effective.conf", "residuals/%1.residual-plot.json",
              "residuals/%1.residual.bin", "logs/%1.request.json", "logs/%1.worker.log"}) {
            const QString name = output.arg(QString::fromStdString(task.outputKey));
            std::ofstream(folder.Path(name).toStdString()) << "{}";
            index.insert(name);
        }
    }
    std::ofstream(folder.Path(folder.IndexName()).toStdString())
        << folder.IndexBytes(index).toStdString();
}

/// A saved project of 200 observation files, as many solved tasks and as many photos as asked for.
Project MakeProject(const JqBenchmark::Scratch& scratch, int tasks, int photoCount)
{
    const std::string path = scratch / "job/a.vezevo";
    Project project;
    AddObservationFiles(project, scratch, 200);
    RequireNoError(SaveProject(path, project));
    auto& photos = project.droneFlights.emplace_back().photos;
    for (int i = 0; i < photoCount; ++i)
        photos.push_back({.path = scratch / ("photos/DJI_" + std::to_string(i) + ".JPG"),
                          .gps = 1.7e9 + i / 3.0,
                          .coordinate = {3.3e6 + i / 3.0, 5e5 + i / 7.0, 100 + i / 900.0}});
    AddSolvedTasks(project, tasks);
    return project;
}

/// What follows every edit.
void SaveEdit(benchmark::State& state)
{
    const JqBenchmark::Scratch scratch;
    Project project = MakeProject(scratch, int(state.range(0)), int(state.range(1)));
    const std::string path = project.projectFilePath;
    for (auto _ : state) {
        project.history.emplace_back("修改");
        RequireNoError(SaveProject(path, project));
    }
    state.counters["file_MB"] = double(QFileInfo(QString::fromStdString(path)).size()) / 1e6;
}

void Reopen(benchmark::State& state)
{
    const JqBenchmark::Scratch scratch;
    const Project project = MakeProject(scratch, int(state.range(0)), int(state.range(1)));
    for (auto _ : state)
        Require(ProjectFromJson(project.projectFilePath).success, "the project doesn't open");
}

void AtUsualSizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->ArgNames({"tasks", "photos"})
        ->Args({0, 0})
        ->Args({1000, 1000})
        ->Args({5000, 20000})
        ->Iterations(5)
        ->MeasureProcessCPUTime()
        ->Unit(benchmark::kMillisecond);
}

BENCHMARK(SaveEdit)->Apply(AtUsualSizes);
BENCHMARK(Reopen)->Apply(AtUsualSizes);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    const QCoreApplication application(argc, argv); // finds the SQLite driver
    benchmark::RunSpecifiedBenchmarks();
}

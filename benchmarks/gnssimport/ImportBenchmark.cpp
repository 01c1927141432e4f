// Takes 100 simultaneous files into a project, with the built worker.
#include "Measure.h"
#include "app/ProgramFolders.h"
#include "gnss/GnssProcessingService.h"
#include "gnss/SimulatedRinex.h"
#include "gnss/store/ProjectCaches.h"

#include <QString>

namespace {

using namespace JqBenchmark;

constexpr int Files = 100;

/// Where the built worker lies.
QString SuiteFolder()
{
    const auto benchmarks = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    return QString::fromStdString(benchmarks.parent_path() / "suite/Jq");
}

void Import(benchmark::State& state)
{
    JqShared::SetProgramDirectory(SuiteFolder());
    const Scratch scratch;
    const GnssSimulator::Sky sky({.duration = 600, .systems = GnssSimulator::Gps});
    const auto write = [&](const std::string& name, const std::string& text) {
        std::ofstream(scratch / name) << text;
        return scratch / name;
    };
    write("day.24p", JqTest::SimulatedNavigationFile(sky));
    std::vector<std::string> paths;
    for (int file = 0; file < Files; ++file) {
        const std::string name = "S" + std::to_string(100 + file);
        const GnssSimulator::Receiver receiver{
            .mark = GnssSimulator::Site::At(30 + file * 0.01, 114, 30), .seed = unsigned(file)};
        paths.push_back(
            write(name + ".24o", JqTest::SimulatedObservationFile(sky, receiver, name)));
    }

    JqDomain::Gnss::Project project;
    JqIO::Gnss::AttachWorkingCache(project, scratch / "net.vezevo");
    std::string error;
    for ([[maybe_unused]] auto round : state)
        Report(state,
               Measure([&] { error = JqService::GnssProcessingService::Import(project, paths); }));
    if (!error.empty() || project.tasks.size() != Files * (Files - 1) / 2)
        state.SkipWithError(("not every pair got its task: " + error).c_str());
}

} // namespace

BENCHMARK(Import)->Iterations(1)->Unit(benchmark::kMillisecond);

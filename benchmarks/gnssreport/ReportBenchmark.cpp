// The adjustment report of three modes for a network of 3,000 baselines, picture included.
#include "gnss/GnssAdjustmentService.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/quality/RawObservationChecks.h"

#include <QGuiApplication>
#include <benchmark/benchmark.h>

using namespace JqDomain::Gnss;
using Service = JqService::GnssAdjustmentService;

namespace {

void ReportOfThreeModes(benchmark::State& run)
{
    JqTest::SimulatedNetwork network({.rows = 32, .columns = 33, .spacing = 600});
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P33", "P1024", "P1056"})
        network.AddTarget(name);
    const auto quality = JqAlgorithm::Gnss::CheckRawObservations(project);
    const auto rigid = Service::RunAdjustment(project, AdjustmentMode::Rigid, {}, {}, quality);
    const auto planar =
        Service::RunAdjustment(project, AdjustmentMode::TwoDimensional, {}, {}, quality);
    if (!rigid.valid || !planar.valid)
        return run.SkipWithError((rigid.message + planar.message).c_str());

    std::size_t bytes = 0;
    for ([[maybe_unused]] auto each : run)
        bytes = Service::ReportHtml(project, *quality, {&rigid, &planar}, nullptr).size();
    run.counters["baselines"] = double(project.baselines.size());
    run.counters["loops"] = double(quality->checks.items.size());
    run.counters["MB"] = double(bytes) / 1e6;
}
BENCHMARK(ReportOfThreeModes)->Unit(benchmark::kMillisecond)->Iterations(5);

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

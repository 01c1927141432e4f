#include "Measure.h"
#include "osgb/DomDsmExportService.h"
#include "osgb/MadeUpModel.h"
#include "osgb/OsgbDataset.h"

using namespace JqBenchmark;

namespace {

/// 1 km², 10 million triangles in 400 tiles, at 0.2 m.
void SurfaceModel(benchmark::State& state)
{
    const Scratch folder;
    JqTest::MadeUpModel{
        .blocksPerSide = 20,
        .blockSize = 50,
        .fineCellsPerSide = 112,
        .height = [](double x, double y) { return 8 * std::sin(x / 31) * std::cos(y / 17); }}
        .WriteTo(folder / "model");
    const JqDomain::DomDsmExportRequest request{
        DeVozIO::ScanOsgbDataset(QString::fromStdString(folder / "model")), folder / "out",
        JqDomain::OutputKind(state.range())};
    for (auto _ : state) {
        Report(state, Measure([&] {
                   if (!DeVozService::DomDsmExportService::Export(request, {}, {}).success)
                       state.SkipWithError("the export failed");
               }));
    }
}
BENCHMARK(SurfaceModel)
    ->Arg(int(JqDomain::OutputKind::Dsm))
    ->Arg(int(JqDomain::OutputKind::All))
    ->Iterations(1);

} // namespace

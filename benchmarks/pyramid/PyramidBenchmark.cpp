#include "Measure.h"
#include "raster/RasterPackageWorkflow.h"
#include "raster/TestRaster.h"

using namespace JqBenchmark;

namespace {

void PackOrthophoto(benchmark::State& state)
{
    const Scratch folder;
    const std::string source = folder / "dom.tif";
    JqTest::TestRaster{.width = 20000, .height = 20000, .value = JqTest::Landscape}.Write(source);
    for (auto _ : state) {
        const Cost ours = Measure([&] {
            const auto result =
                DeVozWorkflow::RasterPackageWorkflow().Build({source, folder / "dom.jdom"});
            Require(result.success, result.message);
        });
        const Cost peer =
            MeasureCommand("gdal_translate -q -of COG -co COMPRESS=JPEG -co QUALITY=92 "
                           "-co NUM_THREADS=ALL_CPUS " +
                           source + ' ' + (folder / "cog.tif"));
        Report(state, ours, peer);
    }
}

BENCHMARK(PackOrthophoto)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

#include "Measure.h"
#include "raster/RasterPackageWorkflow.h"
#include "raster/TestRaster.h"

using namespace JqBenchmark;

namespace {

/// Fields with some grain: packs about as well as an aerial picture.
double Landscape(int x, int y, int band)
{
    const unsigned field = (x / 310 * 7919u + y / 170 * 104729u) * (band + 3) % 150;
    const unsigned grain = (x / 2 * 2654435761u ^ y / 2 * 2246822519u) * 2654435761u >> 27;
    return 40 + field + grain;
}

void PackOrthophoto(benchmark::State& state)
{
    const Scratch folder;
    const std::string source = folder / "dom.tif";
    JqTest::TestRaster{.width = 20000, .height = 20000, .value = Landscape}.Write(source);
    for (auto _ : state) {
        const Cost ours = Measure([&] {
            const auto result =
                DeVozWorkflow::RasterPackageWorkflow().Build({source, folder / "dom.jdom"});
            Require(result.success, result.summary);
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

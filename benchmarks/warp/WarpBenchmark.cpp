#include "Measure.h"
#include "raster/DomCoordinateTransformWorkflow.h"
#include "raster/TestRaster.h"

using namespace JqBenchmark;

namespace {

/// From meridian 117° to 114°, beside gdalwarp with the same resampling, size and packing.
void ChangeMeridian(benchmark::State& state, JqTest::TestRaster raster, bool elevation)
{
    const Scratch folder;
    const std::string source = folder / "source.tif";
    raster.geoTransform = {360000, 0.1, 0, 3400000, 0, -0.1};
    raster.Write(source);
    auto set = JqDomain::MakeFourParameterSet({.Type = 1, .a = 1e-5, .b = 2e-5});
    set.centralMeridianText = "114:00:00.00000E";

    for (auto _ : state) {
        const Cost ours = Measure([&] {
            const auto result = DeVozWorkflow::DomCoordinateTransformWorkflow::Transform(
                {.inputPath = source,
                 .outputPath = folder / "ours.tif",
                 .parameters = set,
                 .parametersLoaded = true,
                 .source = {117},
                 .elevationMode = elevation});
            Require(result.success, result.message);
        });
        const std::string size = std::to_string(raster.width) + ' ' + std::to_string(raster.height);
        const Cost peer = MeasureCommand(
            "gdalwarp -q -t_srs EPSG:4547 -r bilinear -multi -wo NUM_THREADS=ALL_CPUS -wm 128 "
            "-co COMPRESS=LZW -co BIGTIFF=YES -co NUM_THREADS=ALL_CPUS -ts " +
            size + ' ' + source + ' ' + (folder / "peer.tif"));
        Report(state, ours, peer);
    }
}

void Orthophoto(benchmark::State& state)
{
    ChangeMeridian(state, {.width = 20000, .height = 20000, .value = JqTest::Landscape}, false);
}

void SurfaceModel(benchmark::State& state)
{
    ChangeMeridian(state,
                   {.width = 10000,
                    .height = 10000,
                    .bands = 1,
                    .type = GDT_Float32,
                    .noData = -9999,
                    .value = JqTest::Landscape},
                   true);
}

BENCHMARK(Orthophoto)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(SurfaceModel)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

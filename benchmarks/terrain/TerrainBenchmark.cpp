#include "Measure.h"
#include "raster/TestRaster.h"
#include "terrain/LocalTerrainConversionWorkflow.h"

using namespace JqBenchmark;
using namespace JqDomain;
using Terrain = DeVozWorkflow::LocalTerrainConversionWorkflow;

namespace {

/// A drone's surface model at 5 cm into a package for the globe, as the dialog asks for it, beside
/// gdalwarp resampling it to degrees.
void SurfaceModelToPackage(benchmark::State& state)
{
    const Scratch folder;
    TifToJqtConversionRequest request;
    request.sourceTifPath = folder / "source.tif";
    request.targetPath = folder / "ours.jdem";
    request.dataType = TerrainDataType::Int16Scaled;
    request.compression = TerrainCompression::Zstd;
    request.projectionTransformMode = ProjectionTransformMode::StandardProjection;
    request.fineEncoding = true;
    const GIntBig cache = GDALGetCacheMax64();
    GDALSetCacheMax64(64 << 20); // or making the source leaves its mark on the peak
    JqTest::TestRaster{.width = 20000,
                       .height = 20000,
                       .bands = 1,
                       .type = GDT_Float32,
                       .geoTransform = {560000, 0.05, 0, 3400000, 0, -0.05},
                       .noData = -9999,
                       .options = {"TILED=YES"},
                       .value = JqTest::Landscape}
        .Write(request.sourceTifPath);
    GDALSetCacheMax64(cache);

    for (auto _ : state) {
        const Cost ours = Measure([&] {
            const auto result = Terrain::ConvertTifToJqt(request, {}, {});
            Require(result.success, result.message);
        });
        const auto package = Terrain::InspectJqt(request.targetPath);
        state.counters["tiles"] = package.tiles.size();
        state.counters["package_MB"] = package.fileSize / 1e6;
        Report(state, ours,
               MeasureCommand("gdalwarp -q -t_srs EPSG:4326 -r bilinear -multi -wm 256 "
                              "-wo NUM_THREADS=ALL_CPUS -co TILED=YES " +
                              request.sourceTifPath + ' ' + (folder / "peer.tif")));
    }
}

/// A sparse file of a terabyte that claims to be all index.
void RefuseMadeUpPackage(benchmark::State& state)
{
    const Scratch folder;
    const std::string path = folder / "made-up.jdem";
    constexpr std::uint64_t Size = 1ull << 40;
    const std::uint64_t words[] = {2 | 33ull << 32, 0, 0, 0, 0, 0, 0, 0, Size / 64, 96, Size};
    std::ofstream(path).write("JQT1\0\0\0", 8).write(reinterpret_cast<const char*>(words), 88);
    std::filesystem::resize_file(path, Size);
    for (auto _ : state)
        Report(state, Measure([&] {
                   const auto package = Terrain::InspectJqt(path);
                   Require(package.message == "jqt 瓦片数据偏移无效", package.message);
               }));
}

BENCHMARK(RefuseMadeUpPackage)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(SurfaceModelToPackage)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

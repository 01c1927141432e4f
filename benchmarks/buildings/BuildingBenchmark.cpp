#include "Measure.h"
#include "vector/BuildingExtractionService.h"
#include "vector/MadeUpVillage.h"

using namespace JqBenchmark;

namespace {

/// 500 × 500 m in pixels of 5 cm: the made-up village, repeated.
void ExtractBuildings(benchmark::State& state)
{
    const Scratch folder;
    const JqDomain::BuildingExtractionRequest request{.dsmPath = folder / "dsm.tif"};
    const auto surface = [](int x, int y, int) {
        return 100 + JqTest::VillageHeight((x % 2000 + 0.5) / 20, (y % 1600 + 0.5) / 20);
    };
    JqTest::TestRaster{.width = 10000,
                       .height = 10000,
                       .bands = 1,
                       .type = GDT_Float32,
                       .geoTransform = {500000, 0.05, 0, 4400000, 0, -0.05},
                       .value = surface}
        .Write(request.dsmPath);
    for (auto _ : state) {
        Report(state, Measure([&] {
                   const auto result =
                       DeVozService::BuildingExtractionService::Extract(request, {}, {});
                   Require(result.success, result.message);
                   state.counters["buildings"] = result.buildingCount;
               }));
    }
}

BENCHMARK(ExtractBuildings)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

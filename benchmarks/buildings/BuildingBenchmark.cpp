#include "Measure.h"
#include "vector/BuildingExtractionService.h"
#include "vector/MadeUpVillage.h"

using namespace JqBenchmark;

namespace {

/// A square in pixels of 5 cm, as wide as the state says: the made-up village, repeated.
void ExtractBuildings(benchmark::State& state)
{
    const Scratch folder;
    const JqDomain::BuildingExtractionRequest request{.dsmPath = folder / "dsm.tif"};
    const auto surface = [](int x, int y, int) {
        return 100 + JqTest::VillageHeight((x % 2000 + 0.5) / 20, (y % 1600 + 0.5) / 20);
    };
    JqTest::TestRaster{.width = int(state.range()),
                       .height = int(state.range()),
                       .bands = 1,
                       .type = GDT_Float32,
                       .geoTransform = {500000, 0.05, 0, 4400000, 0, -0.05},
                       .value = surface}
        .Write(request.dsmPath);
    // The longest that a cancel has to wait, in processor time.
    double asked = 0, longestWait = 0;
    const auto canceled = [&] {
        longestWait = std::max(longestWait, ThreadCpuMs() - asked);
        asked = ThreadCpuMs();
        return false;
    };
    for (auto _ : state) {
        asked = ThreadCpuMs();
        Report(state, Measure([&] {
                   const auto result =
                       DeVozService::BuildingExtractionService::Extract(request, {}, canceled);
                   Require(result.success, result.message);
                   state.counters["buildings"] = result.buildingCount;
               }));
        canceled();
        state.counters["cancel_cpu_ms"] = longestWait;
    }
}

BENCHMARK(ExtractBuildings)->Arg(10'000)->Arg(20'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

#include "Errors.h"
#include "Measure.h"
#include "road/RoadSurveyService.h"

using namespace JqBenchmark;

namespace {

/// 100 km at 0.1 m, from the files to the CSV text. The elements needn't join for this.
void ComputeStations(benchmark::State& state)
{
    const Scratch folder;
    std::ofstream(folder / "road.prj") << "101=road.pm\n104=road.zdm\n401=50000=49900\n";
    std::ofstream(folder / "road.zdm") << "ZDM_SHUJU\n3\n0 40\n40000 440 9000\n99900 50\n";
    const char* shapes[] = {"0\t9999\t9999\t1", "400\t9999\t800\t21", "0\t800\t800\t3",
                            "400\t800\t9999\t22"};
    std::ofstream plan(folder / "road.pm");
    plan << "PM_SHUJU\n500\n\n";
    for (int i = 0; i < 500; ++i)
        plan << "1\t0.000000\t200\t" << shapes[i % 4]
             << "\r\n3400000\t500000\t0\t0\t3400000\t500000\t0\t0\r\n"
             << i * 200 << '\t' << i * 200 + 200 << "\t1\t1\r\n";
    plan.close();
    for (auto _ : state) {
        Report(state, Measure([&] {
                   const auto result =
                       JqService::RoadSurveyService::StationCoordinates({folder / "road.prj", 0.1});
                   Require(result.success, result.message);
                   state.counters["stations"] = result.stations.size();
               }));
    }
}

BENCHMARK(ComputeStations)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

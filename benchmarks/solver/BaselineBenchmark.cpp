#include "Measure.h"
#include "simulator/SimulatedSky.h"

#include <memory>

// A whole day of GPS, BDS and Galileo through the shared library.

namespace {

using namespace GnssSimulator;

/// Arguments: seconds between epochs, kilometres.
void WholeDay(benchmark::State& state)
{
    const double interval = double(state.range(0)), length = 1000.0 * state.range(1);
    const Sky sky({.duration = Day, .systems = Gps | Bds | Galileo});
    const Receiver base{.mark = Site::At(30.5, 114.3, 40), .seed = 1, .interval = interval};
    const Receiver rover{.mark = base.mark.Neighbour({0.6 * length, 0.8 * length, 10}),
                         .seed = 2,
                         .interval = interval};
    Observations baseData = sky.Observe(base), roverData = sky.Observe(rover);
    Navigation navigation = sky.Broadcast();
    const StaticObs_t baseView = baseData.View(), roverView = roverData.View();
    const NavBodyData_Static_t navigationView = navigation.BodyView();
    SolConfig_t config = sky.Config();
    config.interval = interval;
    StationInfo_t baseStation = base.Station(), roverStation = rover.Station({2, -1, 3});
    const auto message = std::make_unique<Static_Message_t>();
    SolResult_t result{};

    const double callerMb = JqBenchmark::Measure([] {}).peakMb;
    for (auto _ : state) {
        JqBenchmark::Cost cost = JqBenchmark::Measure([&] {
            int status = 0;
            std::uint64_t* handle = InitStaticSolve(&config, &baseStation, &roverStation, &status);
            GetStaticSolveResult(&baseView, &roverView, &navigationView, nullptr, handle, &result,
                                 message.get());
            FreeStaticSolve(handle);
        });
        cost.peakMb -= callerMb;
        JqBenchmark::Report(state, cost);
    }

    const NorthEastUp error = rover.mark.ErrorOf(result.roverPosition);
    state.counters["mode"] = result.mode;
    state.counters["error_mm"] = 1000 * std::hypot(error.Horizontal(), error.up);
    if (state.counters["error_mm"] > 15 || result.ratio < 10)
        state.SkipWithError("the baseline was not fixed");
}
BENCHMARK(WholeDay)->ArgsProduct({{30, 1}, {5, 25}})->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

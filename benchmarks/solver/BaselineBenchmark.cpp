#include "Measure.h"
#include "simulator/SimulatedSky.h"

#include <memory>

#include <dlfcn.h>

// A whole day of GPS, BDS and Galileo through the shared library. With the path of an earlier
// libMostrane.so in MOSTRANE_PEER, that one solves the same day first.

namespace {

using namespace GnssSimulator;

struct Library {
    decltype(&InitStaticSolve) init = InitStaticSolve;
    decltype(&GetStaticSolveResult) solve = GetStaticSolveResult;
    decltype(&FreeStaticSolve) free = FreeStaticSolve;
};

Library Load(const char* path)
{
    void* const library = dlopen(path, RTLD_NOW | RTLD_LOCAL | RTLD_DEEPBIND);
    const auto find = [&]<class Function>(Function& function, const char* name) {
        function = library ? reinterpret_cast<Function>(dlsym(library, name)) : nullptr;
        if (!function)
            throw std::runtime_error(dlerror());
    };
    Library found;
    find(found.init, "_Z15InitStaticSolveP11SolConfig_tP13StationInfo_tS2_Pi");
    find(found.solve, "_Z20GetStaticSolveResultPK12Static_Obs_tS1_PK20NavBodyData_Static_tS4_"
                      "PmP11SolResult_tP16Static_Message_t");
    find(found.free, "_Z15FreeStaticSolvePm");
    return found;
}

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

    const auto solveWith = [&](const Library& library) {
        const double callerMb = JqBenchmark::Measure([] {}).peakMb;
        JqBenchmark::Cost cost = JqBenchmark::Measure([&] {
            int status = 0;
            std::uint64_t* handle = library.init(&config, &baseStation, &roverStation, &status);
            message->rowCount = 0;
            library.solve(&baseView, &roverView, &navigationView, nullptr, handle, &result,
                          message.get());
            library.free(handle);
        });
        cost.peakMb -= callerMb;
        return cost;
    };
    for (auto _ : state) {
        const char* const peerPath = std::getenv("MOSTRANE_PEER");
        const JqBenchmark::Cost peer = peerPath ? solveWith(Load(peerPath)) : JqBenchmark::Cost();
        const JqBenchmark::Cost ours = solveWith({});
        if (!peerPath) {
            JqBenchmark::Report(state, ours);
            continue;
        }
        JqBenchmark::Report(state, ours, peer);
        state.counters["peer_peak_MB"] = peer.peakMb;
    }

    const NorthEastUp error = rover.mark.ErrorOf(result.roverPosition);
    state.counters["mode"] = result.mode;
    state.counters["error_mm"] = 1000 * std::hypot(error.Horizontal(), error.up);
    if (state.counters["error_mm"] > 15 || result.ratio < 10)
        state.SkipWithError("the baseline was not fixed");
}
BENCHMARK(WholeDay)->ArgsProduct({{30, 1}, {5, 25}})->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

#include "CachedJob.h"
#include "gnss/SimulatedFlight.h"
#include "trajectory/KinematicFile.h"

#include <QCoreApplication>

// A drone at 5 Hz, 5 km from its base: from the project's caches to the trajectory.

namespace {

struct CachedFlight : CachedJob {
    explicit CachedFlight(double duration)
    {
        flight.scenario.duration = duration;
        flight.scenario.systems |= GnssSimulator::Galileo;
        flight.base.interval = 1;
        flight.drone.interval = 0.2;
        flight.addSlips(10);
        const QString source = QString::fromStdString(scratch / "source");
        convert(flight.writeBase(source), flight.writeDrone(source),
                scratch / "source/BRDC0370.24p");
    }

    QJsonObject request() const
    {
        return CachedJob::request(station("base", flight.base),
                                  {.id = "rover", .station = "rover", .cacheId = "rover-rinex1"},
                                  flight.scenario);
    }

    JqTest::SimulatedFlight flight;
};

/// The argument is the flight's length in minutes. The peer is RTKLIB's own way to solve in both
/// directions, on the same input.
void Flight(benchmark::State& state)
{
    const CachedFlight cached(60.0 * double(state.range(0)));
    const std::string& folder = cached.scratch / ".";
    Gorvath::Exchange exchange(QString::fromStdString(folder));
    for (auto _ : state) {
        const JqBenchmark::Cost ours = JqBenchmark::Measure(
            [&] { (void)Gorvath::SolveKinematicFile(cached.request(), exchange); });
        const JqBenchmark::Cost peer = JqBenchmark::MeasureCommand(
            "cd '" + folder + "' && (cat forward.conf; echo pos1-soltype=2) >peer.conf && " +
            "rnx2rtkp -k peer.conf -o peer.pos rover.obs base.obs nav.rnx 2>/dev/null");
        JqBenchmark::Report(state, ours, peer);
    }
    const auto errors = cached.flight.errorsOf(folder + "/trajectory.pos");
    state.counters["fixed_%"] = 100.0 * errors.fixed / errors.epochs;
    state.counters["worst_mm"] = 1000 * errors.worst;
    if (errors.fixed < 0.95 * errors.epochs || errors.worst > 0.08)
        state.SkipWithError("the trajectory was not fixed");
}
BENCHMARK(Flight)->Arg(10)->Arg(60)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv); // loads the SQLite driver
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

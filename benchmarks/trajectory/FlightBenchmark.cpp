#include "CachedJob.h"
#include "gnss/SimulatedFlight.h"
#include "trajectory/KinematicFile.h"

#include <QCoreApplication>

// A drone at 5 Hz, 5 km from its base: from the project's caches to the trajectory.

namespace {

struct CachedFlight : CachedJob {
    explicit CachedFlight(JqTest::SimulatedFlight simulated) : flight(std::move(simulated))
    {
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
    JqTest::SimulatedFlight flight;
    flight.scenario.duration = 60.0 * double(state.range(0));
    flight.scenario.systems |= GnssSimulator::Galileo;
    flight.base.interval = 1;
    flight.drone.interval = 0.2;
    flight.addSlips(10);
    const CachedFlight cached(std::move(flight));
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

/// What must hold for each of the flights of a trial.
void Fly(benchmark::State& state, int flights, auto prepare)
{
    double fixed = 100, worst = 0, worstPoint = 0, height = 0;
    for (auto _ : state) {
        for (int number = 0; number < flights; ++number) {
            JqTest::SimulatedFlight flight;
            flight.scenario.start += 5400 * number;
            flight.scenario.duration = 600;
            flight.base.seed = 2 * number + 1;
            flight.drone.seed = 2 * number + 2;
            prepare(flight);
            const CachedFlight cached(std::move(flight));
            Gorvath::Exchange exchange(cached.folder());
            (void)Gorvath::SolveKinematicFile(cached.request(), exchange);
            const auto errors = cached.flight.errorsOf(cached.scratch / "trajectory.pos");
            fixed = std::min(fixed, 100.0 * errors.fixed / errors.epochs);
            worst = std::max(worst, errors.worst);
            worstPoint = std::max(worstPoint, errors.worstPoint);
            height += errors.height / flights;
        }
    }
    state.counters["least_fixed_%"] = fixed;
    state.counters["worst_mm"] = 1000 * worst;
    state.counters["worst_point_mm"] = 1000 * worstPoint;
    state.counters["height_mm"] = 1000 * height;
    if (fixed < 95 || worst > 0.08 || std::abs(height) > 0.01)
        state.SkipWithError("a trajectory was not fixed, or is bent");
}

/// The argument is the base's interval.
void SlipsAtTheBase(benchmark::State& state)
{
    Fly(state, 4, [&](JqTest::SimulatedFlight& flight) {
        flight.base.interval = double(state.range(0));
        flight.addSlipsAtBase();
    });
}
BENCHMARK(SlipsAtTheBase)->Arg(5)->Arg(15)->Arg(30)->Iterations(1)->Unit(benchmark::kSecond);

void SlipsOnBothBands(benchmark::State& state)
{
    Fly(state, 15, [](JqTest::SimulatedFlight& flight) { flight.addSlipsOnBothBands(5); });
}
BENCHMARK(SlipsOnBothBands)->Iterations(1)->Unit(benchmark::kSecond);

/// The argument is the drone's height above its base.
void OtherLevels(benchmark::State& state)
{
    Fly(state, 4, [&](JqTest::SimulatedFlight& flight) {
        constexpr double BaseHeight = 1585;
        flight.base.mark = GnssSimulator::Site::At(30.5, 114.3, BaseHeight);
        flight.drone.mark = flight.base.mark.Neighbour({3000, 4000, double(state.range(0)) - 100});
    });
}
BENCHMARK(OtherLevels)->Arg(-250)->Arg(250)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

int main(int argc, char* argv[])
{
    const QCoreApplication application(argc, argv); // loads the SQLite driver
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

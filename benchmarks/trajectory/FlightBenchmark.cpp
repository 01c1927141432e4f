#include "Measure.h"
#include "cache/CacheConversion.h"
#include "gnss/SimulatedFlight.h"
#include "gnss/document/ObservationFileJson.h"
#include "gnss/document/ProcessingSettingsJson.h"
#include "trajectory/KinematicFile.h"

#include <QCoreApplication>
#include <QJsonArray>

// A drone at 5 Hz, 5 km from its base: from the project's caches to the trajectory.

namespace {

using namespace JqDomain::Gnss;

struct CachedFlight {
    explicit CachedFlight(double duration)
    {
        flight.scenario.duration = duration;
        flight.scenario.systems |= GnssSimulator::Galileo;
        flight.base.interval = 1;
        flight.drone.interval = 0.2;
        flight.addSlips(10);
        const QString folder = QString::fromStdString(scratch / "source");
        const auto job = [](const char* id, const std::string& path, const char* kind) {
            return QJsonObject{
                {"id", id}, {"path", QString::fromStdString(path)}, {"requiredKind", kind}};
        };
        const QJsonArray jobs{job("base-rinex1", flight.writeBase(folder), "observations"),
                              job("drone-rinex1", flight.writeDrone(folder), "observations"),
                              job("nav-rinex1", scratch / "source/BRDC0370.24p", "navigation")};
        Gorvath::Exchange exchange(QString::fromStdString(scratch / "."));
        assets = Gorvath::ConvertToCaches({{"files", jobs}}, exchange)["assetFiles"].toObject();
    }

    QJsonObject request() const
    {
        const auto& mark = flight.base.mark.position;
        const double start = double(GnssSimulator::StampOf(flight.scenario.start).seconds);
        const double end = start + flight.scenario.duration;
        const auto station = [&](const std::string& id) {
            return ObservationFile{.id = id,
                                   .station = id,
                                   .cacheId = id + "-rinex1",
                                   .startGps = start,
                                   .endGps = end};
        };
        ObservationFile base = station("base");
        base.hasPosition = base.hasAntennaDelta = true;
        base.position = {mark.x, mark.y, mark.z};
        base.antennaDelta = {0, 0, flight.base.antennaHeight};
        return {{"base", JqIO::Gnss::ObservationFileToJson(base)},
                {"rover", JqIO::Gnss::ObservationFileToJson(station("drone"))},
                {"navigation", QJsonArray{"nav-rinex1"}},
                {"pendingAssets", assets},
                {"settings", JqIO::Gnss::ProcessingSettingsToJson({})},
                {"startGps", start},
                {"endGps", end}};
    }

    JqTest::SimulatedFlight flight;
    JqBenchmark::Scratch scratch;
    QJsonObject assets;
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

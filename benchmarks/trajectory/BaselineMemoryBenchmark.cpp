#include "CachedJob.h"
#include "baseline/StaticBaseline.h"
#include "gnss/SimulatedSurvey.h"

// A static baseline at 1 s through the worker: what it takes beside the solver's own memory.

namespace {

/// The argument is the session's length in hours.
void LongBaseline(benchmark::State& state)
{
    JqTest::SimulatedSurvey survey;
    survey.scenario.duration = GnssSimulator::Hour * double(state.range(0));
    survey.scenario.systems |= GnssSimulator::Galileo;
    std::erase_if(survey.stations, [](const auto& station) { return station.first > "GP02"; });
    for (auto& [name, receiver] : survey.stations) {
        receiver.interval = 1;
        receiver.signalMask |= GnssSimulator::GalileoE1 | GnssSimulator::GalileoE5a;
    }
    CachedJob job;
    const auto paths = survey.writeTo(QString::fromStdString(job.scratch / "source"));
    job.convert(paths[0], paths[1], job.scratch / "source/BRDC0370.24p");
    const QJsonObject request = job.request(CachedJob::station("base", survey.stations.at("GP01")),
                                            CachedJob::station("rover", survey.stations.at("GP02")),
                                            survey.scenario, {.interval = 1});

    QJsonObject result;
    for (auto _ : state) {
        Gorvath::Exchange exchange(job.folder());
        JqBenchmark::Report(state, JqBenchmark::Measure([&] {
                                result = Gorvath::SolveStaticBaseline(request, exchange);
                            }));
    }
    const auto delta = result[u"delta"].toArray();
    const double error = survey.errorOf(
        "GP01", "GP02", {delta[0].toDouble(), delta[1].toDouble(), delta[2].toDouble()});
    state.counters["error_mm"] = 1000 * error;
    if (result[u"status"] != "Fixed" || error > 0.01)
        state.SkipWithError("the baseline was not fixed");
}
BENCHMARK(LongBaseline)->Arg(2)->Arg(12)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

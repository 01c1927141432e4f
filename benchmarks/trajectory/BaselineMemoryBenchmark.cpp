#include "CachedJob.h"
#include "baseline/StaticBaseline.h"
#include "gnss/SimulatedFlight.h"

// A static baseline at 1 s through the worker: what it takes beside the solver's own memory.

namespace {

/// The argument is the session's length in hours.
void LongBaseline(benchmark::State& state)
{
    JqTest::SimulatedFlight survey;
    survey.scenario.duration = GnssSimulator::Hour * double(state.range(0));
    survey.scenario.systems |= GnssSimulator::Galileo;
    survey.base.interval = survey.drone.interval = 1;
    survey.drone.path = {}; // it never starts
    CachedJob job;
    const QString source = QString::fromStdString(job.scratch / "source");
    job.convert(survey.writeBase(source), survey.writeDrone(source),
                job.scratch / "source/BRDC0370.24p");
    const QJsonObject request =
        job.request(CachedJob::station("base", survey.base),
                    CachedJob::station("rover", survey.drone), survey.scenario, {.interval = 1});

    QJsonObject result;
    for (auto _ : state) {
        Gorvath::Exchange exchange(job.folder());
        JqBenchmark::Report(state, JqBenchmark::Measure([&] {
                                result = Gorvath::SolveStaticBaseline(request, exchange);
                            }));
    }
    const auto delta = result[u"delta"].toArray();
    const auto truth = survey.drone.mark.position - survey.base.mark.position;
    const GnssSimulator::Vector solved{delta[0].toDouble(), delta[1].toDouble(),
                                       delta[2].toDouble()};
    state.counters["error_mm"] = 1000 * (solved - truth).Length();
    if (result[u"status"] != "Fixed" || (solved - truth).Length() > 0.01)
        state.SkipWithError("the baseline was not fixed");
}
BENCHMARK(LongBaseline)->Arg(2)->Arg(12)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

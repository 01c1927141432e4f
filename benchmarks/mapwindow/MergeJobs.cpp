#include "LongestStop.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "Workbench.h"
#include "merge/MadeUpFlight.h"
#include "workbench/Controllers.h"

#include <QProgressBar>
#include <QTreeWidget>

namespace JqBenchmark {
namespace {

using namespace JqTest;

constexpr char Recognised[] = "分界多边形已生成";

/// 40 flights side by side, 9 million points.
void WriteStrips(const QString& folder)
{
    for (int i = 0; i < 40; ++i) {
        const double north = 300 * i;
        const std::string name =
            folder.toStdString() + "/" + std::to_string(20240501090000 + i * 100);
        const MadeUpFlight flight{.corners = MadeUpFlight::Lawnmower({0, north}, 500, 3),
                                  .startTime = 1000.0 * (i + 1)};
        flight.WriteSbet(name + "_sbet.out");
        flight.WriteCloud(name + ".las", {1, north - 69}, {499, north + 269}, 0.85, {3});
    }
}

class Merging : public Workbench {
public:
    Merging() { WriteStrips(m_flights.path()); }

    MergeController& merge() const { return window.controllers().merge; }

    void recognise()
    {
        m_answers.choose(m_flights.path());
        context().commands.action(Command::ChooseMergeDirectory).trigger();
    }

    void execute() const
    {
        merge().panel().setOutputPath(m_output.path("merged.las"));
        context().commands.action(Command::ExecuteMerge).trigger();
    }

    void finish(const QString& outcome) const
    {
        Require(waitUntil([this] { return !merge().isBusy(); }, std::chrono::minutes(10)),
                "no end");
        Require(showsText(merge().panel(), outcome), "no " + outcome);
        rest();
    }

    /// Each strip's polygon and trajectory, as the pointer passes over the list.
    void browse() const
    {
        auto* tree = merge().panel().findChild<QTreeWidget*>();
        for (int i = 0; i < tree->topLevelItemCount(); ++i) {
            for (int child = 0; child < 2; ++child) {
                tree->setCurrentItem(tree->topLevelItem(i)->child(child));
                runQueuedCalls();
            }
        }
        rest();
    }

private:
    TempFolder m_flights, m_output;
    ModalAnswers m_answers;
};

void MergeStrips(benchmark::State& state)
{
    Merging job;
    for ([[maybe_unused]] auto each : state) {
        const auto measure = [&](const char* name, const auto& work) {
            LongestStop stop;
            work();
            stop.report(state, name);
        };
        measure("recognise", [&] { job.recognise(), job.finish(Recognised); });
        measure("browse", [&] { job.browse(); });
        measure("merge", [&] { job.execute(), job.finish("合并完成。"); });
    }
    job.context().window.close();
}

/// At several moments of the work, which asks for a cancel more often here than there.
void Interrupt(benchmark::State& state, bool byClosing)
{
    Merging job;
    if (state.range(1)) {
        job.recognise();
        job.finish(Recognised);
        job.execute();
    } else {
        job.recognise();
    }
    const auto* bar = job.merge().panel().findChild<QProgressBar*>();
    Require(waitUntil([&] { return bar->value() >= state.range(0) || !job.merge().isBusy(); }),
            "no progress");
    Require(job.merge().isBusy(), "too late");
    for ([[maybe_unused]] auto each : state) {
        if (byClosing)
            job.context().window.close();
        else
            job.context().commands.action(Command::ClearMergeData).trigger();
        Require(waitUntil([&] { return !job.merge().isBusy(); }), "no end");
    }
    job.context().window.close();
}

} // namespace

void AddMergeJobs()
{
    const auto once = [](auto* job) { return job->Iterations(1)->Unit(benchmark::kMillisecond); };
    once(benchmark::RegisterBenchmark("merge", MergeStrips));
    for (const bool byClosing : {false, true})
        once(benchmark::RegisterBenchmark(byClosing ? "merge/close" : "merge/cancel", Interrupt,
                                          byClosing))
            ->ArgNames({"percent", "merging"})
            ->Args({0, 0})
            ->Args({20, 0})
            ->Args({55, 0})
            ->Args({82, 0})
            ->Args({10, 1})
            ->Args({60, 1});
}

} // namespace JqBenchmark

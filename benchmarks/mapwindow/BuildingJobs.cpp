#include "LongestStop.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "Workbench.h"
#include "vector/MadeUpVillage.h"
#include "workbench/Controllers.h"

#include <QProgressBar>
#include <QStatusBar>

namespace JqBenchmark {
namespace {

using namespace JqTest;

/// 2,300 buildings: the made-up village, repeated.
void WriteTown(const QString& path)
{
    TestRaster town = VillageDsm();
    std::vector<double> village;
    for (int i = 0; i < town.width * town.height; ++i)
        village.push_back(town.value(i % town.width, i / town.width, 0));
    town.value = [&, width = town.width, height = town.height](int x, int y, int) {
        return village[y % height * width + x % width];
    };
    town.width = town.height = 10'000;
    town.Write(path.toStdString());
}

class Extraction : public Workbench {
public:
    Extraction()
    {
        const QString path = m_folder.path("dsm.tif");
        WriteTown(path);
        ModalAnswers answers;
        answers.choose(path);
        context().commands.action(Command::PlanarDsm).trigger();
        rest();
    }

    void start() const { context().commands.action(Command::BuildingExtract).trigger(); }

    void finish() const
    {
        Require(waitUntil([this] { return !window.controllers().buildings.isRunning(); },
                          std::chrono::minutes(10)),
                "no end");
    }

private:
    TempFolder m_folder;
};

void Extract(benchmark::State& state)
{
    const Extraction job;
    for ([[maybe_unused]] auto each : state) {
        LongestStop stop;
        job.start();
        job.finish();
        job.rest();
        stop.report(state);
    }
    ModalAnswers answers;
    answers.answer(QMessageBox::Yes); // what was found may be lost
    job.context().window.close();
}

/// While the ground is sought, and while buildings are.
void Interrupt(benchmark::State& state, bool byClosing)
{
    const Extraction job;
    job.start();
    const auto* bar = job.context().window.statusBar()->findChild<QProgressBar*>();
    Require(waitUntil([&] { return bar->value() >= state.range(); }, std::chrono::minutes(10)),
            "no progress");
    for ([[maybe_unused]] auto each : state) {
        if (byClosing)
            job.context().window.close();
        else
            job.context().commands.action(Command::BuildingCancel).trigger();
        job.finish();
    }
    job.context().window.close();
}

} // namespace

void AddBuildingJobs()
{
    const auto once = [](auto* job) { return job->Iterations(1)->Unit(benchmark::kMillisecond); };
    once(benchmark::RegisterBenchmark("buildings", Extract));
    for (const bool byClosing : {false, true})
        once(benchmark::RegisterBenchmark(byClosing ? "buildings/close" : "buildings/cancel",
                                          Interrupt, byClosing))
            ->ArgName("percent")
            ->Arg(5)
            ->Arg(55);
}

} // namespace JqBenchmark

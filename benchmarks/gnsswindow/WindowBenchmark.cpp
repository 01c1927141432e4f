// How long Bastolin's window takes to answer, painting included, with 3,000 baselines: an edit and
// a click on each of its pages, one table of the baseline page's size by itself, and that page with
// 20,000.
#include "ErrorText.h"
#include "app/SuiteApplication.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/store/ProjectFile.h"
#include "tables/GnssDataTable.h"
#include "window/GnssAdjustmentWindow.h"
#include "window/GnssContext.h"

#include <QHeaderView>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace DuVazuVa;

namespace {

void Settle()
{
    for (int turn = 0; turn < 3; ++turn) // refresh, column fit, painting
        QApplication::processEvents();
}

void WaitForJob(const GnssContext& context)
{
    while (context.state.isBusy())
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

// The controller's share of an edit is counted apart.
void Edit(benchmark::State& run, GnssContext* context, GnssPageId page)
{
    context->pages.showPage(page);
    Settle();
    auto& state = context->state;
    QElapsedTimer clock;
    double controllerMs = 0;
    for ([[maybe_unused]] auto each : run) {
        clock.start();
        const auto& baseline = state.project().importedBaselines[0];
        const auto error = state.controller().SetBaselineUse(baseline.id, !baseline.enabled);
        controllerMs += double(clock.nsecsElapsed()) / 1e6;
        state.finishEdit(error);
        Settle();
    }
    run.counters["controller_ms"] = controllerMs / double(run.iterations());
}

void Click(benchmark::State& run, GnssContext* context, GnssPageId page)
{
    context->pages.showPage(page);
    Settle();
    const auto& baselines = context->state.project().importedBaselines;
    for (std::size_t index = 0; [[maybe_unused]] auto each : run) {
        index = (index + 701) % baselines.size();
        context->selection.selectItem(ToQString(baselines[index].id), true);
        Settle();
    }
}

/// The longest table of a large network, when it is opened for the first time.
void FirstBaselinePage(benchmark::State& run)
{
    const JqTest::SimulatedNetwork network({.rows = 81, .columns = 83});
    for ([[maybe_unused]] auto each : run) {
        run.PauseTiming();
        auto window = std::make_unique<GnssAdjustmentWindow>();
        window->resize(1360, 768);
        window->show();
        GnssContext& context = window->context();
        auto& controller = context.state.controller();
        if (!controller.AcceptOpenedProject({.success = true, .project = network.project},
                                            controller.Revision()))
            run.SkipWithError("the project was refused");
        context.state.refresh();
        Settle();
        run.ResumeTiming();
        context.pages.showPage(GnssPageId::Baselines);
        Settle();
        run.PauseTiming();
        window.reset();
        run.ResumeTiming();
    }
    run.counters["baselines"] = double(network.project.importedBaselines.size());
}

template <class Table>
void FillAndFit(benchmark::State& run)
{
    constexpr bool ours = std::is_same_v<Table, GnssDataTable>;
    const int rows = int(run.range(0));
    Table table;
    table.setColumnCount(25);
    table.resize(1000, 600);
    table.show();
    for ([[maybe_unused]] auto each : run) {
        {
            const TableFill fill(&table, rows);
            for (int row = 0; row < rows; ++row) {
                const QStringList texts(25, QString::number(row * 1.001, 'f', 3));
                if constexpr (ours)
                    table.setRow(row, texts);
                else
                    for (int column = 0; column < texts.size(); ++column)
                        table.setItem(row, column, new QTableWidgetItem(texts[column]));
            }
        }
        if constexpr (!ours)
            table.resizeColumnsToContents();
        Settle();
    }
}

BENCHMARK(FirstBaselinePage)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(FillAndFit<GnssDataTable>)->Arg(3000)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(FillAndFit<QTableWidget>)->Arg(3000)->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const RoVuzizUi::SuiteApplication application(argc, argv);
    const QTemporaryDir folder;
    const QString path = folder.filePath("net.vezevo");
    JqTest::SimulatedNetwork network({.rows = 32, .columns = 33});
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    RequireNoError(JqIO::Gnss::WriteProject(path.toStdString(), network.project));

    GnssAdjustmentWindow window;
    window.resize(1360, 768);
    window.show();
    window.OpenProjectFile(path);
    GnssContext* context = &window.context();
    WaitForJob(*context);
    context->ribbon.trigger("gnssFreeAdjustment"); // gives the picture its points
    WaitForJob(*context);

    for (const auto& page : GnssPages()) {
        if (page.id != GnssPageId::Network && !context->pages.page(page.id))
            continue;
        for (const auto& [name, answer] :
             {std::pair(+"Edit/", &Edit), std::pair(+"Click/", &Click)})
            benchmark::RegisterBenchmark((std::string(name) + page.title).c_str(), answer, context,
                                         page.id)
                ->Iterations(6)
                ->Unit(benchmark::kMillisecond);
    }
    benchmark::RunSpecifiedBenchmarks();
}

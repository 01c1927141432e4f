// The adjustment report of three modes for a network of 3,000 baselines, picture included; and how
// long Bastolin's window takes to show the first one of a small network.
#include "ErrorText.h"
#include "LongestStop.h"
#include "app/SuiteApplication.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/quality/RawObservationChecks.h"
#include "gnss/store/ProjectFile.h"
#include "results/WebEngineReportBrowser.h"
#include "window/GnssAdjustmentWindow.h"
#include "window/GnssContext.h"

#include <QTemporaryDir>
#include <QTimer>
#include <benchmark/benchmark.h>

using namespace JqDomain::Gnss;
using Service = JqService::GnssAdjustmentService;

namespace {

void ReportOfThreeModes(benchmark::State& run)
{
    JqTest::SimulatedNetwork network({.rows = 32, .columns = 33, .spacing = 600});
    Project& project = network.project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const char* name : {"P1", "P33", "P1024", "P1056"})
        network.AddTarget(name);
    const auto quality = JqAlgorithm::Gnss::CheckRawObservations(project);
    const auto rigid = Service::RunAdjustment(project, AdjustmentMode::Rigid, {}, {}, quality);
    const auto planar =
        Service::RunAdjustment(project, AdjustmentMode::TwoDimensional, {}, {}, quality);
    if (!rigid.valid || !planar.valid)
        return run.SkipWithError((rigid.message + planar.message).c_str());

    std::size_t bytes = 0;
    for ([[maybe_unused]] auto each : run)
        bytes = Service::ReportHtml(project, *quality, {&rigid, &planar}, nullptr).size();
    run.counters["baselines"] = double(project.importedBaselines.size());
    run.counters["loops"] = double(quality->checks.items.size());
    run.counters["MB"] = double(bytes) / 1e6;
}
BENCHMARK(ReportOfThreeModes)->Unit(benchmark::kMillisecond)->Iterations(5);

void FirstReport(benchmark::State& run)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("net.vezevo");
    RequireNoError(
        JqIO::Gnss::WriteProject(path.toStdString(), JqTest::SimulatedNetwork().project));
    DuVazuVa::GnssAdjustmentWindow window;
    DuVazuVa::InstallReportBrowser(window.context());
    window.show();
    window.OpenProjectFile(path);
    bool hasLooked = false; // at the network, for a while
    QTimer::singleShot(3000, [&hasLooked] { hasLooked = true; });
    while (!hasLooked)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);

    const auto* status = window.findChild<QWidget*>("gnssReportStatus");
    JqBenchmark::LongestStop stop;
    for ([[maybe_unused]] auto each : run) {
        window.context().pages.showPage(DuVazuVa::GnssPageId::Report);
        while (status->isVisible())
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    stop.report(run);
}
BENCHMARK(FirstReport)->Unit(benchmark::kMillisecond)->Iterations(1);

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    DuVazuVa::PrepareReportBrowser();
    const RoVuzizUi::SuiteApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

// How long Terrolan's window stands still during large jobs, and when the wheel is turned after
// them; how long it takes to cancel them, and to close the window in their midst. Needs a display:
// scripts/with-display Benchmark.mapwindow
#include "DialogDriver.h"
#include "Errors.h"
#include "LongestStop.h"
#include "Measure.h"
#include "ModalAnswers.h"
#include "TestFiles.h"
#include "Workbench.h"
#include "app/ProgramFolders.h"
#include "osgb/MadeUpModel.h"
#include "pointcloud/TestCloud.h"
#include "shell/WorkbenchContext.h"
#include "workbench/MainWindow.h"
#include "workbench/WorkbenchStart.h"

#include <QApplication>
#include <QFileInfo>
#include <QProgressBar>
#include <QProgressDialog>
#include <osgDB/DatabasePager>

using namespace JqBenchmark;
using namespace JqTest;
using namespace Terrolan;

namespace {

struct Job {
    const char* name;
    Command command;
    QStringList (*prepare)(const QString& folder); // gives what the chooser is told
    bool isCancellable = true;
};

template <int Count>
QStringList WriteNames(const QString& folder)
{
    QByteArray kml = R"(<kml xmlns="http://www.opengis.net/kml/2.2"><Document>)";
    for (int i = 0; i < Count; ++i)
        kml += QString("<Placemark><name>界桩%1</name><Point><coordinates>%2,%3</coordinates>"
                       "</Point></Placemark>")
                   .arg(i)
                   .arg(116.4 + i % 100 * 1e-3, 0, 'f', 6)
                   .arg(39.9 + i / 100 * 1e-3, 0, 'f', 6)
                   .toUtf8();
    const QString path = folder + QString("/%1 names.kml").arg(Count);
    WriteBytes(path, kml + "</Document></kml>");
    return {path};
}

QStringList WriteModel(const QString& folder)
{
    const QString model = folder + "/model";
    if (!QFileInfo::exists(model))
        MadeUpModel{.blocksPerSide = 71}.WriteTo(model.toStdString());
    return {model};
}

QStringList WriteLas(const QString& folder)
{
    const QString path = folder + "/cloud.las";
    if (!QFileInfo::exists(path))
        WriteCloud(path.toStdString(), {.count = 24'000'000});
    return {path};
}

QStringList WriteManyLas(const QString& folder)
{
    QStringList paths;
    for (int i = 0; i < 200; ++i) {
        paths << folder + QString("/cloud%1.las").arg(i);
        if (!QFileInfo::exists(paths.back()))
            WriteCloud(paths.back().toStdString(), {.count = 100'000, .east = 500'000.0 + 100 * i});
    }
    return paths;
}

constexpr Job Jobs[] = {
    {"names/plane", Command::LoadKmlToPlanar, WriteNames<10'000>, false},
    {"names/projected", Command::LoadKmlToProjected, WriteNames<10'000>, false},
    {"names/globe", Command::LoadKmlToGlobe, WriteNames<10'000>, false},
    {"100,000 names", Command::LoadKmlToPlanar, WriteNames<100'000>},
    {"model/plane", Command::PlanarOsgb, WriteModel},
    {"model/projected", Command::ProjectedOsgb, WriteModel},
    {"model/globe", Command::GlobeOsgbFolder, WriteModel},
    {"las/plane", Command::LoadPointCloudToPlanar, WriteLas},
    {"las/projected", Command::LoadPointCloudToProjected, WriteLas},
    {"las/200 files", Command::LoadPointCloudToProjected, WriteManyLas},
};

void Load(benchmark::State& state, const Job& job, const QString& folder)
{
    const QStringList paths = job.prepare(folder);
    const Workbench workbench;
    ModalAnswers answers;
    for ([[maybe_unused]] auto each : state) {
        LongestStop stop;
        workbench.load(answers, job.command, paths);
        workbench.rest();
        stop.report(state);
    }
    LongestStop stop;
    for (const ViewKind view : AllViews)
        if (QWindow* window = workbench.context().views.window(view); window->isExposed())
            TurnWheel(*window);
    workbench.rest();
    stop.report(state, "zoom");
    workbench.context().window.close();
}

/// From the moment when a quarter of the job is done.
void Interrupt(benchmark::State& state, const Job& job, const QString& folder, bool byClosing)
{
    const QStringList paths = job.prepare(folder);
    const Workbench workbench;
    ModalAnswers answers;
    workbench.load(answers, job.command, paths);
    const auto* bar = workbench.progress()->findChild<QProgressBar*>();
    Require(waitUntil([&] { return bar->value() >= 25; }), "no progress");
    for ([[maybe_unused]] auto each : state) {
        if (byClosing)
            workbench.context().window.close();
        else
            press(*workbench.progress(), "取消");
        Require(waitUntil([&] { return !workbench.progress(); }), "no end");
    }
    answers.forgetUnopened();
    workbench.context().window.close();
}

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    const QApplication application(argc, argv);
    PrepareWorkbenchProcess();
    const TempFolder folder;
    // Nothing comes from the web, whose pace isn't ours.
    for (const QString file : {"config/imagery_sources.json", "data/simple.earth"})
        folder.write(file, ReadBytes(JqShared::SuiteRootFilePath("apps/Terrolan/" + file))
                               .replace("https://", "http://127.0.0.1:1/"));
    JqShared::SetProgramDirectory(folder.path());
    const auto add = [](const std::string& name, auto... work) {
        benchmark::RegisterBenchmark(name.c_str(), work...)
            ->Iterations(1)
            ->Unit(benchmark::kMillisecond);
    };
    for (const Job& job : Jobs) {
        add(job.name, Load, job, folder.path());
        if (job.isCancellable)
            for (const bool byClosing : {false, true})
                add(std::string(job.name) + (byClosing ? "/close" : "/cancel"), Interrupt, job,
                    folder.path(), byClosing);
    }
    AddMergeJobs();
    AddBuildingJobs();
    AddPlotJobs();
    benchmark::RunSpecifiedBenchmarks();
}

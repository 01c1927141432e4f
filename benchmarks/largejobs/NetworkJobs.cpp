#include "BastolinWindow.h"
#include "ErrorText.h"
#include "baselines/GnssImportController.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/store/ProjectFile.h"
#include "results/BaselineRows.h"
#include "tables/GnssDataTable.h"

#include <QProgressBar>

namespace JqBenchmark {

namespace {

using namespace DuVazuVa;

QByteArray ControlPointTable(const JqTest::SimulatedNetwork& network)
{
    QByteArray table = "点名,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程H\n";
    for (const auto& [name, position] : network.truth) {
        const auto geodetic =
            JqAlgorithm::Gnss::ToGeodetic(position, network.project.sourceEllipsoid);
        const auto plane = network.TruePlane(name);
        table += QString("%1,%2,%3,%4,%5,%6,%4\n")
                     .arg(ToQString(name))
                     .arg(geodetic[0], 0, 'f', 10)
                     .arg(geodetic[1], 0, 'f', 10)
                     .arg(geodetic[2], 0, 'f', 4)
                     .arg(plane[0], 0, 'f', 4)
                     .arg(plane[1], 0, 'f', 4)
                     .toUtf8();
    }
    return table;
}

/// 10,000 points, and three times as many baselines.
JqTest::SimulatedNetwork LargeNetwork()
{
    JqTest::SimulatedNetwork network({.rows = 100, .columns = 100});
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    return network;
}

void EditControls(benchmark::State& state)
{
    const JqTest::SimulatedNetwork network = LargeNetwork();
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("net.vezevo");
    RequireNoError(JqIO::Gnss::WriteProject(path, network.project));
    const QString table = folder.write("controls.csv", ControlPointTable(network));
    BastolinWindow bastolin;
    GnssContext& context = bastolin.context;
    for ([[maybe_unused]] auto round : state) {
        Watch(state, "open", [&] { bastolin.open(path); });
        Watch(state, "import", [&] {
            Require(bastolin.part<GnssImportController>().importResultPath(table, true), "refused");
            bastolin.finish();
        });
        Watch(state, "switch", [&] {
            emit context.requests.toggleControlColumn(2);
            bastolin.finish();
        });
        Watch(state, "save", [&] { bastolin.run("gnssSaveProject"); });
        Watch(state, "remove", [&] {
            QStringList names;
            for (const auto& control : context.state.project().controls)
                names << ToQString(control.id);
            emit context.requests.removeControlPoints(names);
            bastolin.finish();
        });
    }
    Require(context.state.project().controls.empty(), "not removed");
}

std::shared_ptr<JqTest::TempFolder> OpenControlledNetwork(BastolinWindow& bastolin)
{
    JqTest::SimulatedNetwork network = LargeNetwork();
    for (const auto& point : network.truth)
        network.AddTarget(point.first);
    auto folder = std::make_shared<JqTest::TempFolder>();
    const std::string path = folder->utf8Path("net.vezevo");
    RequireNoError(JqIO::Gnss::WriteProject(path, network.project));
    bastolin.open(path);
    return folder;
}

std::any StartAdjustment(BastolinWindow& bastolin)
{
    const auto folder = OpenControlledNetwork(bastolin);
    bastolin.context.ribbon.trigger("gnssSpatialRigidAdjustment");
    const auto* bar = bastolin.context.statusBar.findChild<QProgressBar*>();
    Require(JqTest::waitUntil([&] { return bar->value() > 0; }), "no progress");
    return folder;
}

void Adjust(benchmark::State& state)
{
    BastolinWindow bastolin;
    const auto folder = OpenControlledNetwork(bastolin);
    for ([[maybe_unused]] auto round : state) {
        for (const auto& [name, command] : {std::pair{"free", "gnssFreeAdjustment"},
                                            {"weighted", "gnssWeightedAdjustment"},
                                            {"rigid", "gnssSpatialRigidAdjustment"},
                                            {"plane", "gnssPlanarRigidAdjustment"},
                                            {"seven", "gnssSevenParameters"}})
            Watch(state, name, [&] { bastolin.run(command); });
        for (const auto& page : GnssPages())
            if (bastolin.context.pages.page(page.id))
                Watch(state, page.title, [&] {
                    bastolin.context.pages.showPage(page.id);
                    bastolin.finish();
                });
        bastolin.context.pages.showPage(GnssPageId::Baselines);
        Watch(state, "sort", [&] {
            bastolin.window.findChild<GnssDataTable*>("gnssBaselineTable")
                ->sortByColumn(BaselineColumn::Distance, Qt::DescendingOrder);
            bastolin.finish();
        });
    }
    using enum JqDomain::Gnss::AdjustmentMode;
    for (const auto mode : {Free, Weighted, Rigid, TwoDimensional})
        Require(bastolin.context.state.currentResult(mode),
                "no result: " + bastolin.answers.lastBox().text.toStdString());
}

} // namespace

void AddNetworkJobs()
{
    AddJob("Bastolin/controls", EditControls);
    AddJob("Bastolin/adjustments", Adjust);
    AddInterruptions("Bastolin/adjustments", StartAdjustment);
}

} // namespace JqBenchmark

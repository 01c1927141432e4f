#include "BastolinWindow.h"
#include "ErrorText.h"
#include "baselines/GnssImportController.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/store/ProjectFile.h"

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

/// 10,000 points, all of them control points, and three times as many baselines.
void AdjustNetwork(benchmark::State& state)
{
    JqTest::SimulatedNetwork network({.rows = int(state.range(0)), .columns = 100});
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("net.vezevo");
    RequireNoError(JqIO::Gnss::WriteProject(path, network.project));
    const QString table = folder.write("controls.csv", ControlPointTable(network));

    BastolinWindow bastolin;
    Watch(state, "open", [&] { bastolin.open(path); });
    for ([[maybe_unused]] auto round : state) {
        Watch(state, "import", [&] {
            Require(bastolin.part<GnssImportController>().importResultPath(table, true), "refused");
            bastolin.finish();
        });
        for (const auto& [name, command] : {std::pair{"free", "gnssFreeAdjustment"},
                                            {"weighted", "gnssWeightedAdjustment"},
                                            {"rigid", "gnssSpatialRigidAdjustment"},
                                            {"plane", "gnssPlanarRigidAdjustment"},
                                            {"seven", "gnssSevenParameters"}}) {
            Watch(state, name, [&] { bastolin.run(command); });
            std::fprintf(stderr, "%s\n", name);
        }
        for (const auto& page : GnssPages())
            if (bastolin.context.pages.page(page.id))
                Watch(state, std::string("page_") + page.title, [&] {
                    bastolin.context.pages.showPage(page.id);
                    bastolin.finish();
                });
        Watch(state, "save", [&] { bastolin.run("gnssSaveProject"); });
    }
    for (int i = 0; i < bastolin.answers.boxes().size(); ++i)
        std::fprintf(stderr, "%s\n",
                     bastolin.answers.boxes()[i].text.left(300).toUtf8().constData());
}

} // namespace

void AddNetworkJobs()
{
    benchmark::RegisterBenchmark("Bastolin/network", AdjustNetwork)
        ->Arg(10)
        ->Arg(100)
        ->Iterations(1)
        ->Unit(benchmark::kMillisecond);
}

} // namespace JqBenchmark

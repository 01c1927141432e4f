#include "LongestStop.h"
#include "TestFiles.h"
#include "Workbench.h"
#include "coordinates/ProjReference.h"
#include "osgb/MadeUpModel.h"
#include "vector/MadeUpVillage.h"

namespace JqBenchmark {
namespace {

using namespace JqTest;

constexpr double West = 500'000, South = 4'399'500, Side = 500; // metres; the village lies in it

/// 100 tiles with 51,200 triangles each.
QString WriteModel(const TempFolder& folder)
{
    MadeUpModel{.origin = {West, South, 100},
                .blocksPerSide = 10,
                .blockSize = Side / 10,
                .fineCellsPerSide = 160}
        .WriteTo(folder.utf8Path("model"));
    return folder.path("model");
}

/// 1,024 plots with 17 vertices each.
QString WritePlots(const TempFolder& folder)
{
    constexpr int PerSide = 32, VerticesPerEdge = 4;
    constexpr double Spacing = Side / PerSide, Length = 0.8 * Spacing;
    constexpr double Corners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
    const Reference toDegrees("+step +inv +proj=tmerc +lon_0=117 +x_0=500000 " +
                              Reference::Cgcs2000 +
                              "+step +proj=unitconvert +xy_in=rad +xy_out=deg");
    QString kml = R"(<kml xmlns="http://www.opengis.net/kml/2.2"><Document>)";
    for (int plot = 0; plot < PerSide * PerSide; ++plot) {
        kml += "<Placemark><Polygon><outerBoundaryIs><LinearRing><coordinates>";
        for (int i = 0; i <= 4 * VerticesPerEdge; ++i) {
            const auto* from = Corners[i / VerticesPerEdge];
            const auto* to = Corners[std::min(i / VerticesPerEdge + 1, 4)];
            const double share = double(i % VerticesPerEdge) / VerticesPerEdge;
            const auto place = toDegrees(
                {West + plot % PerSide * Spacing + Length * std::lerp(from[0], to[0], share),
                 South + plot / PerSide * Spacing + Length * std::lerp(from[1], to[1], share), 0});
            kml += QString("%1,%2 ").arg(place.x, 0, 'f', 9).arg(place.y, 0, 'f', 9);
        }
        kml += "</coordinates></LinearRing></outerBoundaryIs></Polygon></Placemark>";
    }
    return folder.write("plots.kml", (kml + "</Document></kml>").toUtf8());
}

/// A drag with the left button, by a third of the view.
void Pan(QWindow& window)
{
    const QPointF from(window.width() / 2.0, window.height() / 2.0);
    const auto send = [&](QEvent::Type type, QPointF at, Qt::MouseButton button) {
        QMouseEvent event(type, at, window.mapToGlobal(at), button,
                          type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
        QCoreApplication::sendEvent(&window, &event);
    };
    send(QEvent::MouseButtonPress, from, Qt::LeftButton);
    for (int step = 1; step <= 5; ++step)
        send(QEvent::MouseMove, from + QPointF(step * window.width() / 15.0, 0), Qt::NoButton);
    send(QEvent::MouseButtonRelease, from + QPointF(window.width() / 3.0, 0), Qt::LeftButton);
}

void ShowPlots(benchmark::State& state, ViewKind view)
{
    const bool onGlobe = view == ViewKind::Globe;
    const TempFolder folder;
    const QString model = WriteModel(folder), plots = WritePlots(folder),
                  surface = folder.path("dsm.tif");
    VillageDsm().Write(surface.toStdString());
    const Workbench workbench;
    ModalAnswers answers;
    const auto measure = [&](const char* name, const auto& work) {
        LongestStop stop;
        work();
        workbench.rest();
        stop.report(state, name);
    };
    const auto load = [&](Command command, const QString& path) {
        workbench.load(answers, command, {path});
        workbench.rest();
    };
    for ([[maybe_unused]] auto each : state)
        load(onGlobe ? Command::GlobeOsgbFolder : Command::ProjectedOsgb, model);
    QWindow& window = *workbench.context().views.window(view);
    TurnWheel(window); // now the finer tiles come
    workbench.rest();
    measure("kml",
            [&] { load(onGlobe ? Command::LoadKmlToGlobe : Command::LoadKmlToProjected, plots); });
    if (!onGlobe)
        measure("dsm", [&] { load(Command::ProjectedDsm, surface); });
    measure("zoom", [&] { TurnWheel(window); });
    measure("pan", [&] { Pan(window); });
    workbench.context().window.close();
}

} // namespace

void AddPlotJobs()
{
    for (const auto& [name, view] :
         {std::pair("plots/projected", ViewKind::Projected), {"plots/globe", ViewKind::Globe}})
        benchmark::RegisterBenchmark(name, ShowPlots, view)
            ->Iterations(1)
            ->Unit(benchmark::kMillisecond);
}

} // namespace JqBenchmark

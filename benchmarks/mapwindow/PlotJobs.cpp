#include "LongestStop.h"
#include "TestFiles.h"
#include "Workbench.h"
#include "coordinates/ProjReference.h"
#include "osgb/MadeUpModel.h"
#include "planar/OsgPlanarWidget.h"
#include "pointcloud/TestCloud.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedConstraintLines.h"
#include "vector/MadeUpVillage.h"

namespace JqBenchmark {
namespace {

using namespace JqTest;

constexpr double West = 500'000, South = 4'399'500; // the village lies north-east of it
constexpr int PlotsPerSide = 32, PlotCount = PlotsPerSide * PlotsPerSide;
constexpr double ModelSide = 500, SurfaceSide = 1400, SurfacePixel = 0.05;

/// 100 tiles with 51,200 triangles each.
QString WriteModel(const TempFolder& folder)
{
    MadeUpModel{.origin = {West, South, 100},
                .blocksPerSide = 10,
                .blockSize = ModelSide / 10,
                .fineCellsPerSide = 160}
        .WriteTo(folder.utf8Path("model"));
    return folder.path("model");
}

/// 1,024 plots with 17 vertices each.
QString WritePlots(const TempFolder& folder, double side)
{
    constexpr int VerticesPerEdge = 4;
    constexpr double Corners[][2] = {{0.1, 0.1}, {0.9, 0.1}, {0.9, 0.9}, {0.1, 0.9}, {0.1, 0.1}};
    const double spacing = side / PlotsPerSide;
    const Reference toDegrees("+step +inv +proj=tmerc +lon_0=117 +x_0=500000 " +
                              Reference::Cgcs2000 +
                              "+step +proj=unitconvert +xy_in=rad +xy_out=deg");
    QString kml = R"(<kml xmlns="http://www.opengis.net/kml/2.2"><Document>)";
    for (int plot = 0; plot < PlotCount; ++plot) {
        kml += "<Placemark><Polygon><outerBoundaryIs><LinearRing><coordinates>";
        for (int i = 0; i <= 4 * VerticesPerEdge; ++i) {
            const auto* from = Corners[i / VerticesPerEdge];
            const auto* to = Corners[std::min(i / VerticesPerEdge + 1, 4)];
            const double share = double(i % VerticesPerEdge) / VerticesPerEdge;
            const auto place = toDegrees(
                {West + spacing * (plot % PlotsPerSide + std::lerp(from[0], to[0], share)),
                 South + spacing * (plot / PlotsPerSide + std::lerp(from[1], to[1], share)), 0});
            kml += QString("%1,%2 ").arg(place.x, 0, 'f', 9).arg(place.y, 0, 'f', 9);
        }
        kml += "</coordinates></LinearRing></outerBoundaryIs></Polygon></Placemark>";
    }
    return folder.write("plots.kml", (kml + "</Document></kml>").toUtf8());
}

/// Villages on flat ground with some grain.
class FineSurface {
public:
    QString write(const TempFolder& folder) const
    {
        TestRaster raster = VillageDsm();
        raster.width = raster.height = int(SurfaceSide / SurfacePixel);
        raster.geoTransform = {West, SurfacePixel, 0, South + SurfaceSide, 0, -SurfacePixel};
        raster.options = {"TILED=YES", "COMPRESS=LZW", "NUM_THREADS=ALL_CPUS"};
        raster.value = [this](int x, int y, int) { return heightOf(x, y); };
        raster.Write(folder.utf8Path("dsm.tif"));
        return folder.path("dsm.tif");
    }

    /// How far a place lies above or below all pixels around it.
    double distanceFrom(const osg::Vec3d& place) const
    {
        const int column = int((place.x() - West) / SurfacePixel);
        const int row = int((South + SurfaceSide - place.y()) / SurfacePixel);
        double low = HUGE_VAL, high = -HUGE_VAL;
        for (int i = 0; i < 9; ++i) {
            const double height = heightOf(column + i % 3 - 1, row + i / 3 - 1);
            low = std::min(low, height);
            high = std::max(high, height);
        }
        return std::max({low - place.z(), place.z() - high, 0.0});
    }

private:
    static constexpr int Width = int(100 / SurfacePixel), Height = int(80 / SurfacePixel);

    double heightOf(int x, int y) const
    {
        return m_village[y % Height * Width + x % Width] + (7 * x + 13 * y) % 10 * 0.001;
    }

    const std::vector<double> m_village = [] {
        std::vector<double> heights;
        for (int i = 0; i < Width * Height; ++i)
            heights.push_back(100 + VillageHeight((i % Width + 0.5) * SurfacePixel,
                                                  (i / Width + 0.5) * SurfacePixel));
        return heights;
    }();
};

void SendMouse(QWindow& window, QEvent::Type type, QPointF at, Qt::MouseButton button)
{
    QMouseEvent event(type, at, window.mapToGlobal(at), button,
                      type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
    QCoreApplication::sendEvent(&window, &event);
}

/// A drag with the left button, by a third of the view.
void Pan(QWindow& window)
{
    const QPointF from(window.width() / 2.0, window.height() / 2.0);
    SendMouse(window, QEvent::MouseButtonPress, from, Qt::LeftButton);
    for (int step = 1; step <= 5; ++step)
        SendMouse(window, QEvent::MouseMove, from + QPointF(step * window.width() / 15.0, 0),
                  Qt::NoButton);
    SendMouse(window, QEvent::MouseButtonRelease, from + QPointF(window.width() / 3.0, 0),
              Qt::LeftButton);
}

void DrawLine(const Workbench& workbench, QWindow& window)
{
    workbench.context().commands.action(Command::DrawLine).trigger();
    for (const double share : {0.4, 0.5, 0.6})
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease})
            SendMouse(window, type, share * QPointF(window.width(), window.height()),
                      Qt::LeftButton);
    workbench.context().commands.action(Command::FinishLine).trigger();
}

void ShowPlots(benchmark::State& state, ViewKind view)
{
    const bool onGlobe = view == ViewKind::Globe;
    const TempFolder folder;
    const QString model = WriteModel(folder), plots = WritePlots(folder, ModelSide),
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

void ShowPlotsOnFineSurface(benchmark::State& state)
{
    const TempFolder folder;
    const FineSurface surface;
    const QString dsm = surface.write(folder), plots = WritePlots(folder, SurfaceSide);
    const Workbench workbench;
    ModalAnswers answers;
    answers.answer(QMessageBox::Yes); // the line isn't saved
    auto& view = workbench.context().views.view<Projected3DWidget>();
    const auto distance = [&] {
        const auto& lines = view.lines().constraintOverlay().polylines;
        double farthest = lines.size() < PlotCount ? HUGE_VAL : 0;
        for (const Polyline& line : lines)
            for (const osg::Vec3d& vertex : line)
                farthest = std::max(farthest, surface.distanceFrom(vertex));
        return farthest;
    };
    const auto measure = [&](const char* name, const auto& work) {
        LongestStop stop;
        work();
        workbench.rest();
        Require(waitUntil([&] { return distance() < 0.01; }, std::chrono::minutes(2)),
                "The plots don't lie on the houses, by " + std::to_string(distance()));
        stop.report(state, name);
    };
    for ([[maybe_unused]] auto each : state) {
        workbench.load(answers, Command::ProjectedDsm, {dsm});
        workbench.rest();
    }
    measure("show", [&] { workbench.load(answers, Command::LoadKmlToProjected, {plots}); });
    measure("draw", [&] { DrawLine(workbench, view); });
    for (const bool visible : {false, true})
        measure(visible ? "dsm_shown" : "dsm_hidden", [&] {
            workbench.context().layers.setLayerVisible({ViewKind::Projected, LayerKind::Dsm, dsm},
                                                       visible);
        });
    measure("zoom", [&] { TurnWheel(view); });
    measure("pan", [&] { Pan(view); });
    workbench.context().window.close();
}

/// On the map, 20 to 40 m beside 80 points a square metre.
void DrawBesideCloud(benchmark::State& state)
{
    const TempFolder folder;
    WriteCloud(folder.utf8Path("cloud.las"), {.count = 20'000'000, .width = 500, .height = 500});
    const Workbench workbench;
    ModalAnswers answers;
    answers.answer(QMessageBox::Yes); // the line isn't saved
    workbench.load(answers, Command::LoadPointCloudToProjected, {folder.path("cloud.las")});
    workbench.rest();
    workbench.context().commands.action(Command::DualView).trigger();
    workbench.rest();
    auto& map = workbench.context().views.view<OsgPlanarWidget>();
    map.zoomToExtent({499'920, 500'020, 3'380'200, 3'380'300});
    for ([[maybe_unused]] auto each : state)
        DrawLine(workbench, map);
    workbench.context().window.close();
}

} // namespace

void AddPlotJobs()
{
    benchmark::RegisterBenchmark("line/beside cloud", DrawBesideCloud)
        ->Iterations(1)
        ->Unit(benchmark::kMillisecond);
    benchmark::RegisterBenchmark("plots/fine surface", ShowPlotsOnFineSurface)
        ->Iterations(1)
        ->Unit(benchmark::kMillisecond);
    for (const auto& [name, view] :
         {std::pair("plots/projected", ViewKind::Projected), {"plots/globe", ViewKind::Globe}})
        benchmark::RegisterBenchmark(name, ShowPlots, view)
            ->Iterations(1)
            ->Unit(benchmark::kMillisecond);
}

} // namespace JqBenchmark

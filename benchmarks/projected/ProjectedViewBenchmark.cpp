// The projected view on an orthophoto of 20,000 x 20,000 pixels. Needs a display.
#include "Measure.h"
#include "projected/Projected3DWidget.h"
#include "projected/ProjectedImageLayers.h"
#include "raster/JdomPackageWriter.h"
#include "raster/TestRaster.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMouseEvent>

#include <map>

using namespace JqBenchmark;
using namespace Terrolan;

namespace {

constexpr double West = 39500000, North = 4400000;
constexpr int Side = 20000;
double longestStallMs = 0;

template <class Work>
void timeAsStall(Work work)
{
    QElapsedTimer clock;
    clock.start();
    work();
    longestStallMs = std::max(longestStallMs, clock.nsecsElapsed() / 1e6);
}

struct TimedApplication : QGuiApplication {
    using QGuiApplication::QGuiApplication;

    bool notify(QObject* receiver, QEvent* event) override
    {
        bool handled = false;
        const auto deliver = [&] { handled = QGuiApplication::notify(receiver, event); };
        // A window's timer is the one that delivers its frames.
        if (receiver->isWindowType() &&
            (event->type() == QEvent::Timer || event->type() == QEvent::UpdateRequest))
            deliver();
        else
            timeAsStall(deliver);
        return handled;
    }
};

struct TimedView : Projected3DWidget {
    void beforeFrame() override
    {
        timeAsStall([this] { Projected3DWidget::beforeFrame(); });
    }
    void afterFrame() override
    {
        timeAsStall([this] { Projected3DWidget::afterFrame(); });
    }
};

/// Hills in pixels of 0.5 m, without overviews. Gives the projection.
std::string writeSurfaceModel(const std::string& path)
{
    JqTest::TestRaster raster;
    raster.width = raster.height = Side / 5;
    raster.bands = 1;
    raster.type = GDT_Float32;
    raster.geoTransform = {West, 0.5, 0, North, 0, -0.5};
    raster.epsg = 4527;
    raster.value = [](int x, int y, int) { return 80 * std::sin(x / 400.0) * std::cos(y / 300.0); };
    return raster.Write(path)->GetProjectionRef();
}

/// All tiles of one size hold the same busy picture; each is still read and decoded by itself.
void writeOrthophoto(const std::string& path, const std::string& projection)
{
    JqRaster::JdomDescription info;
    info.width = info.height = Side;
    info.geoTransform = {West, 0.1, 0, North, 0, -0.1};
    info.extent = {West, West + Side / 10, North - Side / 10, North};
    info.projectionWkt = projection;
    info.levels = JqRaster::BuildLevelPlan(Side, Side, info.tileSize);
    info.tileCount = JqRaster::CountTiles(info.levels);
    JqRaster::JdomPackageWriter writer;
    writer.Begin(path, info, true);

    std::map<std::pair<unsigned, unsigned>, JqRaster::EncodedTile> tiles;
    for (const JqRaster::JdomLevel& level : info.levels) {
        for (int i = 0; i < int(level.tileCount); ++i) {
            const int column = i % level.tilesX, row = i / level.tilesX;
            const std::pair size(info.TileSpan(level.width, column),
                                 info.TileSpan(level.height, row));
            if (!tiles.contains(size)) {
                JqRaster::RgbImage image;
                image.Resize(size.first, size.second);
                std::ranges::generate(image.pixels, [] { return 90 + std::rand() % 60; });
                tiles[size] = writer.EncodeTile(image, 92);
            }
            writer.AppendTile(level.index, column, row, tiles[size]);
        }
    }
    writer.Finish();
}

template <class Condition>
void runUntil(Condition done)
{
    while (!done()) {
        QCoreApplication::processEvents();
        usleep(1000);
    }
}

void pan(Projected3DWidget& view)
{
    const auto send = [&](QEvent::Type type, int x, Qt::MouseButton button, Qt::MouseButtons held) {
        QMouseEvent event(type, QPointF(x, 400), QPointF(x, 400), button, held, {});
        QCoreApplication::sendEvent(&view, &event);
        QCoreApplication::processEvents();
    };
    send(QEvent::MouseButtonPress, 900, Qt::LeftButton, Qt::LeftButton);
    for (int x = 900; x >= 300; x -= 30)
        send(QEvent::MouseMove, x, Qt::NoButton, Qt::LeftButton);
    send(QEvent::MouseButtonRelease, 300, Qt::LeftButton, {});
    view.captureImage();
    runUntil([&] { return !view.requestSurfaceRefinement(); });
    timeAsStall([&] { view.pickSurfacePoint({600, 400}); });
}

void FirstPictureAndPanning(benchmark::State& state)
{
    int argc = 1;
    char name[] = "benchmark", *argv[] = {name};
    TimedApplication application(argc, argv);
    const Scratch scratch;
    const std::string dsm = scratch / "dsm.tif", dom = scratch / "dom.jdom";
    writeOrthophoto(dom, writeSurfaceModel(dsm));

    TimedView view;
    view.resize(1200, 800);
    view.show();
    runUntil([&] { return view.isInitialized(); });
    const auto firstPicture = [&](const std::string& path, RasterRole role) {
        return Measure([&] {
            if (std::string error; !view.images().addImageLayer(path, role, &error))
                throw std::runtime_error(error);
            view.zoomToImageLayer(path);
            runUntil([&] { return view.images().layerHasSurface(path); });
            view.captureImage();
        });
    };
    for (auto _ : state) {
        state.counters["dsm_seconds"] = firstPicture(dsm, RasterRole::Dsm).seconds;
        Report(state, firstPicture(dom, RasterRole::Dom));

        view.centerOnExtent({West + 300, West + 700, North - 1000, North - 900}, 1200);
        longestStallMs = 0;
        for (int i = 0; i < 6; ++i)
            pan(view);
        state.counters["longest_stall_ms"] = longestStallMs;
    }
}
BENCHMARK(FirstPictureAndPanning)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

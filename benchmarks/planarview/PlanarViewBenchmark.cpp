// Needs a display: scripts/with-display Benchmark.planarview
#include "Measure.h"
#include "planar/OsgPlanarWidget.h"
#include "raster/RasterPackageWorkflow.h"
#include "raster/TestRaster.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QThread>

using namespace JqBenchmark;

namespace {

/// Knows how long it has been drawing.
class TimedView : public Terrolan::OsgPlanarWidget {
public:
    double drawingMs = 0;

protected:
    bool event(QEvent* event) override
    {
        QElapsedTimer clock;
        clock.start();
        const bool handled = OsgPlanarWidget::event(event);
        if (event->type() == QEvent::UpdateRequest || event->type() == QEvent::Paint)
            drawingMs += clock.nsecsElapsed() / 1e6;
        return handled;
    }
};

class Session {
public:
    Session()
    {
        view.resize(1400, 900);
        view.show();
        runUntil([this] { return view.isInitialized(); });
        runFor(300);
    }

    /// One turn of the event loop, with whatever the user does in it.
    void turn(const std::function<void()>& input = [] {})
    {
        QElapsedTimer clock;
        clock.start();
        view.drawingMs = 0;
        input();
        QCoreApplication::processEvents();
        longestOutsideDrawingMs =
            std::max(longestOutsideDrawingMs, clock.nsecsElapsed() / 1e6 - view.drawingMs);
        QThread::msleep(1);
    }

    void runUntil(const std::function<bool()>& done)
    {
        while (!done())
            turn();
    }

    void runFor(int ms)
    {
        const QDeadlineTimer end(ms);
        runUntil([&] { return end.hasExpired(); });
    }

    void mouse(QEvent::Type type, QPointF at)
    {
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, {});
        turn([&] { QCoreApplication::sendEvent(&view, &event); });
    }

    /// Across most of the window, then a rest in which the reads start.
    void drag()
    {
        mouse(QEvent::MouseButtonPress, {1300, 800});
        for (int step = 1; step <= 10; ++step)
            mouse(QEvent::MouseMove, {1300.0 - 100 * step, 800.0 - 60 * step});
        mouse(QEvent::MouseButtonRelease, {300, 200});
        runFor(450);
    }

    TimedView view;
    double longestOutsideDrawingMs = 0;
};

void showAndPan(benchmark::State& state, const std::string& name, const std::string& path)
{
    Session session;
    Terrolan::OsgPlanarImageLayer* layer = nullptr;
    const Cost first = Measure([&] {
        layer = session.view.scene().addImageLayer(path);
        Require(layer, "can't open " + path);
        session.view.zoomToFullExtent();
        bool shown = false;
        const QObject listener;
        QObject::connect(&session.view, &QOpenGLWindow::frameSwapped, &listener,
                         [&] { shown = layer->hasTexture(); });
        session.runUntil([&] { return shown || layer->lastReadFailed(); });
    });
    Require(session.view.captureImage().pixelColor(700, 450) != Qt::black, "no picture");
    state.counters[name + "_first_s"] = first.seconds;
    state.counters[name + "_first_cpu"] = first.cpuSeconds;

    session.longestOutsideDrawingMs = 0;
    const Terrolan::MapExtent all = layer->fullExtent();
    for (const double metres : {400, 1500}) {
        session.turn([&] {
            session.view.zoomToExtent({all.minX, all.minX + metres, all.maxY - metres, all.maxY});
        });
        for (int i = 0; i < 4; ++i)
            session.drag();
        session.runUntil([&] { return !layer->hasReadRequest() && !layer->refillRequested(); });
        Require(layer->quadExtent().minX > all.minX, "the picture didn't follow");
    }
    state.counters[name + "_pan_ms"] = session.longestOutsideDrawingMs;
}

void ShowOrthophoto(benchmark::State& state)
{
    int argc = 1;
    char* argv[] = {const_cast<char*>("benchmark")};
    const QGuiApplication application(argc, argv);
    const Scratch folder;
    const std::string tiff = folder / "ortho.tif";
    const std::string package = folder / "ortho.jdom";
    JqTest::TestRaster{.width = 20000, .height = 20000, .value = JqTest::Landscape}.Write(tiff);
    Require(DeVozWorkflow::RasterPackageWorkflow().Build({tiff, package}).success, "no package");
    for (auto _ : state) {
        showAndPan(state, "jdom", package);
        showAndPan(state, "tiff", tiff);
    }
}

BENCHMARK(ShowOrthophoto)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

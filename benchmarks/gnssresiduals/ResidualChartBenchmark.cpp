// Bastolin's residual chart with 30 satellites, painting included: one step of a drag, one step of
// the wheel, and the sorting after a read. The peer draws every sample as a line of its own.
#include "app/SuiteApplication.h"
#include "baselines/GnssResidualChart.h"
#include "baselines/GnssSatelliteTimeline.h"
#include "forms/Layouts.h"

#include <QMouseEvent>
#include <QPainter>
#include <benchmark/benchmark.h>

#include <random>

using namespace DuVazuVa;
using namespace JqDomain::Gnss;

namespace {

constexpr std::uint16_t Satellites = 30;

BaselineResidualPlot MakePlot(std::int64_t epochs)
{
    BaselineResidualPlot plot;
    plot.loaded = plot.hasResiduals = true;
    plot.interval = 1;
    plot.startGps = 1714550868;
    plot.endGps = plot.startGps + double(epochs);
    plot.names = {""};
    for (int number = 1; number <= Satellites; ++number) {
        plot.names.push_back("C" + std::to_string(number));
        plot.satellites.push_back(
            {plot.names.back(), "", false, {{plot.startGps, plot.endGps, 1, false, "2I", ""}}});
    }
    std::mt19937 random(1);
    std::normal_distribution noise(0.0, 0.003);
    for (double time = plot.startGps; time < plot.endGps; ++time)
        for (std::uint16_t satellite = 1; satellite <= Satellites; ++satellite)
            plot.residuals.push_back(
                {.time = time, .residual = noise(random), .satellite = satellite});
    return plot;
}

struct Views {
    explicit Views(std::int64_t epochs)
    {
        model.setSeries(ResidualSeries(MakePlot(epochs)));
        window.setLayout(RoVuzizUi::Column({new GnssSatelliteTimeline(model), chart}));
        window.resize(1000, 500);
        window.show();
        QApplication::processEvents();
    }

    void mouse(QEvent::Type type, double x)
    {
        const QPointF at(x, chart->plotArea().center().y());
        QMouseEvent event(type, at, at, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(chart, &event);
        QApplication::processEvents();
    }

    GnssResidualModel model;
    QWidget window;
    GnssResidualChart* chart = new GnssResidualChart(model);
};

void Drag(benchmark::State& run)
{
    Views views(run.range(0));
    views.mouse(QEvent::MouseButtonPress, 200);
    for (int step = 0; [[maybe_unused]] auto each : run)
        views.mouse(QEvent::MouseMove, 200 + ++step % 700);
    run.counters["selected_s"] = views.model.rangeEnd() - views.model.rangeStart();
}

void Wheel(benchmark::State& run)
{
    Views views(run.range(0));
    for ([[maybe_unused]] auto each : run) {
        views.model.setZoom(views.model.zoom() == 1 ? 0.75 : 1);
        QApplication::processEvents();
    }
}

void EveryLine(benchmark::State& run)
{
    const Views views(run.range(0));
    const auto& plot = views.model.plot();
    const QRectF area = views.chart->plotArea();
    const auto pointOf = [&](std::uint32_t index) {
        const ResidualSample& sample = plot.residuals[index];
        return QPointF(XAtTime(plot, sample.time, area),
                       area.center().y() - sample.residual / 0.01 * area.height() / 2);
    };
    QPixmap picture(views.chart->size());
    for ([[maybe_unused]] auto each : run) {
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        for (const ResidualCurve& curve : views.model.series().curves) {
            QList<QLineF> lines;
            for (std::size_t next = 1; next < curve.samples.size(); ++next)
                lines.append({pointOf(curve.samples[next - 1]), pointOf(curve.samples[next])});
            painter.setPen(QPen(SatelliteColor(curve.satellite, views.chart->palette()), 1.25));
            painter.drawLines(lines);
        }
    }
}

void Sort(benchmark::State& run)
{
    const BaselineResidualPlot plot = MakePlot(run.range(0));
    for ([[maybe_unused]] auto each : run)
        benchmark::DoNotOptimize(ResidualSeries(plot).curves.size());
}

BENCHMARK(Drag)->Arg(7200)->Arg(86400)->Iterations(200)->Unit(benchmark::kMillisecond);
BENCHMARK(Wheel)->Arg(720)->Arg(7200)->Arg(86400)->Iterations(4)->Unit(benchmark::kMillisecond);
BENCHMARK(EveryLine)->Arg(7200)->Iterations(2)->Unit(benchmark::kMillisecond);
BENCHMARK(Sort)->Arg(86400)->Iterations(2)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const RoVuzizUi::SuiteApplication application(argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}

#include "Measure.h"
#include "app/ProgramFolders.h"
#include "drone/DjiPhotoResultWidget.h"
#include "drone/DroneFiles.h"
#include "hub/HubWindow.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTableView>
#include <QTimer>

namespace {

using namespace JqBenchmark;
using namespace JqTest;

constexpr int Flights = 10;
constexpr int Photos = 2000;
constexpr int Epochs = 100'000; // at 20 Hz

QString Write(const QString& path, const QByteArray& bytes)
{
    QFile file(path);
    if (!file.open(QFile::WriteOnly) || file.write(bytes) != bytes.size())
        throw std::runtime_error("can't write " + path.toStdString());
    return path;
}

void AddFlights(const QDir& job, QWidget& page, bool wrongDay)
{
    QByteArray trajectory, mrk;
    for (int epoch = 0; epoch < Epochs; ++epoch)
        trajectory += PosLine(epoch * 0.05);
    for (int photo = 1; photo <= Photos; ++photo)
        mrk += MrkLine(QByteArray::number(photo), photo * 2.013 + (wrongDay ? 86400 : 0));
    const QByteArray head = DronePhoto("M3E", 12.3, -90, 30'000);

    const auto lists = page.findChildren<QListWidget*>(); // POS, MRK
    for (int flight = 0; flight < Flights; ++flight) {
        const QString name = QString("F%1").arg(flight), folder = job.filePath(name);
        job.mkpath(name);
        lists[0]->addItem(Write(folder + ".txt", PosHeader(name.toUtf8()) + trajectory));
        lists[1]->addItem(Write(folder + "/x.MRK", mrk));
        for (int photo = 1; photo <= Photos; ++photo)
            Write(folder + QString::asprintf("/DJI_%04d_V.JPG", photo), head);
    }
    page.findChild<QLineEdit*>()->setText(
        Write(job.filePath("a.T47"),
              "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"114:00:00.00000E\"\n"));
}

QPushButton* StartButton(const QWidget& page)
{
    const auto buttons = page.findChildren<QPushButton*>();
    return *std::ranges::find(buttons, "开始计算", &QPushButton::text);
}

/// The hub, off screen, with all flights on its page for drone photos.
struct ShownHub {
    explicit ShownHub(bool wrongDay)
    {
        const QDir job(QString::fromStdString(scratch / ""));
        JqShared::SetProgramDirectory(job.path());
        hub = std::make_unique<Jq::HubWindow>();
        page = hub->openTabTool<Jq::DjiPhotoResultWidget>("照片坐标计算", {});
        AddFlights(job, *page, wrongDay);
        hub->show();
        QApplication::processEvents();
    }

    int argc = 3;
    char name[10] = "benchmark", option[10] = "-platform", platform[10] = "offscreen";
    char* argv[4] = {name, option, platform, nullptr};
    QApplication application{argc, argv};
    Scratch scratch;
    std::unique_ptr<Jq::HubWindow> hub;
    Jq::DjiPhotoResultWidget* page;
};

/// From the click to the last row in the shown hub. `stall_ms` is the longest time for which the
/// window would not have answered.
void PhotoRun(benchmark::State& state, bool wrongDay)
{
    const ShownHub shown(wrongDay);
    const auto* page = shown.page;

    QEventLoop loop;
    QElapsedTimer sinceTick;
    qint64 stall = 0;
    QTimer tick;
    QObject::connect(&tick, &QTimer::timeout, [&] {
        stall = std::max(stall, sinceTick.restart());
        if (StartButton(*page)->isEnabled())
            loop.quit();
    });
    for ([[maybe_unused]] auto round : state)
        Report(state, Measure([&] {
                   sinceTick.start();
                   tick.start(5);
                   StartButton(*page)->click();
                   loop.exec();
               }));
    state.counters["stall_ms"] = double(stall);

    const auto* rows = page->findChild<QTableView*>()->model();
    const char* expected = wrongDay ? "WJ" : "GD";
    if (rows->match(rows->index(0, 10), Qt::DisplayRole, expected, -1).size() != Flights * Photos)
        state.SkipWithError("not every photo got its row");
}

/// The window is closed in the midst of a run.
void CloseDuringRun(benchmark::State& state)
{
    ShownHub shown(false);
    const auto* page = shown.page;
    StartButton(*page)->click();
    QEventLoop loop;
    QTimer::singleShot(300, &loop, &QEventLoop::quit);
    loop.exec();
    if (StartButton(*page)->isEnabled())
        state.SkipWithError("the run was over");
    for ([[maybe_unused]] auto round : state)
        Report(state, Measure([&] {
                   shown.hub->close();
                   shown.hub.reset();
               }));
}

} // namespace

BENCHMARK(CloseDuringRun)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PhotoRun, fixed, false)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(PhotoRun, wrong_day, true)->Iterations(1)->Unit(benchmark::kMillisecond);

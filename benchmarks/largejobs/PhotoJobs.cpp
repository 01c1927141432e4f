#include "BastolinWindow.h"
#include "ErrorText.h"
#include "drone/DroneFiles.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/ScriptedWorker.h"

#include <QJsonArray>
#include <QPlainTextEdit>

using namespace JqTest;

namespace JqBenchmark {

namespace {

constexpr int Photos = 3000; // one a second

/// Two hours of a base and a drone, on the day of the made-up photos.
ProjectOnDisk BaseAndDrone()
{
    constexpr double WeekStart = 1714262400; // 2024-04-28
    std::vector files{StaticFile("A"), KinematicFile("K")};
    for (auto& file : files) {
        file.startGps = WeekStart + 60;
        file.endGps = WeekStart + 7200;
    }
    ProjectOnDisk disk(std::move(files));
    disk.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    RequireNoError(JqIO::Gnss::WriteProject(disk.project.projectFilePath, disk.project));
    return disk;
}

/// Answers at once with a trajectory that covers all photos, at 5 Hz.
void PrepareTrajectory(const ScriptedWorker& worker)
{
    const QJsonArray position{SitePosition[0], SitePosition[1], SitePosition[2]};
    worker.prepare("result.json", {{"success", true},
                                   {"message", "完成"},
                                   {"engine", "Scripted 1"},
                                   {"status", "Fixed"},
                                   {"delta", QJsonArray{10, -20, 30}},
                                   {"covariance", QJsonArray{4e-6, 1e-6, 0, 9e-6, 0, 4e-6}},
                                   {"reference", position},
                                   {"fixedEpochs", 5 * Photos},
                                   {"solutionEpochs", 5 * Photos}});
    QByteArray trajectory;
    for (int epoch = 500; epoch < 600 + 5 * Photos; ++epoch)
        trajectory += "2024/04/28 " +
                      QTime(0, 0).addMSecs(epoch * 200).toString("HH:mm:ss.zzz").toUtf8() +
                      QString::asprintf(" %.4f %.4f %.4f 1 12\n", SitePosition[0], SitePosition[1],
                                        SitePosition[2])
                          .toUtf8();
    worker.prepareBytes("trajectory.pos", trajectory);
}

QString WriteFlight(const TempFolder& folder)
{
    QByteArray mrk;
    for (int photo = 1; photo <= Photos; ++photo) {
        mrk += MrkLine(QByteArray::number(photo), 100.1 + photo);
        folder.write(QString::asprintf("F1/DJI_20240428_%04d_V.JPG", photo),
                     DronePhoto("M3E", 12.3, -90, 30'000));
    }
    return folder.write("F1/a.MRK", mrk);
}

/// A project with the flight, and what it needs.
struct FlightProject {
    explicit FlightProject(BastolinWindow& bastolin)
    {
        PrepareTrajectory(worker);
        const std::string mrk = ToUtf8StdString(WriteFlight(folder));
        bastolin.open(disk.project.projectFilePath);
        auto& state = bastolin.context.state;
        state.finishEdit(state.controller().ImportDroneFlight({mrk}));
    }

    ScriptedWorker worker;
    TempFolder folder;
    ProjectOnDisk disk = BaseAndDrone();
};

std::any StartPhotos(BastolinWindow& bastolin)
{
    const auto flight = std::make_shared<FlightProject>(bastolin);
    bastolin.run("gnssDroneCalculatePhotos"); // with the trajectory
    bastolin.context.ribbon.trigger("gnssDroneCalculatePhotos");
    return flight;
}

void ComputePhotos(benchmark::State& state)
{
    BastolinWindow bastolin;
    const FlightProject flight(bastolin);
    const TempFolder& folder = flight.folder;
    for ([[maybe_unused]] auto round : state) {
        Watch(state, "photos", [&] { bastolin.run("gnssDroneCalculatePhotos"); });
        Watch(state, "again", [&] { bastolin.run("gnssDroneCalculatePhotos"); });
        Watch(state, "export", [&] {
            bastolin.answers.choose(folder.path("photos.csv"));
            bastolin.run("gnssDroneExportPhotos");
        });
    }
    state.counters["photos"] = double(folder.read("photos.csv").count('\n'));
}

} // namespace

void AddPhotoJobs()
{
    AddJob("Bastolin/photos", ComputePhotos);
    AddInterruptions("Bastolin/photos", StartPhotos);
}

} // namespace JqBenchmark

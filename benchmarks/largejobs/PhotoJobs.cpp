#include "BastolinWindow.h"
#include "ErrorText.h"
#include "drone/DroneFiles.h"
#include "gnss/ProjectOnDisk.h"
#include "gnss/ScriptedTrajectoryWorker.h"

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
        const std::string mrk = ToUtf8StdString(WriteFlight(folder));
        bastolin.open(disk.project.projectFilePath);
        auto& state = bastolin.context.state;
        state.finishEdit(state.controller().ImportDroneFlight({mrk}));
    }

    ScriptedTrajectoryWorker worker{100 + 5 * Photos}; // covers them all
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

// What each edit costs a project with many photos: the state of its flights, with the cache that
// the window keeps and, as the peer, without.
#include "Measure.h"
#include "drone/DroneFiles.h"
#include "gnss/TaskProject.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/flights/DronePhotoPositions.h"
#include "gnss/flights/DronePhotoStatus.h"

#include <thread>

namespace {

using namespace JqBenchmark;
using namespace JqDomain::Gnss;
using namespace JqService::Gnss;

constexpr int Flights = 50;
constexpr int PhotosPerFlight = 400;

void Write(const std::string& path, const QByteArray& bytes)
{
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path, std::ios::binary).write(bytes.data(), bytes.size());
}

Project PhotographedProject(const Scratch& scratch)
{
    Project project{.projection = JqDomain::MakeGaussProjectionSettings(114, 0)};
    QByteArray mrk;
    for (int photo = 1; photo <= PhotosPerFlight; ++photo)
        mrk += JqTest::MrkLine(QByteArray::number(photo), 100 + photo * 0.5);
    QByteArray epochs;
    for (int epoch = 0; epoch < 1500; ++epoch)
        epochs += QString::asprintf("2024/04/28 00:%02d:%06.3f %.4f %.4f %.4f 1 12\n",
                                    (90 + epoch / 5) / 60, (90 + epoch / 5) % 60 + epoch % 5 * 0.2,
                                    JqTest::SitePosition[0], JqTest::SitePosition[1],
                                    JqTest::SitePosition[2])
                      .toUtf8();
    const double weekStart = 1714262400;
    for (int flight = 0; flight < Flights; ++flight) {
        const std::string id = "F" + std::to_string(flight), folder = scratch / id;
        Write(folder + "/x.MRK", mrk);
        for (int photo = 1; photo <= PhotosPerFlight; ++photo)
            Write(folder + QString::asprintf("/DJI_20240428_%04d_V.JPG", photo).toStdString(), "x");
        Write(scratch / ("out" + id + "/trajectory.pos"), epochs);
        project.files.push_back({.id = id, .path = "/raw/" + id, .mode = "动态"});
        BaselineTask& task = project.tasks.emplace_back(
            BaselineTask{.id = id, .toFile = id, .startGps = weekStart, .endGps = weekStart + 600});
        JqTest::Solve(task, {.observationMode = "Kinematic"});
        task.outputDirectory = scratch / ("out" + id);
        DroneFlight added{.mrkPath = folder + "/x.MRK", .photoDirectory = folder, .taskId = id};
        project.droneFlights.push_back(added);
    }
    if (const std::string error = ComputeDronePhotoPositions(project); !error.empty())
        throw std::runtime_error(error);
    return project;
}

void FlightState(benchmark::State& state)
{
    const Scratch scratch;
    const Project project = PhotographedProject(scratch);
    std::this_thread::sleep_for(std::chrono::seconds(3)); // until the folders' times have settled
    DroneSignatureCache cache;
    if (!DronePhotoState(project, &cache).photoResultsCurrent)
        state.SkipWithError("the photos have no current positions");
    for ([[maybe_unused]] auto round : state)
        Report(state, Measure([&] { DronePhotoState(project, &cache); }),
               Measure([&] { DronePhotoState(project); }));
}

} // namespace

BENCHMARK(FlightState)->Iterations(1)->Unit(benchmark::kMillisecond);

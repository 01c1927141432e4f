#include "ControllerFixtures.h"
#include "Walk.h"

#include "coordinates/GaussKrugerProjector.h"
#include "drone/OfficeCard.h"
#include "gnss/FlightTrajectory.h"
#include "gnss/flights/DronePhotoPositions.h"
#include "gnss/flights/DronePhotoResults.h"
#include "gnss/flights/DronePhotoStatus.h"

using namespace JqAlgorithm::Gnss;

namespace {

constexpr double Sunday = 1714262400; // 2024-04-28, on the GPS scale

Triple PlaceOfBase(const std::string& name)
{
    return {30.49, name == "A" ? 114.24 : 114.26, 50};
}

/// Where a site's T47 file takes the points of a plain plane.
struct Site {
    double meridian, north, east;
    double anomaly; // none: heights stay as they are
};

/// Flights come into a project, their photos are tidied up, the base is placed anew and the plane
/// changes. Whatever is called current, and every exported file, must have each photo in its own
/// place.
class FlightDay : public Walk {
public:
    explicit FlightDay(unsigned day)
    {
        for (unsigned i = 0; i < 2; ++i)
            cards.push_back(std::make_unique<OfficeCard>(day * 2 + i, 3600 * (1 + 2 * i)));
        std::vector<ObservationFile> files;
        for (const auto& card : cards)
            for (const auto& flight : card->card.flights) {
                auto& rover = files.emplace_back(KinematicFile("R" + std::to_string(files.size())));
                if (day % 2 && card == cards.front())
                    rover.name = flight.name.toStdString() + ".24o";
                rover.startGps = Sunday + flight.exposures.front().second - 20;
                rover.endGps = Sunday + flight.exposures.back().second + 20;
                flights[rover.id] = &flight;
            }
        // A second base on some days; on others it begins when the first one ends, amid a flight.
        const double change = (files.front().startGps + files.front().endGps) / 2;
        for (const std::string name : {"A", "B"}) {
            if (day % 3 == 0 && name == "B")
                continue;
            auto& base = files.emplace_back(StaticFile(name));
            base.startGps = day % 3 == 2 && name == "B" ? change : Sunday;
            base.endGps = day % 3 == 2 && name == "A" ? change : Sunday + 86400;
            base.position = ToGeocentric(PlaceOfBase(name), {});
        }
        disk = std::make_unique<ProjectOnDisk>(std::move(files));
        controller = std::make_unique<Controller>(ControllerOf(disk->project));
        EXPECT_TRUE(
            controller->ApplyObservationImport(disk->project, controller->Revision(), false));
        choosePlane(sites[0]);
        importFlights();
        addSteps();
    }

private:
    const Project& project() const { return controller->Project(); }

    void addSteps()
    {
        step("导入架次", 3, [this] { importFlights(); });
        step("移除架次", 1, [this] {
            if (!project().droneFlights.empty())
                done(controller->RemoveDroneFlight(pick(project().droneFlights.size())));
        });
        step("整理照片", 5, [this] {
            note(cards[pick(cards.size())]->tidy([this](auto count) { return pick(count); }));
        });
        step("改基站坐标", 2, [this] {
            const std::string base = any(std::array<std::string, 2>{"A", "B"});
            const auto [latitude, longitude, height] = misplaced(base);
            done(controller->SetStationGeodetic(base, latitude, longitude, height));
        });
        step("导入基站控制点", 1, [this] {
            const std::string base = any(std::array<std::string, 2>{"A", "B"});
            const auto [latitude, longitude, height] = misplaced(base);
            const QString text = QString("%1,%2,%3,%4\n")
                                     .arg(QString::fromStdString(base))
                                     .arg(latitude, 0, 'f', 10)
                                     .arg(longitude, 0, 'f', 10)
                                     .arg(height, 0, 'f', 4);
            const QString path = disk->folder.write("控制点.csv", text.toUtf8());
            done(controller->ImportNetworkFile(path.toStdString(), true));
        });
        step("删除控制点", 1, [this] {
            if (!project().controls.empty())
                done(controller->RemoveControlPoints({project().controls.back().id}));
        });
        step("停用或启用轨迹任务", 1, [this] {
            const BaselineTask& task = project().tasks[pick(project().tasks.size())];
            note(QString::fromStdString(task.from + "-" + task.to));
            done(controller->SetTaskProcessingEnabled(task.id, !task.processingEnabled));
        });
        step("改坐标系统", 3, [this] { choosePlane(sites[pick(sites.size())]); });
        step("照片POS计算", 9, [this] { compute(); });
        step("导出照片坐标", 3, [this] { exportPhotos(); });
        step("保存", 1, [this] { done(controller->SaveAs(project().projectFilePath)); });
        step("保存，重开", 1, [this] {
            const std::string path = project().projectFilePath;
            done(controller->SaveAs(path));
            const auto before = project().droneFlights;
            controller = std::make_unique<Controller>();
            ASSERT_EQ(controller->OpenProject(path), "");
            EXPECT_EQ(project().droneFlights, before);
        });
        step("指定轨迹任务", 2, [this] {
            if (!project().droneFlights.empty())
                chooseTask(pick(project().droneFlights.size()));
        });
    }

    Triple misplaced(const std::string& base)
    {
        const double error = any(std::array{0., 3., 300.});
        Triple place = PlaceOfBase(base);
        place[0] += error / SimulatedCard::MetresPerDegree;
        place[2] += error;
        return place;
    }

    void importFlights()
    {
        const OfficeCard& card = *cards[pick(cards.size())];
        std::vector<std::string> paths;
        for (const auto& flight : card.card.flights)
            paths.push_back(card.folder.utf8Path(flight.folder + '/' + flight.name + ".MRK"));
        note(QString::number(paths.size()));
        done(controller->ImportDroneFlight(paths));
        for (std::size_t i = 0; i < project().droneFlights.size(); ++i)
            if (project().droneFlights[i].taskId.empty())
                chooseTask(i); // as several bases leave it to the user
    }

    /// One of the drone that flew.
    void chooseTask(std::size_t index)
    {
        const DroneFlight& flight = project().droneFlights[index];
        std::vector<std::string> ids;
        for (const BaselineTask& task : project().tasks)
            if (task.toFile == roverOf(flight))
                ids.push_back(task.id);
        if (!ids.empty())
            done(controller->SetFlightTrajectory(index, ids[pick(ids.size())],
                                                 flight.photoDirectory));
    }

    const std::string& roverOf(const DroneFlight& flight) const
    {
        return std::ranges::find_if(flights,
                                    [&](const auto& each) {
                                        const auto& [folder, name] =
                                            std::tie(each.second->folder, each.second->name);
                                        return flight.mrkPath ==
                                                   cardOf(flight).folder.utf8Path(folder + '/' +
                                                                                  name + ".MRK") &&
                                               isOn(cardOf(flight), each.second);
                                    })
            ->first;
    }
    static bool isOn(const OfficeCard& card, const SimulatedCard::Flight* flight)
    {
        return flight >= card.card.flights.data() &&
               flight < card.card.flights.data() + card.card.flights.size();
    }

    void choosePlane(const Site& site)
    {
        note(QString("%1°").arg(site.meridian));
        auto edited = project();
        auto& plane = edited.projection;
        plane = JqDomain::MakeGaussProjectionSettings(site.meridian, 0);
        plane.forward.CX = site.north;
        plane.forward.CY = site.east;
        plane.hasHeightAnomaly = site.anomaly != 0;
        plane.heightAnomaly = site.anomaly;
        done(controller->UpdateSettings(edited));
    }

    // The run

    /// From the base where the project has it.
    void solve(const std::vector<std::string>& ids)
    {
        std::vector<BaselineProcessingResult> results;
        for (const std::string& id : ids) {
            const BaselineTask& task = *FindBaselineTask(project(), id);
            auto solution = GoodSolution();
            solution.observationMode = "Kinematic";
            auto& result = results.emplace_back(SolutionOf(project(), task, solution));
            const QString run = QString("解算%1/").arg(++runs);
            disk->folder.write(run + "trajectory.pos",
                               TrajectoryFileOf(*flights.at(task.toFile), baseErrorOf(task)));
            result.directoryPath = disk->folder.utf8Path(run);
        }
        EXPECT_TRUE(results.empty() ||
                    controller->AcceptBatchResults(results, controller->Revision()))
            << controller->LastError();
    }

    void compute()
    {
        std::vector<std::string> unsolved;
        if (!done(controller->CheckDronePhotoInputs(unsolved)))
            return;
        solve(unsolved);
        if (!done(controller->CheckDronePhotoInputs(unsolved)))
            return;
        EXPECT_TRUE(unsolved.empty());
        Project computed = project();
        EXPECT_EQ(JqService::Gnss::ComputeDronePhotoPositions(computed), "");
        EXPECT_TRUE(controller->SaveDronePhotos(computed, controller->Revision()));
        for (const DroneFlight& flight : project().droneFlights) {
            checkCompleteness(flight);
            const bool isFarOff =
                cardOf(flight).habits.hasPlaces &&
                std::ranges::any_of(flight.photos, [&](const auto& photo) {
                    return photo.valid && Length(photo.sourceCartesian - placeOf(photo.path)) > 100;
                });
            EXPECT_EQ(flight.message.find("远离照片自带的位置") != std::string::npos, isFarOff)
                << flight.message;
        }
    }

    // The checks

    const OfficeCard& cardOf(const DroneFlight& flight) const
    {
        return **std::ranges::find_if(cards, [&](const auto& card) {
            return flight.mrkPath.starts_with(card->folder.utf8Path());
        });
    }

    /// By how much all positions are off that a base gives.
    Triple baseErrorOf(const BaselineTask& task)
    {
        return controller->PpkBaseObservation(task.fromFile).position -
               ToGeocentric(PlaceOfBase(task.from), {});
    }

    /// The camera's, without any error.
    Triple placeOf(const std::string& photo)
    {
        const QString path = QString::fromStdString(photo);
        for (const auto& card : cards)
            if (const auto found = card->photos.constFind(path); found != card->photos.cend()) {
                const auto antenna = card->placeAt(*found);
                return ToGeocentric({antenna.latitude, antenna.longitude, *found - 0.25}, {});
            }
        ADD_FAILURE() << "no such photo: " << photo;
        return {};
    }

    /// By one of the bases, where they are now.
    void checkPlace(const DroneFlight& flight, const std::string& photo, const Triple& shown)
    {
        const auto& plane = project().projection;
        double nearest = INFINITY;
        for (const BaselineTask& task : project().tasks) {
            if (task.toFile != roverOf(flight))
                continue;
            const auto [latitude, longitude, height] =
                ToGeodetic(placeOf(photo) + baseErrorOf(task), {});
            const auto flat = JqAlgorithm::GaussKrugerForward(
                {latitude, longitude, height},
                JqDomain::MakeGaussProjectionSettings(plane.centralMeridian, 0));
            nearest = std::min(
                nearest, Length(shown - Triple{flat.x + plane.forward.CX, flat.y + plane.forward.CY,
                                               height - plane.heightAnomaly}));
        }
        expectNear(photo.substr(photo.rfind('/') + 1), nearest, 0, 0.02);
    }

    void check() override
    {
        for (const DroneFlight& flight : project().droneFlights)
            if (JqService::Gnss::IsDronePhotoResultCurrent(project(), flight))
                for (const auto& photo : flight.photos)
                    if (photo.valid)
                        checkPlace(flight, photo.path, photo.coordinate);
    }

    /// Photos of a single lens whose places tell, directly in the flight's folder.
    void checkCompleteness(const DroneFlight& flight)
    {
        const OfficeCard& card = cardOf(flight);
        const auto& habits = card.habits;
        if (!habits.tellByPlaces() || habits.lenses > 1)
            return;
        const auto own = std::ranges::find_if(card.card.flights, [&](const auto& each) {
            return flight.mrkPath.ends_with(each.name.toStdString() + ".MRK");
        });
        std::set<double> exposures;
        for (const auto& [path, second] : card.photos.asKeyValueRange())
            if (QFileInfo(path).path().toStdString() == flight.photoDirectory &&
                !path.contains(OfficeCard::Overview) && &card.flightOf(second) == &*own)
                exposures.insert(second);
        EXPECT_TRUE(exposures.size() < OfficeCard::EnoughPhotos ||
                    std::ranges::count(flight.photos, true, &JqDomain::Gnss::DronePhoto::valid) >=
                        int(exposures.size()) - 2 * habits.lost())
            << flight.mrkPath << ": " << flight.message;
    }

    void exportPhotos()
    {
        if (!done(JqService::Gnss::CheckDronePhotoExport(project())))
            return;
        const std::string path = disk->folder.utf8Path("照片.csv");
        ASSERT_EQ(JqService::Gnss::WriteDronePhotoPositions(project(), path), "");
        std::map<std::string, const DroneFlight*> owners;
        for (const DroneFlight& flight : project().droneFlights)
            for (const auto& photo : flight.photos)
                owners[photo.path] = &flight;
        for (const QByteArray& line : disk->folder.read("照片.csv").trimmed().split('\n')) {
            const auto cells = line.trimmed().split(',');
            if (cells.last() != "-1")
                checkPlace(*owners.at(cells[0].toStdString()), cells[0].toStdString(),
                           {cells[2].toDouble(), cells[1].toDouble(), cells[3].toDouble()});
        }
    }

    const std::array<Site, 3> sites{Site{114, 0, 0, 0}, Site{114, -3000000, 100, 0},
                                    Site{115.5, 0, 0, 14.25}};
    std::vector<std::unique_ptr<OfficeCard>> cards;
    std::map<std::string, const SimulatedCard::Flight*> flights; // by the rover file's id
    std::unique_ptr<ProjectOnDisk> disk;
    std::unique_ptr<Controller> controller;
    int runs = 0;
};

TEST(FlightWalk, EachPhotoIsWhereItWasTaken)
{
    TakeWalks<FlightDay>({.walks = 8, .steps = 15});
}

} // namespace

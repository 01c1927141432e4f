#include "TestFiles.h"
#include "drone/DjiPhotoCoordinateService.h"
#include "drone/SimulatedCard.h"
#include "gnss/FlightTrajectory.h"
#include "gnss/TaskProject.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/flights/DronePhotoPositions.h"

#include <gtest/gtest.h>

#include <iostream>

namespace {

using namespace JqTest;

/// The second of the exposure that each photo was given, by path.
using Seconds = QMap<QString, double>;

Seconds RunHub(const SimulatedCard& card, const TempFolder& folder)
{
    JqDomain::DjiPhotoCoordinateRequest request;
    for (const auto& flight : card.flights) {
        request.mrkFiles.push_back(folder.utf8Path(flight.folder + '/' + flight.name + ".MRK"));
        request.posFiles.push_back(folder.utf8Path(flight.name + ".txt"));
    }
    Seconds seconds;
    std::string log;
    const auto result = JqService::DjiPhotoCoordinateService::computePhotoCoordinates(
        request,
        {.postLog = [&](const std::string& text, bool) { log += text + '\n'; },
         .appendResultRows =
             [&](const auto& rows) {
                 for (const auto& row : rows)
                     if (row.solution.qualified)
                         seconds[QDir(folder.path())
                                     .relativeFilePath(QString::fromStdString(row.photoPath))] =
                             row.z + 0.25;
             }},
        {});
    EXPECT_TRUE(result.success) << result.message << log;
    return seconds;
}

Seconds RunBastolin(const SimulatedCard& card, const TempFolder& folder)
{
    using namespace JqDomain::Gnss;
    constexpr double Sunday = 1714262400;
    Project project;
    project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    for (const auto& flight : card.flights) {
        const std::string id = flight.name.toStdString();
        const auto epochs = flight.trajectory();
        folder.write("out-" + flight.name + "/trajectory.pos", TrajectoryFileOf(flight));
        project.files.push_back({.id = id, .path = id, .mode = "动态"});
        BaselineTask& task =
            project.tasks.emplace_back(BaselineTask{.id = id,
                                                    .toFile = id,
                                                    .startGps = Sunday + epochs.front().second,
                                                    .endGps = Sunday + epochs.back().second});
        Solve(task, {.observationMode = "Kinematic"});
        task.outputDirectory = folder.utf8Path("out-" + flight.name);
        JqService::Gnss::AddDroneFlights(
            project, {folder.utf8Path(flight.folder + '/' + flight.name + ".MRK")}, false);
    }
    EXPECT_EQ(JqService::Gnss::ComputeDronePhotoPositions(project), "");
    Project onOtherEllipsoid = project; // which flight by flight is computed anew
    onOtherEllipsoid.sourceEllipsoid.semiMajorAxis += 1;
    EXPECT_EQ(JqService::Gnss::RefreshDronePhotosAfterSettingsChange(project, onOtherEllipsoid),
              "");
    Seconds seconds;
    for (const DroneFlight& flight : project.droneFlights)
        for (const auto& photo : flight.photos)
            if (photo.valid)
                seconds[QDir(folder.path()).relativeFilePath(QString::fromStdString(photo.path))] =
                    photo.gps - Sunday;
    return seconds;
}

struct Counts {
    int wrong = 0, missing = 0;
};

Counts Judge(const SimulatedCard& card, const Seconds& seconds)
{
    Counts counts;
    for (const auto& [path, photo] : card.photos.asKeyValueRange()) {
        counts.missing += !seconds.contains(path);
        counts.wrong += std::abs(seconds.value(path, photo.second) - photo.second) > 0.01;
    }
    return counts;
}

/// JQ_TEST_CARDS and JQ_TEST_SEED try more cards, and sum up.
TEST(SimulatedCards, EachPhotoGetsItsOwnExposureOrNone)
{
    const int first = qEnvironmentVariableIntValue("JQ_TEST_SEED");
    const int last = first + qEnvironmentVariable("JQ_TEST_CARDS", "60").toInt();
    int photos = 0;
    Counts hubSum, bastolinSum;
    for (int seed = first; seed < last; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const CardHabits habits = CardHabits::Random(random);
        if (habits.mislead())
            continue;
        const SimulatedCard card(habits, seed);
        const TempFolder folder;
        card.writeTo(folder);

        const Seconds byHub = RunHub(card, folder), byBastolin = RunBastolin(card, folder);
        const Counts hub = Judge(card, byHub), bastolin = Judge(card, byBastolin);
        EXPECT_EQ(hub.wrong, 0);
        EXPECT_EQ(bastolin.wrong, 0);
        const bool areMany = card.photos.size() > 20 && !habits.endsShort;
        if (habits.tellByPlaces() && areMany) {
            EXPECT_LE(hub.missing, habits.flights * habits.lost() * habits.lenses * 2);
        }
        // One photo of each exposure, from the MRK file's own folder.
        if (habits.lenses == 1 && habits.splitAfter == 0) {
            EXPECT_EQ(byHub.size() - byBastolin.size(),
                      std::ranges::count_if(
                          byHub.keys(), [](const QString& path) { return path.contains(" - "); }));
        }
        photos += int(card.photos.size());
        hubSum = {hubSum.wrong + hub.wrong, hubSum.missing + hub.missing};
        bastolinSum = {bastolinSum.wrong + bastolin.wrong, bastolinSum.missing + bastolin.missing};
    }
    std::cout << photos << " photos; wrong and missing in the hub: " << hubSum.wrong << ", "
              << hubSum.missing << "; in Bastolin: " << bastolinSum.wrong << ", "
              << bastolinSum.missing << '\n';
}

void ExpectAllFound(const char* name, const CardHabits& habits, unsigned seed)
{
    const SimulatedCard card(habits, seed);
    const TempFolder folder;
    card.writeTo(folder);
    for (const Seconds& seconds : {RunHub(card, folder), RunBastolin(card, folder)}) {
        const Counts counts = Judge(card, seconds);
        EXPECT_EQ(counts.wrong, 0) << name << ' ' << seed;
        EXPECT_LE(counts.missing, habits.lost()) << name << ' ' << seed;
    }
}

TEST(SimulatedCards, NoPhotoGetsTheNextExposureWhichFitsAsWell)
{
    const struct {
        const char* name;
        unsigned seed;
    } cases[] = {
        {"a slow flight of few strips, places exact but late and off to one side", 7000929},
        {"another one", 5062444},
        {"a few photos after a long flight, which tells the drone's clock", 31002914},
    };
    for (const auto& [name, seed] : cases) {
        std::mt19937 random(seed);
        const SimulatedCard card(CardHabits::Random(random), seed);
        const TempFolder folder;
        card.writeTo(folder);
        EXPECT_EQ(Judge(card, RunHub(card, folder)).wrong, 0) << name;
    }
}

/// By their numbers alone, the first photos that are left would get the first exposures.
TEST(SimulatedCards, TimesTellWhereNumbersFitByChance)
{
    const struct {
        const char* name;
        CardHabits habits;
    } cases[] = {
        {"as many first photos gone as last lines", {.deletedFirst = 2, .lostLastLines = 2}},
        {"9999 and those before it gone",
         {.firstNumber = 9998, .countsOn = true, .deletedFirst = 4}},
        {"the camera begins another folder amid a flight",
         {.flights = 2,
          .isOneFolder = true,
          .firstNumber = 980,
          .lastNumber = 999,
          .countsOn = true}},
        {"a short second flight has the numbers of the first one's lost photos",
         {.flights = 2, .isOneFolder = true, .deletedFirst = 12, .endsShort = true}},
    };
    for (auto [name, habits] : cases) {
        habits.names = CardHabits::Plain;
        habits.hasPlaces = false;
        habits.hasTimes = true;
        ExpectAllFound(name, habits, 2);
    }
}

/// On one clock, the flight before was in the air when the MRK file tells of this one.
TEST(SimulatedCards, AWrongClockGivesNoFlightThePhotosOfTheOneBefore)
{
    for (unsigned seed = 0; seed < 10; ++seed)
        ExpectAllFound("one route three times",
                       {.flights = 3,
                        .isOneFolder = true,
                        .isSameRoute = true,
                        .placeError = 0.02,
                        .hasTimes = true,
                        .lostShots = 1,
                        .clockError = 290},
                       seed);
}

} // namespace

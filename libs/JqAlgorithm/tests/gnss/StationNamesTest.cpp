#include "gnss/import/ImportedObservations.h"

#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;

/// A static file called REC of one hour, whose receiver stood so far to the north.
ObservationFile FileAt(const std::string& id, int hour, double north)
{
    ObservationFile file;
    file.id = id;
    file.name = id + ".24o";
    file.station = "REC";
    file.mode = ObservationMode::Static;
    file.startGps = 3600 * hour;
    file.endGps = 3600 * (hour + 1);
    file.hasPosition = true;
    file.position = {-2248562, 5050353, 3170398 + north};
    return file;
}

} // namespace

TEST(SeparateStationNames, ADefaultNameAtTwoPlacesIsTwoStations)
{
    Project project;
    project.files = {FileAt("a", 8, 0), FileAt("b", 10, 3000), FileAt("c", 12, 20),
                     FileAt("d", 14, 3010), FileAt("e", 16, 9000)};
    project.files[2].hasPosition = false; // says nothing against the first place
    JqAlgorithm::Gnss::SeparateStationNames(project, {"a", "b", "c", "d"});
    JqAlgorithm::Gnss::SeparateStationNames(project, {"e"});
    std::vector<std::string> stations;
    for (const ObservationFile& file : project.files)
        stations.push_back(file.station);
    EXPECT_THAT(stations, testing::ElementsAre("REC", "REC_2", "REC", "REC_2", "REC_3"));
    EXPECT_THAT(
        project.files[1].importWarnings,
        testing::ElementsAre("与 a.24o 同名且相距 3.0 km，按不同测站处理，点名改为：REC → REC_2"));
}

TEST(NoteDatesOfAnotherWeekCycle, NamesTheFileThatNoOtherCanBePairedWith)
{
    constexpr int cycle = 1024 * 7 * 24; // hours
    Project project;
    project.files = {FileAt("old", 8, 0), FileAt("older", 5, 0), FileAt("new", 8 + cycle, 3000)};
    JqAlgorithm::Gnss::NoteDatesOfAnotherWeekCycle(project);
    JqAlgorithm::Gnss::NoteDatesOfAnotherWeekCycle(project);
    EXPECT_THAT(project.files[0].importWarnings,
                testing::ElementsAre(testing::HasSubstr("早 1024 周")));
    EXPECT_TRUE(project.files[1].importWarnings.empty() && project.files[2].importWarnings.empty());
}

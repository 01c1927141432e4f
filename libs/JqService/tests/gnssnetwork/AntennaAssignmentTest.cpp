#include "gnss/AntennaAssignment.h"

#include "ErrorOf.h"
#include "TestFiles.h"

#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using Method = AntennaHeightMethod;

const AntennaModel Dish{.id = "dish",
                        .name = "Dish 90",
                        .manufacturer = "Maker",
                        .bottomToPhaseCenter = 0.05,
                        .slantRadius = 0.6};
const AntennaModel Ring{.id = "ring",
                        .name = "Ring",
                        .receiverAlias = "R-1",
                        .bottomToArp = 0.01,
                        .slantToArp = -0.03,
                        .slantRadius = 0.6,
                        .frequencies = {{"G01", {.up = 0.11, .zenithStep = 90, .noazi = {0, 0}}}}};

ObservationFile Measured(const char* version, const char* receiver, const char* method,
                         double height = 1)
{
    return {.version = version,
            .receiver = receiver,
            .measurementMethod = method,
            .measuredHeight = height,
            .hasMeasuredHeight = true};
}

TEST(AntennaAssignment, HeightsAreReducedToTheReferencePoint)
{
    EXPECT_NEAR(ArpHeightFromMeasured(Ring, Method::Bottom, 1), 1.01, 1e-12);
    EXPECT_NEAR(ArpHeightFromMeasured(Ring, Method::PhaseCenter, 1, "G01"), 0.89, 1e-12);
    const auto error = [](const AntennaModel& model, Method method, double height) {
        return ErrorOf([&] { ArpHeightFromMeasured(model, method, height, "G02"); });
    };
    EXPECT_EQ(error(Ring, Method::Bottom, -0.001), "量高必须为非负有限数值");
    EXPECT_EQ(error(Dish, Method::Bottom, 1), "缺少经确认的天线几何参数，不能换算 ARP 高");
    EXPECT_EQ(error(Ring, Method::Slant, 0.5), "斜量高不能小于量测点半径");
    EXPECT_EQ(error(Ring, Method::Slant, 0.6), "换算后的 ARP 高无效，请核对量高方式和参数");
    EXPECT_EQ(error(Ring, Method::PhaseCenter, 1), "相位中心高必须选择有校准参数的参考频率");
}

TEST(AntennaAssignment, ACorrectedAntennaNamesTheFilesWithHeightsOfItsOldNumbers)
{
    std::vector<ObservationFile> files(3);
    for (const auto& [index, method] :
         {std::pair(0, Method::Bottom), {1, Method::PhaseCenter}, {2, Method::Slant}}) {
        files[index].id = AntennaHeightMethodText(method);
        ApplyMeasuredAntennaHeight(files[index], &Dish, method, 1, true);
    }
    const auto idsAfter = [&](const AntennaModel& before, const AntennaModel& after) {
        const auto found = FindCorrectedAntennas(files, {Ring, before}, {after, Ring});
        return found.empty() ? std::vector<std::string>() : found.at(0).fileIds;
    };
    AntennaModel corrected = Dish;
    corrected.bottomToPhaseCenter = 0.06;
    EXPECT_THAT(idsAfter(Dish, corrected), testing::ElementsAre("底部高（杆高）", "斜高"));
    EXPECT_THAT(idsAfter(corrected, corrected), testing::IsEmpty()) << "corrected before";
    corrected = Dish;
    corrected.slantRadius = 0.5;
    EXPECT_THAT(idsAfter(Dish, corrected), testing::ElementsAre("斜高"));
}

TEST(AntennaAssignment, AnImportConvertsWhenTheReceiverNamesOneAntenna)
{
    const char* assumed = "斜高（GNS 默认量取方式）";
    struct {
        ObservationFile file;
        double up;
        const char* reference;
        const char* method;
    } cases[] = {
        {Measured("HCN 1", "dish90", "底部高（HCN）"), 1.05, "phase-center", "底部高（杆高）"},
        {Measured("GNS 1", "DISH 90", assumed), 0.85, "phase-center", assumed},
        {Measured("HCN 1", "R-1", "斜高"), 0.77, "", "斜高"},
        {Measured("GNS 1", "other", "相位中心"), 1, "phase-center", "相位中心高"},
    };
    for (auto& [file, up, reference, method] : cases) {
        ApplyImportAntennaHeight(file, {Dish, Ring});
        EXPECT_TRUE(file.hasAntennaDelta);
        EXPECT_NEAR(ObservationAntennaHeight(file), up, 1e-12);
        EXPECT_EQ(file.antennaHeightReference, reference);
        EXPECT_EQ(file.measurementMethod, method);
    }
    EXPECT_TRUE(ReadAntennaSnapshotModel(cases[2].file).slantToArp == Ring.slantToArp);

    for (const ObservationFile& before :
         {Measured("HCN 1", "Dish 90", "斜高"), Measured("HCN 1", "R-1", "斜高", 0.2),
          Measured("HCN 1", "Ring", "斜高"), Measured("HCN 1", "R-1", "相位中心"),
          Measured("3.04", "R-1", "斜高")}) {
        ObservationFile file = before;
        ApplyImportAntennaHeight(file, {Dish, Dish, Ring});
        EXPECT_TRUE(file == before) << before.receiver << before.measurementMethod;
    }
}

TEST(AntennaAssignment, ANewTypeReachesEveryRecordPointOrNone)
{
    ObservationFile file = Measured("HCN 1", "", "斜高");
    file.occupations = {
        {.measurementMethod = "杆高", .measuredHeight = 2, .hasMeasuredHeight = true},
        {.measurementMethod = "未确认", .hasMeasuredHeight = true}};
    const ObservationFile before = file;
    EXPECT_EQ(ErrorOf([&] { ApplyAntennaModelToObservation(file, Dish); }),
              "记录点量至未确认，请先选择量至");
    EXPECT_TRUE(file == before);

    file.occupations.pop_back();
    ApplyAntennaModelToObservation(file, Dish);
    EXPECT_EQ(file.antenna, "Dish 90");
    EXPECT_NEAR(file.antennaDelta[2], 0.85, 1e-12);
    EXPECT_NEAR(file.occupations.at(0).antennaDelta[2], 2.05, 1e-12);
}

TEST(AntennaAssignment, ANewTypeDropsTheOldSnapshotsOfHeightsThatStay)
{
    ObservationFile file = Measured("3.04", "", "");
    file.hasAntennaDelta = true;
    file.antennaDelta = {0.3, 0.4, 1.2};
    file.occupations = {{.measuredHeight = 2, .hasMeasuredHeight = true}};
    ApplyMeasuredAntennaHeight(file, &Ring, Method::PhaseCenter, 1.3, true);
    ASSERT_NE(file.occupations[0].antennaSnapshot, "");

    ApplyAntennaModelToObservation(file, Dish);
    EXPECT_NEAR(ObservationAntennaHeight(file), 1.3, 1e-12);
    EXPECT_EQ(file.antennaSnapshot + file.occupations[0].antennaSnapshot, "");
}

TEST(AntennaAssignment, AnOutsideEditOfTheLibraryIsNeverOverwritten)
{
    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("antennas.json");
    SaveAntennaLibrary({Dish}, AntennaLibraryFileVersion(path), path);
    const std::string version = AntennaLibraryFileVersion(path);
    folder.write("antennas.json", folder.read("antennas.json") + "\n");
    EXPECT_EQ(ErrorOf([&] { SaveAntennaLibrary({}, version, path); }),
              "antennas.json 已被外部修改，请重新加载后再保存");
    EXPECT_EQ(LoadAntennaLibrary(path).size(), 1u);
}

} // namespace

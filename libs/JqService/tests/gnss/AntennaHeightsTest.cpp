#include "gnss/AntennaHeights.h"

#include "ErrorOf.h"
#include "gnss/TaskProject.h"

#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using Method = AntennaHeightMethod;

const AntennaModel Dish{.id = "m", .name = "Dish", .bottomToPhaseCenter = 0.05, .slantRadius = 0.6};

TEST(AntennaHeights, ConvertsAFileAndEachRecordPointByItsOwnMethod)
{
    ObservationFile file = JqTest::KinematicFile("K", 1);
    const ObservationFile before = file;
    EXPECT_EQ(ErrorOf([&] { ApplyMeasuredAntennaHeight(file, &Dish, Method::Slant, 0.5, false); }),
              "斜高不能小于斜高半径");
    EXPECT_EQ(ErrorOf([&] { ApplyMeasuredAntennaHeight(file, &Dish, Method::Slant, 1, false); }),
              "记录点 K1 缺少原始量高");
    EXPECT_EQ(ErrorOf([&] { ApplyMeasuredAntennaHeight(file, &Dish, Method::Slant, 1458, false); }),
              "量高以米为单位，不会超过 100 m，请核对输入");
    EXPECT_TRUE(file == before);

    file.occupations[0] = {
        .measurementMethod = "杆高", .measuredHeight = 2, .hasMeasuredHeight = true};
    ApplyMeasuredAntennaHeight(file, &Dish, Method::Slant, 1, false);
    EXPECT_NEAR(file.antennaDelta[2], 0.85, 1e-12);
    EXPECT_EQ(file.measuredHeight, 1);
    EXPECT_EQ(file.measurementMethod, "斜高");
    EXPECT_NEAR(file.occupations[0].antennaDelta[2], 2.05, 1e-12);
    EXPECT_EQ(file.occupations[0].antennaHeightReference, "phase-center");
}

TEST(AntennaHeights, ARinexHeightIsTheLengthOfTheOffset)
{
    ObservationFile file{.hasAntennaDelta = true, .antennaDelta = {0.3, 0.4, -2}};
    SetPhaseCenterAntennaHeight(file, 1.3);
    EXPECT_NEAR(file.antennaDelta[2], -1.2, 1e-12);
    EXPECT_EQ(ErrorOf([&] { SetPhaseCenterAntennaHeight(file, 0.4); }),
              "天线高不能小于已有 E/N 水平偏心，请核对输入");
}

TEST(AntennaHeights, AConfirmedHeightIsNoLongerAskedFor)
{
    ObservationFile file{.version = "HCN 1",
                         .status = "已缓存；待确认量高方式和天线高；缺少近似坐标"};
    ApplyMeasuredAntennaHeight(file, nullptr, Method::PhaseCenter, 1.5, false);
    EXPECT_EQ(file.status, "已缓存；缺少近似坐标");
}

TEST(AntennaHeights, OldHcnCodesAreSettledOnlyWhereTheirMeaningIsKnown)
{
    ObservationFile file{.version = "HCN 1"};
    ApplyMeasuredAntennaHeight(file, &Dish, Method::Bottom, 1.5, false);
    for (const std::string code : {"3", "4"})
        file.occupations.push_back(
            {.measurementMethod = "未确认量高方式（HCN 点记录代码=" + code + "）",
             .measuredHeight = 1,
             .hasMeasuredHeight = true});
    ConfirmHcnPointRecordMethods(file);
    EXPECT_FALSE(file.occupations[0].hasAntennaDelta);
    EXPECT_NEAR(file.occupations[1].antennaDelta[2], 0.85, 1e-12);

    file.originalHeader = "REC TYPE: CHC X13 Air\r\nREC VERS: 1.4.3\r\nMeasuredTo: 1\r\n";
    ConfirmHcnPointRecordMethods(file);
    EXPECT_NEAR(file.occupations[0].antennaDelta[2], 1.05, 1e-12);
}

TEST(AntennaHeights, ASnapshotTakesBandOffsetsOnlyFromTheSameGeometry)
{
    ObservationFile file;
    ApplyMeasuredAntennaHeight(file, &Dish, Method::Bottom, 1.5, false);
    AntennaModel twin = Dish;
    twin.bottomFrequencyOffsets = {{"L1", {.up = 0.06}}, {"L2", {.up = 0.04}}};
    AntennaModel taller = twin;
    taller.bottomToPhaseCenter = 0.07;
    EXPECT_EQ(RefreshAntennaSnapshot(file, {taller}), file.antennaSnapshot);
    file.antennaSnapshot = RefreshAntennaSnapshot(file, {taller, twin});
    EXPECT_TRUE(ReadAntennaSnapshotModel(file) == twin);
}

} // namespace

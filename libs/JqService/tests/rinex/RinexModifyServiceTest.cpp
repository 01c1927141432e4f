#include "rinex/RinexModifyService.h"
#include "rinex/ControlPointMatch.h"
#include "rinex/PositionPlan.h"

#include "TestFiles.h"

#include <gmock/gmock.h>

using namespace JqDomain;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

QByteArray Line(const QByteArray& value, const char* label)
{
    return value.leftJustified(60) + label + "\r\n";
}

/// `tag` tells the files apart; it comes after more than one piece of the copy.
QByteArray Rinex(const QByteArray& position, const QByteArray& tag = "a")
{
    return Line("\xB1\xB1\xC9\xBD", "MARKER NAME") + Line(position, "APPROX POSITION XYZ") +
           Line("1 2 3 was the APPROX POSITION XYZ before", "COMMENT") +
           Line("  1.5000  0 0", "ANTENNA: DELTA H/E/N") +
           Line("  2024 1 15 0 0 30.9996000 GPS", "TIME OF FIRST OBS") + Line("", "END OF HEADER") +
           QByteArray("G01 \xFF 123\n").repeated(150000) +
           "> 2024 01 15 02 03 04.5000000  0  1\r\n" + tag;
}

class RinexPositions : public testing::Test {
protected:
    /// Of B 30°, L 114°, h 50 m.
    static constexpr const char* Known = " -2248562.1597  5050353.2992  3170398.7353";

    PositionUpdateResult Modify(const QStringList& sources)
    {
        PositionUpdateRequest request{folder.utf8Path("out")};
        for (const QString& name : sources)
            request.items.push_back({folder.utf8Path(name), "", 30, 114, 48.5, 1.5, true});
        return Service::ModifyPositions(request, {}, {});
    }

    BaseStationDistributionResult Distribute(const QString& base,
                                             JqShared::CancelCallback canceled = {})
    {
        return Service::DistributeBaseStation({folder.utf8Path(base), folder.utf8Path("L2"), true},
                                              {}, canceled);
    }

    JqTest::TempFolder folder;
    using Service = JqService::RinexModifyService;
};

} // namespace

TEST_F(RinexPositions, ControlPointsReadInEveryNotation)
{
    const auto result = Service::ReadControlPoints(
        folder
            .write("p.csv", "点号,B,L,H\nA,30 0 0,114°00′00″E,50m\nB,-0 30 0,120.5w,1\n"
                            "C,91,0,0\nD,30度,分,0\nE,30,114,m4\nF,30,114,\"1,562\"\n")
            .toStdString());
    ASSERT_EQ(result.points.size(), 2u);
    EXPECT_NEAR(result.points[0].x, -2248562.1597, 1e-4);
    EXPECT_EQ(std::pair(result.points[1].latitude, result.points[1].longitude),
              std::pair(-0.5, -120.5));
    EXPECT_THAT(result.messages, ElementsAre("已跳过 5 行无效或标题数据"));
}

TEST_F(RinexPositions, AStationTakesTheControlPointWhereItStood)
{
    auto points = Service::ReadControlPoints(
                      folder
                          .write("p.csv", "A1,30,114,50\na1,30.01,114,50\nB,30,114.01,50\n"
                                          "B,30,114.02,50\nC,30.1,114,50\nc,30.1,114,50\n")
                          .toStdString())
                      .points;
    const std::pair<const char*, std::size_t> cases[] = {{"a1 ", 1}, {"b", 2}, {"C", 1}, {"D", 0}};
    for (const auto& [name, count] : cases)
        EXPECT_EQ(JqService::MatchControlPoints(points, name).size(), count) << name;
    EXPECT_EQ(JqService::MatchControlPoints(points, "a1").front(), &points[1]);

    folder.write("b.24o", Rinex(Known));
    folder.write("c.24o", Rinex("0 0 0"));
    const auto files =
        Service::ReadObservations({folder.utf8Path("b.24o"), folder.utf8Path("c.24o")});
    const auto doubt = [&](int point, int file) {
        return JqService::DescribeMisplacement(points, points[point], files.observations.at(file));
    };
    EXPECT_EQ(doubt(0, 0), "");
    EXPECT_EQ(doubt(1, 0), "b.24o 的概略位置距控制点 a1 1.1 km，而与控制点 A1 的位置相符");
    EXPECT_EQ(doubt(1, 1), "") << "the receiver didn't know";
    points[0].ellipsoidalHeight = 62;
    EXPECT_EQ(doubt(0, 0), "") << "the receiver is no better by itself";
    points[0].ellipsoidalHeight = 77;
    EXPECT_EQ(doubt(0, 0),
              "b.24o 的概略高程与控制点 A1 相差约 27 米，请核实控制点的高程是不是大地高");
}

TEST_F(RinexPositions, FilesWithoutAClearPositionAreLeftOut)
{
    const std::vector<RinexControlPoint> points{
        {"A", "", "", 30, 114, 50}, {"B", "", "", 30, 114, 50, 1}, {"B", "", "", 31, 114, 50, 2}};
    const std::vector<JqService::NamedObservation> files{{{"a.24o"}, "A", "1562mm"},
                                                         {{"b.24o"}, "B", "1"},
                                                         {{"c.24o"}, "C", "1"},
                                                         {{"d.24o"}, "A", "1,5"},
                                                         {{"e.24o"}, "A", "1562"}};
    const auto plan = JqService::PlanPositions(points, files, true);
    ASSERT_EQ(plan.items.size(), 1u);
    EXPECT_EQ(plan.items[0].sourcePath, "a.24o");
    EXPECT_EQ(plan.items[0].antennaHeight, 1.562);
    EXPECT_THAT(plan.leftOut,
                ElementsAre("控制点文件中有 2 个坐标不同的“B”，无法确定用哪一个",
                            "未找到同名控制点：C", "A 的仪器高“1,5”不是有效数字，未修改",
                            "A 的仪器高“1562”过大，未修改：以毫米为单位时请写上 mm"));
    EXPECT_EQ(JqService::PlanPositions(points, files, false).items.size(), 3u)
        << "the height on the mark needs no antenna height";
}

TEST_F(RinexPositions, AHeightKeepsItsUnit)
{
    const std::pair<const char*, double> cases[] = {{"1.562", 1.562},         {"1.562 米", 1.562},
                                                    {"1562mm", 1.562},        {"1562 毫米", 1.562},
                                                    {"156.2 CM 斜高", 1.562}, {"1.5 m (mm)", 1.5}};
    for (const auto& [text, expected] : cases) {
        double metres = 0;
        EXPECT_TRUE(Service::ParseHeight(text, metres)) << text;
        EXPECT_DOUBLE_EQ(metres, expected) << text;
    }
}

TEST_F(RinexPositions, HeadersAreSummarised)
{
    folder.write("a/BASE.24O", Rinex(Known));
    folder.write("b.obs", Rinex("1 2"));
    folder.write("c.info", "");
    const auto result = Service::ReadObservations(Service::FindObservationFiles(folder.utf8Path()));
    ASSERT_EQ(result.observations.size(), 1u);
    const RinexObservationInfo& file = result.observations[0];
    EXPECT_THAT((std::array{file.markerName, file.latitudeText, file.firstObservationTime,
                            file.lastObservationTime}),
                ElementsAre("北山", "030:00:00.00000N", "2024-01-15 00:00:31.000",
                            "2024-01-15 02:03:04.500"));
    EXPECT_EQ(file.antennaHeight, 1.5);
    EXPECT_THAT(result.messages,
                ElementsAre(HasSubstr("b.obs: RINEX 文件缺少有效的 APPROX POSITION XYZ")));
}

TEST_F(RinexPositions, AFolderHoldsObservationsUnderEveryUsualName)
{
    const auto starts = [](const char* type) {
        return Line("     3.04           " + QByteArray(type), "RINEX VERSION / TYPE");
    };
    std::vector<std::string> expected;
    for (const char* name : {"A_MO.rnx", "B.24O", "c.obs"})
        expected.push_back(folder.write(name, starts("OBSERVATION DATA    M")).toStdString());
    folder.write("A_MN.rnx", starts("NAVIGATION DATA     M"));
    folder.write("B.24N", starts("NAVIGATION DATA     M"));
    EXPECT_EQ(Service::FindObservationFiles(folder.utf8Path()), expected);
}

TEST_F(RinexPositions, OnlyThePositionLineChanges)
{
    // An event among the observations states the position again.
    const auto file = [](const QByteArray& position) {
        return Rinex(position,
                     "> 2024 1 15 2 3 5 4 1\r\n" + Line(position, "APPROX POSITION XYZ") + "end");
    };
    folder.write("BASE.24O", file("0 0 0"));
    folder.write("BASE.24N", "orbits");
    EXPECT_EQ(Modify({"BASE.24O"}).message, "已修改 1 个 RINEX 文件");
    EXPECT_TRUE(folder.read("out/BASE.24O") == file(Known));
    EXPECT_EQ(folder.read("out/BASE.24N"), "orbits");
    EXPECT_TRUE(Modify({"BASE.24O"}).success) << "a second run replaces its own copy";

    // An old Mac ends its lines with a carriage return.
    const auto onMac = [](QByteArray text) {
        return text.replace("\r\n", "\r").replace('\n', '\r');
    };
    folder.write("MAC.24O", onMac(file("0 0 0")));
    for (int run = 0; run < 2; ++run) {
        EXPECT_TRUE(Modify({"MAC.24O"}).success);
        EXPECT_TRUE(folder.read("out/MAC.24O") == onMac(file(Known)));
    }

    folder.write("BASE00CHN_R_20240150000_01D_30S_MO.rnx", file("0 0 0"));
    folder.write("BASE00CHN_R_20240150000_01D_MN.rnx", "more orbits");
    EXPECT_TRUE(Modify({"BASE00CHN_R_20240150000_01D_30S_MO.rnx"}).success);
    EXPECT_EQ(folder.read("out/BASE00CHN_R_20240150000_01D_MN.rnx"), "more orbits");
}

TEST_F(RinexPositions, NoCopyReplacesAnotherFile)
{
    folder.write("day1/B.24o", Rinex("0 0 0", "1"));
    folder.write("day2/B.24o", Rinex("0 0 0", "2"));
    EXPECT_EQ(Modify({"day1/B.24o", "day2/B.24o"}).message, "已修改 1 个 RINEX 文件，失败 1 个");
    EXPECT_THAT(Modify({"out/B.24o"}).messages,
                ElementsAre(HasSubstr("输出目录不能覆盖源 RINEX 文件")));
    EXPECT_TRUE(folder.read("out/B.24o") == Rinex(Known, "1"));

    folder.write("day1/C.24o", Rinex("0 0 0"));
    folder.write("day1/C.24n", "orbits of day 1");
    folder.write("out/C.24n", "orbits of day 2");
    EXPECT_THAT(Modify({"day1/C.24o"}).messages, ElementsAre(HasSubstr("伴随文件复制失败")));
    EXPECT_EQ(folder.read("out/C.24n"), "orbits of day 2");
}

TEST_F(RinexPositions, AFailureLeavesNothingThatLooksFinished)
{
    folder.write("a.24o", Rinex("0 0 0"));
    folder.write("b.24o", Line("", "END OF HEADER"));
    folder.write("out/a.24o", "earlier");
    const JqTest::FullDisk disk(100000);
    EXPECT_EQ(Modify({"a.24o", "b.24o"}).failedCount, 2);
    EXPECT_THAT(folder.files(), ElementsAre("a.24o", "b.24o", "out/a.24o"));
    EXPECT_EQ(folder.read("out/a.24o"), "earlier");
}

TEST_F(RinexPositions, FlightsGetTheBaseAndKeepEachOthersFiles)
{
    for (const char* name :
         {"1/A.RTK", "1/A.IMU", "1/B.rtk", "1/A.OBS", "2/C.RTK", "2/x.clc", "2/y.CLC", "2/c.imu"})
        folder.write(QString("L2/") + name, name);
    EXPECT_TRUE(Distribute("L2/1/A.OBS", [] { return true; }).canceled);
    const auto result = Distribute("L2/1/A.OBS");
    EXPECT_EQ(result.message, "已向 3 个 L2 目录分发基站文件，重命名 1 个关联文件");
    EXPECT_THAT(folder.files(),
                ElementsAre("L2/1/A.IMU", "L2/1/A.OBS", "L2/1/A.RTK", "L2/1/B.OBS", "L2/1/B.rtk",
                            "L2/2/C.CLC", "L2/2/C.OBS", "L2/2/C.RTK", "L2/2/c.imu", "L2/2/y.CLC"));
    EXPECT_EQ(folder.read("L2/2/C.OBS"), "1/A.OBS");
    EXPECT_EQ(folder.read("L2/2/C.CLC"), "2/x.clc");
}

TEST_F(RinexPositions, FlightsOfOtherTimesKeepTheirBaseFiles)
{
    const auto base = [](const QByteArray& start, const QByteArray& position = Known) {
        return Line(position, "APPROX POSITION XYZ") + Line("2024 1 " + start, "TIME OF FIRST OBS");
    };
    folder.write("today.24o", base("15 23 40 0"));
    const std::pair<const char*, QByteArray> flights[] = {
        {"afternoon", base("16 5 0 0")},
        {"corrected", base("15 23 40 0", "1 2 3")},
        {"new", {}},
        {"yesterday", base("15 0 10 0")}};
    for (const auto& [name, present] : flights) {
        folder.write(QString("L2/%1/A.RTK").arg(name), "");
        folder.write(QString("L2/%1/A.OBS").arg(name), present);
    }
    const auto result = Distribute("today.24o");
    EXPECT_EQ(result.distributedCount, 2);
    EXPECT_THAT(result.otherTimes, ElementsAre(folder.utf8Path("L2/afternoon/A.OBS"),
                                               folder.utf8Path("L2/yesterday/A.OBS")));
    EXPECT_EQ(folder.read("L2/yesterday/A.OBS"), flights[3].second);
    EXPECT_EQ(folder.read("L2/corrected/A.OBS"), folder.read("today.24o"));
}

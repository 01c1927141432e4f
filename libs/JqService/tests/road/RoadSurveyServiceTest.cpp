#include "road/RoadSurveyService.h"

#include "TestFiles.h"
#include "road/HintcadReaders.h"
#include "road/RoadAlignment.h"
#include "road/StationText.h"

#include <gmock/gmock.h>

using namespace JqDomain;
using testing::HasSubstr;
using testing::Not;

namespace {

/// The sample is in GBK and names its files with backslashes and in another letter case.
class RoadSurvey : public testing::Test {
protected:
    static std::string Sample(const QString& name)
    {
        return JqTest::SamplePath("Jq/road/" + name).toStdString();
    }
    std::string Write(const QString& name, const QByteArray& text) const
    {
        return folder.write(name, text).toStdString();
    }

    JqTest::TempFolder folder;
    using Service = JqService::RoadSurveyService;
    const std::string project = Sample("示例.prj");
};

} // namespace

TEST_F(RoadSurvey, ListsStationsWithCoordinatesAndHeights)
{
    const auto result = Service::StationCoordinates({project, 100});
    ASSERT_TRUE(result.success) << result.message;
    // 9000 + 100 cos 0.5, 7000 + 100 sin 0.5, on a grade of 2 %
    EXPECT_THAT(result.csvText,
                testing::StartsWith("序号,桩号,X(北),Y(东),设计高H,地面高H,切线方位角\r\n"
                                    "1,A0.000,9000.000,7000.000,40.000,0.000,0.50000000\r\n"
                                    "2,A100.000,9087.758,7047.943,42.000,0.000,0.50000000\r\n"));
    EXPECT_EQ(result.stations.back().stationText, "B1179.999");
    EXPECT_NEAR(result.stations.back().designHeight, 43, 1e-4);
    EXPECT_NEAR(result.stations.back().azimuth, 1.1, 1e-9);
}

TEST_F(RoadSurvey, BadFilesGetTheirMessages)
{
    EXPECT_EQ(Service::StationCoordinates({"/no.prj"}).message, "无法打开 PRJ 文件: /no.prj");
    EXPECT_EQ(Service::StationCoordinates({Write("a.prj", "1011=a.pm")}).message,
              "项目没有设置平面文件");
    const std::string path = Write("a.prj", "101=a.pm");
    for (const char* plan : {"other", "PM_SHUJU\n1e99\n\n1 50 0 9999 9999 1\n0 0",
                             "PM_SHUJU\n1\n\nx 50 0 0 0 1\n0\n0 50",
                             "PM_SHUJU\n1\n\n1 50 0 9999 9999 1\n0\n0 1e300"}) {
        Write("a.pm", plan);
        EXPECT_EQ(Service::StationCoordinates({path}).message,
                  "读取平面文件失败: " + folder.utf8Path("a.pm"))
            << plan;
    }
    EXPECT_EQ(Service::JdToRtkLineElements({path}).message, "项目未设置交点文件(JD)");
    EXPECT_FALSE(
        Service::JdToRtkLineElements({Write("a.jd", "PM_SHUJU_JD\n2\n\n\n\n\n1e18\n")}).success);
    EXPECT_EQ(Service::OffsetStations({Write("a.hdm", "HDM_SHUJU\nK1+100\n0\n0"), 1}).message,
              "读取横断面文件失败");
    // Read as 1, 1 and 1, these stations would lose the middle one.
    Write("a.dmx", "DMX_SHUJU\nK1+100 5\nK1+120 9\nK1+140 5\n");
    EXPECT_EQ(Service::SimplifyCrossSections({Write("a.prj", "101=a.pm\n103=a.dmx"), 0.1, 20, true})
                  .message,
              "读取地面线文件失败: " + folder.utf8Path("a.dmx"));
}

TEST_F(RoadSurvey, ASectionWithoutAWholeSideIsNamed)
{
    for (const char* sections :
         {"A20\n2000000000 1 1\n0", "A20\n1 2 0\nA40\n1 2 0\n1 2 0", "A20\nA40\n1 2 0\n1 2 0",
          "A20\n1 2 0\n40\n1 2 0\n1 2 0", "A20\n1 2 0\n"})
        EXPECT_EQ(Service::SimplifyCrossSections(
                      {Write("a.hdm", QByteArray("HDM_SHUJU\nA0\n1 2 0\n0\n") + sections)})
                      .message,
                  "读取横断面文件失败：桩号 A20 的左侧或右侧数据缺失或不全")
            << sections;
}

TEST_F(RoadSurvey, PlanElementsEndWhereTheirFileSaysInBothLayouts)
{
    const QByteArray right =
        "41872.94176615\t36975.13931010\t41898.92818123\t36982.98133307\t41908.13774627\t"
        "37008.51513429\t41857.34086496\t37026.83662030\r\n"
        "71.39140501\t121.69533498\t0.293083470309\t1.224637729013\r\n";
    // The same arc to the left, from the origin to the north: 54 sin(a), -54 (1 - cos(a))
    const QByteArray left = "0 0 0 0 43.337601 -21.784284 0 0\r\n0 50.30392997 0 -0.931554259\r\n";
    const struct {
        QByteArray text;
        double station, x, y;
    } cases[] = {
        {"         1\t0.000000\t-50.30392997\t0.0\t54.00000000\t54.00000000\t         3\r\n" +
             right,
         121.69533498, 41908.13774627, 37008.51513429},
        {"1 50.30392997 0.0 54.0 54.0 3\r\n" + right, 121.69533498, 41908.13774627, 37008.51513429},
        {"-1\t0.000000\t50.30392997\t0.0\t54.0\t54.0\t3\r\n" + left, 50.30392997, 43.337601,
         -21.784284},
    };
    for (const auto& [text, station, x, y] : cases) {
        const auto elements = JqIO::ReadHintcadPlanElements(
            Write("a.pm", "HINTCAD5.83_PM_SHUJU_PM\r\n1\tNULL\tNULL\t0\r\n1\r\n" + text));
        std::vector<RoadStation> end{{.station = station}};
        JqAlgorithm::FillStationCoordinates(elements, end);
        EXPECT_NEAR(end[0].x, x, 1e-4) << text.toStdString();
        EXPECT_NEAR(end[0].y, y, 1e-4) << text.toStdString();
    }
}

TEST_F(RoadSurvey, APlanThatContradictsItselfIsSaidTo)
{
    const std::string road = Write("a.prj", "101=a.pm");
    QFile plan(JqTest::SamplePath("Jq/road/示例.pm"));
    ASSERT_TRUE(plan.open(QFile::ReadOnly));
    const QByteArray text = plan.readAll();
    Write("a.pm", text);
    EXPECT_EQ(Service::StationCoordinates({road, 20, false}).message, "");
    // Arcs of 160 m with radii of 400 and 300 m end 10.60 m apart.
    Write("a.pm",
          QByteArray(text).replace("400.00000000\t400.00000000", "300.00000000\t300.00000000"));
    const auto result = Service::StationCoordinates({road, 20, false});
    EXPECT_TRUE(result.success);
    EXPECT_EQ(result.message,
              "平面线形不连续，请核对半径和缓和曲线：桩号 540.000 处与下一线元相差 10.60 米，"
              "附近的坐标不可靠");
}

TEST_F(RoadSurvey, IntersectionPointsThatContradictThemselvesAreSaidTo)
{
    EXPECT_EQ(Service::JdToRtkLineElements({project}).message, "");
    QFile sample(JqTest::SamplePath("Jq/road/示例.jd"));
    ASSERT_TRUE(sample.open(QFile::ReadOnly));
    const QByteArray text = sample.readAll();
    const QByteArray inDegrees = QByteArray(text).replace("0 0.6 0.5 ", "0 0.6 28.6478898 ");
    EXPECT_EQ(Service::JdToRtkLineElements({Write("b.jd", inDegrees)}).message, "");
    // Only the arc got another radius.
    const std::string path =
        Write("a.jd", QByteArray(text).replace("0 0 0 0 400\r", "0 0 0 0 300\r"));
    const auto result = Service::JdToRtkLineElements({path});
    EXPECT_THAT(result.text, HasSubstr("C,300.00000000"));
    EXPECT_THAT(result.message, HasSubstr("线元推算到桩号 620.000，与该处坐标相差 "));
    EXPECT_EQ(Service::JdToRtkLineElements({path, false, 700, 0}).message, ""); // beyond the arc
}

TEST_F(RoadSurvey, HeightsThatAreMissingOrDoubtfulAreSaidToBe)
{
    const QByteArray plan = "PM_SHUJU\n1\n\n1 50 0 9999 9999 1\n0 0 0 0 50 0\n0 50 0 0\n";
    const std::string road = Write("a.prj", "101=a.pm\n104=a.zdm");
    Write("a.pm", plan);
    const auto missing = Service::StationCoordinates({road});
    EXPECT_EQ(missing.message, "读取纵断面文件失败，没有设计高程: " + folder.utf8Path("a.zdm"));
    Write("a.zdm", "ZDM_SHUJU\n3\nK0+000 5 0\nK0+020 9 0\nK1+000 5 0\n");
    EXPECT_EQ(Service::StationCoordinates({road}).message, missing.message);
    EXPECT_EQ(Service::StationCoordinates({Write("b.prj", "101=a.pm")}).message,
              "项目没有设置纵断面文件，没有设计高程");
    EXPECT_THAT(missing.csvText, HasSubstr("\r\n1,0.000,0.000,0.000,,0.000,"));
    GenerateRoadKmlRequest kml{road, Sample("site.T47")};
    EXPECT_EQ(Service::GenerateRoadKml(kml).message, ""); // it writes no heights
    kml.parts.absoluteAltitude = true;
    EXPECT_EQ(Service::GenerateRoadKml(kml).message, missing.message);

    Write("a.zdm", "ZDM_SHUJU\n3\n10 5 0\n20 5 0\n60 5 0\n");
    EXPECT_EQ(Service::GenerateRoadKml(kml).message,
              "纵断面不含桩号 0.000，没有设计高程：请限定起止桩号，或取消海拔高模式");
    kml.limitRange = true;
    kml.startStation = 10;
    kml.endStation = 50;
    EXPECT_THAT(Service::GenerateRoadKml(kml).text, HasSubstr(",5.0000\n"));
    Write("a.zdm", "ZDM_SHUJU\n2\n0 -1 0\n60 -1 0\n"); // a road below the sea's level
    EXPECT_THAT(Service::GenerateRoadKml(kml).text, HasSubstr(",-1.0000\n"));

    Write("a.zdm",
          "ZDM_SHUJU\n3\n0\t5\t0\t0.000\t0.0\n20\t5\t0\t1.500\t0.0\n60\t5\t0\t0.000\t0.0\n");
    const auto stepped = Service::StationCoordinates({road});
    EXPECT_EQ(stepped.message, "纵断面含有高程断高，断高之后的设计高程未计入断高");
    EXPECT_EQ(stepped.stations.at(0).designHeight, 5);

    Write("a.zdm", "ZDM_SHUJU\n4\n0 5 0\n40 5 0\n60 5 0\n20 9 0\n"); // the third added last
    EXPECT_EQ(Service::StationCoordinates({road}).stations.at(1).designHeight, 9);

    // Twice 20 m of tangent in 30 m
    Write("a.zdm", "ZDM_SHUJU\n4\n0 5 0\n20 5 400\n50 8 400\n80 8 0\n");
    EXPECT_EQ(Service::StationCoordinates({road}).message,
              "纵断面设计有误，请核对竖曲线半径：桩号 50.000 处的竖曲线与相邻竖曲线重叠，"
              "附近的设计高程不可靠");
}

TEST_F(RoadSurvey, SectionsAreThinnedShiftedAndMatched)
{
    const std::string hdm = Write(
        "a.hdm", "hdm_shuju\r\nA120\r\n\r\n3 1 -0.5 1 -0.5 2.0 0.1 9\r\n0\r\n40\r\n0\r\n0\r\n\x1A");
    const auto thinned = Service::SimplifyCrossSections({hdm});
    EXPECT_EQ(
        thinned.text,
        "HINTCAD5.83_HDM_SHUJU\r\nA120\r\n    2    2.000  -1.000    2.000  0.100\r\n    0\r\n40\r\n    0\r\n    0\r\n");
    EXPECT_EQ(std::pair(thinned.countBefore, thinned.countAfter), std::pair(7, 6));
    EXPECT_THAT(Service::OffsetStations({hdm, -0.5}).text,
                testing::AllOf(HasSubstr("\nA119.500\r"), HasSubstr("\n39.500\r")));

    const std::string dmx = Write("a.dmx", "DMX_SHUJU\n40 1\n \n60 2\n");
    EXPECT_EQ(Service::MatchStations({hdm, dmx, true}).text,
              "HINTCAD5.83_HDM_SHUJU\r\n40\r\n    0\r\n    0\r\n");
    EXPECT_THAT(Service::MatchStations({hdm, dmx, false}).text,
                testing::AllOf(HasSubstr("\n40\r\n    3"), HasSubstr("\n60\r")));
    const std::string shifted = Write("b.hdm", Service::OffsetStations({hdm, 0}).text.c_str());
    EXPECT_THAT(Service::MatchStations({shifted, dmx, true}).text, HasSubstr("\n40.000\r"));
    EXPECT_THAT(Service::MatchStations({Write("e.hdm", "HDM_SHUJU\nK1+020\n0\n0\n"),
                                        Write("e.dmx", "DMX_SHUJU\nk1+20.0 5\n"), true})
                    .text,
                HasSubstr("\nK1+020\r"));
    EXPECT_EQ(Service::MatchStations({hdm, Write("b.dmx", "DMX_SHUJU\nB120 1\n"), true}).message,
              "横断面中没有地面线上的桩号");
    const auto again = Service::MatchStations(
        {Write("c.hdm", "HDM_SHUJU\n40\n0\n1 2 0\n60\n0\n0\n40.0\n0\n1 3 0\n"), dmx, true});
    EXPECT_THAT(again.text, testing::AllOf(HasSubstr("2.000  0.000"), Not(HasSubstr("3.000"))));
    EXPECT_EQ(again.message, "桩号 40.0 有重复的横断面，只保留先出现的，请核实");
    // Station 20 was measured last.
    const std::string late = Write("d.hdm", "HDM_SHUJU\n0\n0\n0\n40\n0\n0\n20\n0\n0\n");
    for (const auto& [ground, message] :
         {std::pair{"A0 1\nA20 1\nA40 1",
                    "桩号 40、20 的横断面改成了别的桩号，请核实两个文件的桩号顺序"},
          {"20 1\n60 1\n40 1", ""}}) // the whole road shifted
        EXPECT_EQ(Service::MatchStations({late, Write("d.dmx", QByteArray("DMX_SHUJU\n") + ground)})
                      .message,
                  message);
    EXPECT_EQ(Service::MatchStations({hdm, Sample("示例.dmx")}).message,
              "地面线与横断面桩号数量不一致，无法配对");
}

TEST_F(RoadSurvey, TheGroundLineKeepsItsOrderAcrossTheEquation)
{
    const auto result = Service::SimplifyCrossSections({project, 0.1, 100, true});
    EXPECT_THAT(
        result.text,
        testing::MatchesRegex(
            "HINTCAD5.83_DMX_SHUJU\r\nA0.000    41.920\r\nA300.*A510.*A600.*A900.*B1000.*B1180.*"));
    EXPECT_EQ(std::pair(result.countBefore, result.countAfter), std::pair(41, 7));
}

TEST_F(RoadSurvey, TheLineElementBookIsRightToTheByte)
{
    EXPECT_EQ(
        Service::JdToRtkLineElements({project}).text,
        "X0,Y0,S0,Azi0\r\n9000.00000000,7000.00000000,0.00000000,0.500000000000\r\n"
        "[Type{L,C,S},R1,R2{-1=infinity},Lenth,Direction{L,R}]\r\n"
        "L,-1,-1,300.00000000,L\r\nS,-1,400.00000000,80.00000000,R\r\nC,400.00000000,400.00000000,160.00000000,R\r\n"
        "S,400.00000000,-1,80.00000000,R\r\nL,-1,-1,580.00000000,L\r\n"
        "$$$BCP$$$\r\nDL1,900.000,880.000\r\n***BCP***\r\n");
    EXPECT_THAT(
        Service::JdToRtkLineElements({Sample("示例.jd"), false, 700}).text,
        testing::EndsWith(
            ",620.00000000,1.100000000000\r\n[Type{L,C,S},R1,R2{-1=infinity},Lenth,Direction{L,R}]\r\nL,-1,-1,580.00000000,L\r\n"));
    EXPECT_THAT(Service::JdToRtkLineElements({project, false, 0, 500}).text,
                Not(HasSubstr("580.0")));
    for (const auto& [from, to] : {std::pair{2000, 0}, {700, 500}})
        EXPECT_EQ(Service::JdToRtkLineElements({project, false, double(from), double(to)}).message,
                  "所选范围内没有可输出的线元");
}

TEST_F(RoadSurvey, TheLineElementBookTakesItsRangeFromTheDrawings)
{
    // Straights of 100 m from 0 to 2000 m, each block with its length for a name.
    QByteArray points = "PM_SHUJU_JD\n20\n";
    for (int i = 0; i < 20; ++i)
        points += "0 P\n0\n0 0 0 0 " + QByteArray::number(100 + i) + ' ' +
                  QByteArray::number(i * 100) + " 0 0 0 " + QByteArray::number(i * 100 + 100) +
                  "\n0\n0\n0\n0\n0\n0\n0\n0\n0\n0\n0\n0\n";
    Write("a.jd", points);
    const struct {
        const char* equation;
        double from, to;
        int first, last; // the blocks that the range touches
    } cases[] = {{"1000=1300", 1400, 1600, 10, 13}, {"1000=700", 1400, 1590, 16, 18}};
    for (const auto& [equation, from, to, first, last] : cases) {
        const std::string text =
            Service::JdToRtkLineElements(
                {Write("a.prj", QByteArray("101=a.pm\n102=a.jd\n401=") + equation), false, from,
                 to})
                .text;
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(text.find("," + std::to_string(100 + i) + ".00000000,L") != text.npos,
                      i >= first && i <= last)
                << equation << ' ' << i;
    }
}

TEST_F(RoadSurvey, ThirtyEquationsKeepTheirNumbers)
{
    QByteArray road = "101=a.pm\n103=a.dmx\n";
    for (int i = 1; i <= 30; ++i)
        road += QByteArray::number(400 + i) + '=' + QByteArray::number(i * 1000) + '=' +
                QByteArray::number(i * 1000 + 10) + '\n';
    Write("a.pm", "PM_SHUJU\n1\n\n1 31000 0 9999 9999 1\n0 0 0 0 31000 0\n0 31000 0 0\n");
    const std::string path = Write("a.prj", road);
    GenerateRoadKmlRequest request{path, Sample("site.T47"), 1000, false};
    request.parts = {.kilometreStations = true,
                     .featureStations = false,
                     .hundredStations = false,
                     .centreLine = false,
                     .markerLines = false};
    EXPECT_THAT(Service::GenerateRoadKml(request).text, HasSubstr("<name>K29</name>"));
    const auto stations = Service::StationCoordinates({path, 1000, false}).stations;
    for (const RoadStation& station : stations)
        EXPECT_EQ(JqAlgorithm::WholeStationNumber(station.stationText), station.displayed.number);
}

TEST_F(RoadSurvey, KmlMarksTheStationsOnTheEarth)
{
    GenerateRoadKmlRequest request{project, Sample("site.T47"), 100};
    const std::string kml = Service::GenerateRoadKml(request).text;
    // The start's longitude and latitude are PROJ's.
    for (
        const char* text :
        {"<name>K0</name><Point><altitudeMode>clampToGround</altitudeMode><coordinates>117.283458891",
         ",31.252463358", "<name>K1</name>", "<name>+380</name>", "<name>179.999</name>",
         "<name>标注线</name>"})
        EXPECT_THAT(kml, HasSubstr(text));
    // The same parameters, computed from the site's plane to the country's.
    const std::string reversed =
        Write("reversed.T47", "[T47]\nFormatVersion=3\nModel=4\nMeridianSide=2\n"
                              "CentralMeridian=\"117:00:00.00000E\"\n"
                              "[parameters4]\nCX=3450000\nCY=520000\n");
    EXPECT_EQ(Service::GenerateRoadKml({project, reversed, 100}).text, kml);

    request.limitRange = true;
    request.startStation = request.endStation = 900;
    request.parts = {false, false, false, false, false, true};
    EXPECT_THAT(Service::GenerateRoadKml(request).text,
                testing::MatchesRegex(".*<name>A900.000<.*absolute.*,46.0000<.*<name>B900.000<.*"));
    request.startStation = request.endStation = 901;
    EXPECT_EQ(Service::GenerateRoadKml(request).message, "指定范围内没有可输出的路线桩号");

    // An arc without a radius holds no point.
    Write("a.pm", "PM_SHUJU\n1\n\n1 50 0 0 0 3\n0\n0 50");
    EXPECT_EQ(Service::GenerateRoadKml({Write("a.prj", "101=a.pm"), Sample("site.T47")}).message,
              "路线坐标转换失败，桩号: 0.000");
    Write("a.pm", "PM_SHUJU\n1\n\n1 50 0 9999 9999 1\n3450000 39500000 0 0 0 0\n0 50 0 0");
    EXPECT_THAT(Service::GenerateRoadKml({folder.utf8Path("a.prj"), Sample("site.T47")}).message,
                HasSubstr("桩号: 0.000。东坐标的带号与参数不一致"));
}

#include "gnss/exports/ResultExports.h"

#include "ErrorOf.h"
#include "TestFiles.h"
#include "gnss/exports/CoordinateCsv.h"
#include "gnss/exports/ResultFiles.h"
#include "gnss/imports/NetworkImport.h"
#include "gnss/store/ProjectDocument.h"

#include <QFileInfo>
#include <gmock/gmock.h>

#include <cerrno>

namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

class Exports : public testing::Test {
protected:
    std::string Read(const char* name) const { return folder.read(name).toStdString(); }

    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("out.csv");
};

TEST_F(Exports, AComparisonLeavesOutWhatItLacks)
{
    ResultComparison comparison{.twoDimensional = true, .name = "甲-乙"};
    comparison.rows = {{.name = "A\"1",
                        .left = {0.1, 500000, 3},
                        .right = {4, 5, 6},
                        .difference = {7, 8, 9},
                        .heightComparable = false,
                        .rightIsControl = true,
                        .controlHorizontal = true},
                       {.name = "B", .local = {1, 2, 3}, .localValid = true}};
    EXPECT_EQ(ExportComparisonCsv(path, comparison), "没有可导出的当前对比成果");
    comparison.valid = true;
    ASSERT_EQ(ExportComparisonCsv(path, comparison), "");
    EXPECT_EQ(Read("out.csv"),
              "\uFEFF对比类型（左项-右项）,点号,左项X (m),左项Y (m),左项H (m),右项X (m),右项Y (m),"
              "右项H (m),差值X (m),差值Y (m),差值H (m),dE (m),dN (m),dU (m),水平参与,高程参与\n"
              "\"甲-乙\",\"A\"\"1\",0.10000000000000001,500000,,4,5,6,7,8,,,,,是,否\n"
              "\"甲-乙\",\"B\",0,0,0,0,0,0,0,0,0,1,2,3,,\n");
    EXPECT_THAT(ExportComparisonCsv(folder.utf8Path("no/out.csv"), comparison),
                StartsWith("无法写入："));
}

TEST_F(Exports, AConversionHasNormalHeightsOnlyWithAHeightFit)
{
    FreeNetworkConversionResult result{.valid = true, .message = "说明"};
    result.check.settings.centralMeridian = 114;
    result.check.settings.forward = {1, 2, 0.5, 1.25, 1, 5, 6, 7};
    result.check.residuals = {{.id = "A", .dx = 0.25, .dy = -0.5, .hasPlane = true}};
    result.rows = {{.id = "A", .geodetic = {30, 114, 50}, .target = {10, 20, 64}}};
    ASSERT_EQ(ExportParameterConversion(path, result), "");
    EXPECT_EQ(
        Read("out.csv"),
        "\uFEFF\"说明\"\n参数,值\n中央子午线 (°),114\n北向平移 (m),1\n东向平移 (m),2\n"
        "旋转 (rad),0.5\n尺度,1.25\n点号,北坐标 X (m),东坐标 Y (m),正常高 H (m),原大地高 h (m)\n"
        "\"A\",10,20,,50\n共同点,dX (m),dY (m),dH (m)\n\"A\",0.25,-0.5,\n");

    result.check.heightFitted = result.rows[0].heightFitted = true;
    ASSERT_EQ(ExportParameterConversion(path, result), "");
    EXPECT_THAT(Read("out.csv"), HasSubstr("\n高程模型,1\na,5\nb,6\nc,7\nd,0\ne,0\nf,0\n点号"));
    EXPECT_THAT(Read("out.csv"), HasSubstr("\"A\",10,20,64,50\n"));
}

TEST_F(Exports, ThePlanesFolderHoldsTablesAPageAndTheProject)
{
    Project project;
    project.name = "山路";
    ProjectionPlaneResult result{.valid = true};
    result.settings.planes = {{"A", "<B>", "x", "y", 104.5, 400, 0},
                              {"<B>", "C", "<B>", "A", 105, 900, 1}};
    result.rotation = {0, 0.25};
    result.maxDeformation = {2.5, 2.75};
    result.rows = {{"<B>", {30, 104, 7}, {}, {1, 2, 3}, {0.25, -3, -2.75}, 2, true}};
    const auto exportTo = [&](const char* name) {
        return ExportOnePointOneDirection(folder.utf8Path(name), project, result);
    };
    EXPECT_EQ(exportTo("new/成果"), "请先计算有效的一点一方向成果");
    result.onePointOneDirection = true;
    folder.write("used/.hidden", "");
    EXPECT_EQ(exportTo("used"), "请选择新的或空的成果目录");

    ASSERT_EQ(exportTo("new/成果"), "");
    EXPECT_THAT(Read("new/成果/一点一方向成果.csv"),
                EndsWith("衔接起算点\n2,\"<B>\",1,2,3,30,104,7,0.25,-3,-2.75,是\n"));
    EXPECT_THAT(Read("new/成果/投影面参数.csv"),
                EndsWith("\n1,\"A\",\"<B>\",104.5,400,\"\",\"\",0,0,1,2.5\n"
                         "2,\"<B>\",\"C\",105,900,\"<B>\",\"A\",1,0.25,1,2.75\n"));
    EXPECT_THAT(Read("new/成果/一点一方向成果.csv"), HasSubstr(",高程 H（大地高）(m),"));
    const std::string page = Read("new/成果/一点一方向成果.html");
    EXPECT_THAT(page, HasSubstr("<td>&lt;B&gt;</td><td>104°30′00.00000″</td><td>400.000</td>"
                                "<td></td><td></td><td>—</td><td>2.500</td></tr>"));
    EXPECT_THAT(page, EndsWith("<td style=\"color:#c62828;font-weight:600\">-2.750</td>"
                               "<td>衔接起算点</td></tr>\n</tbody></table></body></html>"));
    EXPECT_EQ(ProjectFromDocument(folder.read("new/成果/原始工程.vezevo")).name, "山路");

    result.settings.externalOrigin = project.projection.hasHeightAnomaly = true;
    ASSERT_EQ(exportTo("converted"), "");
    EXPECT_THAT(Read("converted/一点一方向成果.csv"), HasSubstr(",高程(m),"));
}

TEST_F(Exports, AFolderGetsAllItsFilesOrNone)
{
    {
        const JqTest::FullDisk full(100);
        EXPECT_THAT(ErrorOf([&] {
                        WriteResultFiles(folder.utf8Path("new"),
                                         {{"a", "1"}, {"b", "2"}, {"c", std::string(200, '3')}},
                                         FolderRule::MustBeEmpty);
                    }),
                    "保存失败：" + folder.utf8Path("new/c") + "；" +
                        qt_error_string(EFBIG).toStdString());
    }
    EXPECT_FALSE(QFileInfo::exists(folder.path("new")));

    folder.write("基线示例.csv", "mine");
    EXPECT_EQ(WriteExampleData(folder.utf8Path()), "目标文件已存在：基线示例.csv");
    EXPECT_EQ(folder.files().size(), 1);
    EXPECT_EQ(Read("基线示例.csv"), "mine");
}

CoordinateRow Row(const char* name, bool adjusted, const char* source = "自由网")
{
    return {.name = name,
            .adjusted = adjusted,
            .position = {{30.5, 114}},
            .height = 50,
            .plane = {{1, 2}},
            .targetHeight = 3,
            .source = source};
}

TEST(CoordinateCsv, HoldsOnlyCurrentCoordinatesAndUsableHeights)
{
    std::vector rows{Row("stale", true, "自由网（待重算）"), Row("approximate", false),
                     Row("off the plane", true)};
    rows[2].plane.reset();
    EXPECT_FALSE(HasExportableCoordinates({}, rows, false));
    EXPECT_EQ(BuildCoordinateCsv({}, rows, false), "");

    rows.push_back(Row("A,1", true));
    CoordinateRow& flat = rows.emplace_back(Row("B", true, "二维约束"));
    flat.height.reset();
    flat.targetHeight.reset();
    EXPECT_FALSE(HasExportableCoordinates({}, rows, true));
    EXPECT_EQ(BuildCoordinateCsv({}, rows, false),
              "点号,纬度B,经度L,大地高h,北坐标X,东坐标Y,高程 H（大地高）,坐标来源\n"
              "\"A,1\",30.5000000000,114.0000000000,50.0000,1.0000,2.0000,3.0000,自由网\n"
              "B,30.5000000000,114.0000000000,,1.0000,2.0000,,二维约束\n");
}

TEST(CoordinateCsv, OnlyConvertedHeightsComeBackAsKnownOnes)
{
    const JqTest::TempFolder folder;
    const auto exportAndImport = [&](const Project& project) {
        const std::string text = BuildCoordinateCsv(project, {Row("A", true)}, false);
        const auto read = ImportControlPointTable(
            folder.write("站点坐标.csv", QByteArray::fromStdString(text)).toStdString());
        EXPECT_TRUE(read.success) << read.message;
        return read.project.controls.at(0);
    };
    const ControlPoint unconverted = exportAndImport({});
    EXPECT_EQ(unconverted.geodeticInput, (Triple{30.5, 114, 50}));
    EXPECT_EQ(unconverted.target, (Triple{1, 2, 0}));
    EXPECT_TRUE(unconverted.targetHorizontal && !unconverted.hasTargetHeight);
    EXPECT_EQ(unconverted.originalFields[6], "");
    const ControlPoint converted = exportAndImport({.projection = {.hasHeightAnomaly = true}});
    EXPECT_EQ(converted.target, (Triple{1, 2, 3}));
    EXPECT_TRUE(converted.hasTargetHeight);
}

TEST(CoordinateCsv, APpkPointShowsItsLatestCurrentSolutionAndItsAntenna)
{
    Project project;
    ObservationFile& file = project.files.emplace_back();
    file.id = "rover";
    file.occupations = {{.measurementMethod = "斜高",
                         .antennaSnapshot = R"({"phaseCenterHeight":1.9})",
                         .measuredHeight = 1.8,
                         .hasMeasuredHeight = true},
                        {.antennaHeightReference = "phase-center",
                         .hasAntennaDelta = true,
                         .antennaDelta = {0, 0, 2.1}}};
    const auto addTask = [&](const char* point, int record, double end, const char* status) {
        project.tasks.push_back(
            {.recordIndex = record,
             .toFile = "rover",
             .to = point,
             .endGps = end,
             .hasResult = true,
             .current = true,
             .result = {.observationMode = "PpkPoint", .solutionStatus = status}});
    };
    addTask("K1", 2, 10, "Fixed");
    addTask("K1", 1, 20, "FLOAT");
    addTask("K1", 2, 30, "Fixed");
    project.tasks.back().current = false;
    addTask("K2", 2, 10, "fixed");
    addTask("K3", 0, 10, "dgps");

    const std::vector rows{Row("A", true), Row("K1", false), Row("K2", false), Row("K3", false)};
    const std::string place = ",30.5000000000,114.0000000000,50.0000,1.0000,2.0000,3.0000";
    EXPECT_THAT(BuildCoordinateCsv(project, rows, true),
                EndsWith("高程 H（大地高）,解状态,量高,天线高,量取方式\nK1" + place +
                         ",浮动解,1.8000,1.9000,斜高\nK2" + place + ",固定解,,2.1000,\nK3" + place +
                         ",其他解,,,\n"));
    EXPECT_THAT(BuildCoordinateCsv(project, rows, false), EndsWith("\nK3" + place + ",自由网\n"));
}

} // namespace

#include "gnss/imports/NetworkImport.h"

#include "TestFiles.h"
#include "files/TextFile.h"
#include "tables/Workbook.h"

#include <QFile>
#include <gmock/gmock.h>

namespace {

using namespace JqDomain::Gnss;
using namespace JqIO::Gnss;
using testing::DoubleEq;
using testing::ElementsAre;
using testing::Pointwise;

const QByteArray Mark = "\xEF\xBB\xBF";
const QByteArray Cosa = "CosaGPS for TGO\n";
const QByteArray CsvHead = "#frame=cgcs 2000\n#epoch=2024.2\n";
const QByteArray Columns = "id,from,to,dx,dy,dz,cxx,cxy,cxz,cyy,cyz,czz";
const QByteArray General = "[General]\nAngularUnits=Degrees\nCoordinateUnits=Meters\n"
                           "ElevationHeightUnits=Meters\nGPSVectors=MarkToMark\n";
const QByteArray Vector = "Vector=1:?:A:B:1:2:3:11:12:13:22:23:33";

class NetworkFile : public testing::Test {
protected:
    ProjectReadResult Baselines(const QByteArray& bytes) const
    {
        return ImportNetworkData(folder.write("net.txt", bytes).toStdString());
    }

    ProjectReadResult Controls(const QByteArray& bytes) const
    {
        return ImportControlPointTable(folder.write("net.txt", bytes).toStdString());
    }

    static void ExpectRefused(const ProjectReadResult& read, const std::string& message)
    {
        EXPECT_EQ(read.message, message);
        EXPECT_TRUE(!read.success && read.project == Project{}) << message;
    }

    const JqTest::TempFolder folder;
    const std::string path = folder.utf8Path("net.txt");
};

TEST_F(NetworkFile, CosaGpsHasItsVariancesFirstAndInSquareCentimetres)
{
    const auto read = Baselines("\r\n " + Cosa + "A\tB  1 2 3 11 22 33 12 13 23\r\n\n" +
                                "A B 1 2 3 1 1 1 0 0 0\nB A 1 2 3 1 1 1 0 0 0");
    ASSERT_TRUE(read.success) << read.message;
    const auto& baselines = read.project.importedBaselines;
    ASSERT_EQ(baselines.size(), 3u);
    EXPECT_THAT(baselines[0].covariance,
                Pointwise(DoubleEq(), {11e-4, 12e-4, 13e-4, 22e-4, 23e-4, 33e-4}));
    EXPECT_EQ(baselines[1].id + baselines[2].id, "A-B#2B-A");
    EXPECT_EQ(baselines[1].sourceLine, 5u);
}

TEST_F(NetworkFile, TgoBringsStationsTimesAndSolutionKinds)
{
    const QByteArray rest = "[Stations]\nStation=2:?:A:30.5\xA1\xE3N:114.25\xC2\xB0W:12.5\n"
                            "Station=2:?:B:30.5\xB0 S:-1:0\nStation=2:?:C:1:1:?\n[GPS]\n" +
                            Vector + "\n" + Vector +
                            ":::: ? :0.004::05 03 2024:08 30 00.500:05 03 2024:09 45 10.0::"
                            "Static:k25:k26:k27:k28\r\n";
    const auto read = Baselines(General + "ProjCoordinateSystem=Beijing 1954\n" + rest);
    ASSERT_TRUE(read.success) << read.message;
    EXPECT_EQ(read.project.frame, "Beijing 1954");
    EXPECT_THAT(read.project.approximateStations,
                ElementsAre(ApproximateStation{"A", {30.5, -114.25, 12.5}, path + ":8"},
                            ApproximateStation{"B", {-30.5, -1, 0}, path + ":9"}));
    Baseline expected{.id = "A-B#2",
                      .from = "A",
                      .to = "B",
                      .delta = {1, 2, 3},
                      .covariance = {11, 12, 13, 22, 23, 33},
                      .source = path,
                      .sourceLine = 13,
                      .observationStart = "2024-03-05T08:30:00.5",
                      .observationEnd = "2024-03-05T09:45:10",
                      .observationMode = "Static",
                      .solutionStatus = "k26",
                      .frequencyMode = "k27",
                      .hasRms = true,
                      .rms = 0.004};
    EXPECT_TRUE(read.project.importedBaselines.at(1) == expected);

    const auto other =
        Baselines(General + "GPSVectors=\nSource=Hi-Target Business Center\n" + rest);
    ASSERT_TRUE(other.success) << other.message;
    EXPECT_EQ(other.project.importedBaselines[1].solutionStatus +
                  other.project.importedBaselines[1].frequencyMode,
              "k25k28");
}

TEST_F(NetworkFile, ChineseNamesSurviveEveryEncoding)
{
    // In UTF-8 公 holds the byte 85 and 加 ends in A0; in GBK 燿 begins with A0.
    const QString texts[] = {
        Cosa + "公园1 燿加 1 2 3 1 1 1 0 0 0\n",
        General +
            "[Stations]\nStation=2::公园1:30:114:5\n[GPS]\nVector=::公园1:燿加:1:2:3:1:0:0:1:0:1\n"};
    for (const QString& text : texts) {
        for (const QByteArray& bytes :
             {text.toUtf8(), QByteArray(Mark + text.toUtf8()), JqIO::EncodeGbk(text)}) {
            const auto read = Baselines(bytes);
            ASSERT_TRUE(read.success) << read.message;
            EXPECT_EQ(read.project.importedBaselines.at(0).id, "公园1-燿加");
            for (const auto& station : read.project.approximateStations)
                EXPECT_EQ(station.id, "公园1");
        }
    }
}

TEST_F(NetworkFile, CsvColumnsGoByName)
{
    const auto read = Baselines(Mark + CsvHead + "#reference=\"A,1\",1,2,3\r\n\r\nenabled,source," +
                                Columns + "\r\n0,\"x,y\",n,A,B,1,2,3,11,12,13,22,23,33\r\n");
    ASSERT_TRUE(read.success) << read.message;
    Project expected;
    expected.epoch = "2024.2";
    expected.hasReference = true;
    expected.referencePoint = "A,1";
    expected.referenceCoordinate = {1, 2, 3};
    expected.importedBaselines = {
        {"n", "A", "B", {1, 2, 3}, {11, 12, 13, 22, 23, 33}, false, "x,y；" + path, 6}};
    EXPECT_TRUE(read.project == expected);
}

TEST_F(NetworkFile, ABadLineIsNamedAndNothingIsKept)
{
    const QByteArray csv = CsvHead + Columns + "\nn,A,B,1,2,3,1,0,0,1,0,1\n";
    const QByteArray cosa = Cosa + "A B 1 2 3 1 1 1 0 0 0\n";
    const QByteArray tgo = "[GPS]\n" + Vector + "\n";
    const QByteArray timed = tgo + Vector + ":::::::05 03 2024:";
    const QByteArray station = tgo + "[Stations]\nStation=";
    const std::pair<QByteArray, const char*> cases[] = {
        {csv + "m,A,B,1,2,3", "第 5 行：本行字段数量与表头不一致"},
        {csv + "m,A,B,1,inf,3,1,0,0,1,0,1", "第 5 行：dy 必须为有限数值"},
        {csv + "#reference=A,1,2,3", "第 5 行：元数据必须位于表头之前"},
        {"#Frame=x\n" + csv, "第 1 行：未知元数据：Frame"},
        {"#epoch=1\n" + csv, "第 3 行：元数据重复：epoch"},
        {"#reference=A,1,2\n" + csv, "第 1 行：reference 应为 点号,X,Y,Z"},
        {CsvHead + "id,from,dx", "第 3 行：缺少必需列：to"},
        {CsvHead + Columns + ",note", "第 3 行：不支持的列：note"},
        {CsvHead + Columns, "文件没有数据记录"},
        {QByteArray(csv).replace("2024.2", ""), "CSV 必须在表头前声明 #frame 和 #epoch"},
        {csv + "\xB5\xE3", "文件必须使用有效 UTF-8 编码"},
        {cosa + "A B 1 2 3 1 1 1 0 0 0 x",
         "第 3 行：科傻基线记录应包含起点、终点、三分量和六个协方差项"},
        {cosa + "A A 1 2 3 1 1 1 0 0 0", "第 3 行：科傻基线起终点号无效"},
        {cosa + "A B 1 2 3 1 nan 1 0 0 0", "第 3 行：Cyy 必须为有限数值"},
        {"CosaGPS for TGO 2", "第 1 行：不是受支持的科傻基线文件"},
        {Cosa, "文件没有科傻基线记录"},
        {tgo + "Vector=1:?:A:B:1", "第 3 行：天宝 Vector 记录字段不足"},
        {tgo + Vector + "::::-1", "第 3 行：Ratio 和 RMS 不得为负数"},
        {timed + "::", "第 3 行：TGO 观测起止时间字段不完整"},
        {timed + "08 00 00:30 02 2024:09 00 00", "第 3 行：TGO 观测起止时间格式无效"},
        {timed + "08 00 00:05 03 2024:08 00 00.0", "第 3 行：TGO 观测结束时间必须晚于开始时间"},
        {station + "1::A:1:1:1", "第 4 行：目前只支持 TGO Station=2 的经纬度和大地高记录"},
        {station + "2::A:?:1:1\nStation=2::A:1:1:1", "第 5 行：TGO 近似站点号为空或重复"},
        {station + "2::A:-30.5S:1:1", "第 4 行：TGO 近似经纬度半球或正负号无效"},
        {station + "2::A:30.5E:1:1", "第 4 行：TGO 近似经纬度半球或正负号无效"},
        {station + "2::A:95:1:1", "第 4 行：TGO 近似纬度超出范围"},
        {station + "2::A:30°30':1:1", "第 4 行：TGO 近似经纬度必须为十进制度及正确半球标识"},
        {station + "2::A:1:1:1\n",
         "第 5 行：TGO 近似站点只支持 Degrees、Meters，以及 MarkToMark 或中海达导出的空 GPSVectors"},
        {"[GPS]\n[Other]\n" + Vector, "第 3 行：文件没有天宝 GPS Vector 记录"},
    };
    for (const auto& [bytes, message] : cases)
        ExpectRefused(Baselines(bytes), message);
}

TEST_F(NetworkFile, ControlTablesHaveFourOrSevenColumns)
{
    const auto read = Controls(JqIO::EncodeGbk("点号,B,L,h\n东山,0,90,100\nID,B,L,h\n空,,,\n"
                                               "B,30:15:36s,120°30′,5,3000,4000,6,备注\n"));
    ASSERT_EQ(read.project.controls.size(), 2u) << read.message;
    const ControlPoint& plain = read.project.controls[0];
    EXPECT_EQ(plain.id, "东山");
    EXPECT_THAT(plain.coordinate, Pointwise(testing::DoubleNear(1e-6), {0, 6378237, 0}));
    EXPECT_TRUE(plain.automaticWeight && !plain.hasTarget);
    const ControlPoint& full = read.project.controls[1];
    EXPECT_THAT(full.geodeticInput, Pointwise(DoubleEq(), {-30.26, 120.5, 5.0}));
    EXPECT_THAT(full.target, ElementsAre(3000, 4000, 6));
    EXPECT_TRUE(full.hasTarget && full.targetHorizontal && !full.targetVertical);
    EXPECT_EQ(full.originalFields[1], "30:15:36s");
    EXPECT_EQ(full.source, path + "；表格记录 5");

    ASSERT_TRUE(JqIO::SaveTextWorkbook(folder.path("c.xlsx"), {{"东山", "0", "90", "100"}}));
    EXPECT_EQ(ImportControlPointTable(folder.utf8Path("c.xlsx")).project.controls.at(0).coordinate,
              plain.coordinate);
}

TEST_F(NetworkFile, ControlTablesMayBeginWithATitleAndColumnsOfAnyName)
{
    const auto read = Controls("某工程控制点\n站名\t纬度B\t经度L\tH85\n"
                               "#1\t30\t114\t5\nB 2\t30\t114\t6\n");
    ASSERT_EQ(read.project.controls.size(), 2u) << read.message;
    EXPECT_EQ(read.project.controls[0].id, "#1");
    const auto exported =
        Controls("某工程控制点\n点号,B,L,h,X,Y,高程 H（大地高）\nA,30,114,5,1,2,5");
    EXPECT_FALSE(exported.project.controls.at(0).hasTargetHeight);
    const auto merged =
        Controls("坐标系：CGCS2000，中央子午线：114°\n点号,大地坐标,,,平面坐标,,\n,B,L,h,X,Y,H\n"
                 "A,30,114,5,1,2,3\n注：二级点，由甲方提供\n");
    EXPECT_EQ(merged.project.controls.size(), 1u) << merged.message;
    const auto noted = Controls("中央子午线,114\n点号,B,L,h\nA,30,114,5");
    EXPECT_EQ(noted.project.controls.size(), 1u) << noted.message;
    ExpectRefused(Controls("# 说明\n" + CsvHead + "id,x,y,z\nA,1,2,3"),
                  "第 1 行：元数据应为 #名称=值");
}

TEST_F(NetworkFile, AControlPointMayLackItsHeightOrAllKnownCoordinates)
{
    const auto read =
        Controls("点名,B,L,h,X,Y,H\nA,30,114,5,1,2,3\nB,30,114,5,1,2,\nC,30,114,5,,,");
    ASSERT_EQ(read.project.controls.size(), 3u) << read.message;
    const ControlPoint& flat = read.project.controls[1];
    EXPECT_TRUE(flat.hasTarget && flat.targetHorizontal && !flat.hasTargetHeight);
    EXPECT_THAT(flat.target, ElementsAre(1, 2, 0));
    EXPECT_FALSE(read.project.controls[2].hasTarget);
    const auto remarked = Controls("点名,B,L,h,备注\nA,30,114,5,2023年埋设\nB,30,114,5,");
    ASSERT_EQ(remarked.project.controls.size(), 2u) << remarked.message;
    EXPECT_FALSE(remarked.project.controls[0].hasTarget);
    const auto tabbed = Controls("A\t30\t114\t5\t1\t2\t3\nB\t30\t114\t5\t1\t2\t");
    ASSERT_EQ(tabbed.project.controls.size(), 2u) << tabbed.message;
    EXPECT_EQ(tabbed.project.controls[1].target, flat.target);
    ExpectRefused(Controls("A,30,114,5,3000,,3"), "第 1 条表格记录：东坐标Y必须为有限数值");
}

TEST_F(NetworkFile, ControlsInTheNetworkCsvAreWeightedAutomaticallyWithoutASigma)
{
    const auto read = Controls(
        CsvHead + "id,x,y,z,mode,sigma_h,sigma_v,horizontal,vertical,source,precision_source\n"
                  "A,1,2,3,weighted,,0.04,1,1,GPS,p\nB,1,2,3,fixed,0.03,,1,0,,\n");
    ASSERT_EQ(read.project.controls.size(), 2u) << read.message;
    const auto& [a, b] = std::tie(read.project.controls[0], read.project.controls[1]);
    EXPECT_TRUE(a.automaticWeight && !b.automaticWeight && !b.vertical);
    EXPECT_EQ(b.use, ControlPointUse::Fixed);
    EXPECT_EQ(a.source, "GPS；" + path + ":4");
    EXPECT_EQ(b.source, path + ":5");
}

TEST_F(NetworkFile, ABadControlRowIsNamed)
{
    const std::string shape =
        "需要点号、纬度B、经度L、大地高h四列，或再包含北坐标X、东坐标Y、高程H的七列";
    const std::pair<QByteArray, std::string> cases[] = {
        {"B 30", shape},
        {"B,30,114,5,3000", shape},
        {",30,114,5", "点号不能为空"},
        {"B,30E,114,5", "纬度B无效，应为十进制度或度分秒，范围 -90～90 度"},
        {"B,30,181,5", "经度L无效，应为十进制度或度分秒，范围 -180～180 度"},
        {"B,30,114,5,3000,x,3", "东坐标Y必须为有限数值"},
        {"B,30,114,5,\"3,456\",\"5,678.9\",", "北坐标X必须为有限数值"},
    };
    for (const auto& [row, message] : cases)
        ExpectRefused(Controls("A 30 114 5\n" + row), "第 2 条表格记录：" + message);
    // The column titles are no help: the list is of plane coordinates.
    EXPECT_THAT(Controls("点名,X,Y,H\nA,3345678.123,512345.678,23.4").message,
                testing::HasSubstr("“添加到控制点”"));
    ExpectRefused(Controls("点名,B,L,h"), "文件没有有效的四列或七列控制点记录");

    ASSERT_TRUE(QFile::resize(folder.path("net.txt"), (128 << 20) + 1));
    ExpectRefused(ImportControlPointTable(path), "控制点文件不得超过 128 MiB");
    ExpectRefused(ImportNetworkData(path), "首版单个文件不得超过 128 MiB");
}

} // namespace

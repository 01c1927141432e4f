#include "TestFiles.h"
#include "exchange/BatchAngleFile.h"
#include "exchange/ControlPointKml.h"
#include "exchange/ControlPointStakeoutExportService.h"
#include "exchange/HuacePointPairExportService.h"
#include "exchange/PointTableParsers.h"

#include <gmock/gmock.h>

using namespace JqDomain;
using testing::HasSubstr;

namespace {

class PointExports : public testing::Test {
protected:
    PointPairExportResult Stakeout(const QByteArray& table)
    {
        return JqService::ControlPointStakeoutExportService::Export(
            {folder.write("in.csv", table).toStdString(), folder.utf8Path("new/out")});
    }

    PointPairExportResult
    Huace(HuacePointPairFormat format,
          const QByteArray& table =
              "点名,B,L,H,x,y,h\n山&1,39:30:00,116.25,12.3456789,1000,2000,30\n")
    {
        const QString input = folder.write("in.csv", table);
        return JqService::HuacePointPairExportService::Export(
            {input.toStdString(), folder.utf8Path("new/out")}, format);
    }

    JqTest::TempFolder folder;
};

} // namespace

TEST_F(PointExports, StakeoutPairsPutEastFirstAndKeepTheirColumns)
{
    const auto result = Stakeout(
        "点名,B,L,H,x,y,h\n\"K,1\",39.9,116.3,50,1000,2000,30\nK2,0,117E,0\nK3,39.5E,117,0\n");
    EXPECT_EQ(result.message, "标准2000和施工展点已完成，点数=2，中央子午线=117度，忽略无效行=2");
    EXPECT_EQ(folder.read("new/out"), "U0,K_1,2000.0000,1000.0000,30.0000\r\n"
                                      "U0,K_1-2000,440136.9275,4418660.2365,50.0000\r\n" // by PROJ
                                      "U0,K2,0.0000,0.0000,0.0000\r\n"
                                      "U0,K2-2000,500000.0000,0.0000,0.0000\r\n");
    EXPECT_THAT(Stakeout("点名,B(°′″),L(°′″),H\nK1,31.1540,117.1703,5\n").remark,
                HasSubstr("是按十进制度读取的"));
}

TEST_F(PointExports, AFailedExportKeepsTheOldFile)
{
    folder.write("new/out", "earlier");
    EXPECT_EQ(Stakeout("点名,B,L,H\n").message, "控制点成果中没有可导出的有效数据");
    EXPECT_THAT(Stakeout("A,30,100,0\nB,30,120,0\n").message, HasSubstr("经差不超过 6 度"));
    {
        const JqTest::FullDisk disk(75);
        EXPECT_EQ(Stakeout("Longname,30,117,0\n").message, "文本输出文件写入不完整");
        EXPECT_EQ(Huace(HuacePointPairFormat::RtkLoc).message, "华测点对输出文件写入不完整");
        QString message;
        EXPECT_FALSE(
            JqIO::WriteControlPointKml({{"A", 30, 117, 0}}, folder.path("new/out"), message));
    }
    EXPECT_EQ(folder.read("new/out"), "earlier");
}

TEST_F(PointExports, TheCgoFileHasPackedAngles)
{
    EXPECT_EQ(Huace(HuacePointPairFormat::CgoXml).message,
              "华测 CGO 参数点对已完成，点数=1，忽略无效行=1");
    EXPECT_EQ(folder.read("new/out"), R"(<?xml version="1.0" encoding="utf-8"?>

<root>
    <coordinates>
        <info name="山&amp;1" gpsB="39.300000000000000" gpsL="116.150000000000000" gpsH="12.3457" projectX="1000.0000" projectY="2000.0000" projectH="30.0000" type="2"/>
    </coordinates>
</root>)");
}

TEST_F(PointExports, TheLocFileIsGbkWithEastAsX)
{
    ASSERT_EQ(Huace(HuacePointPairFormat::RtkLoc).remark, "");
    EXPECT_EQ(folder.read("new/out").replace("\xC9\xBD", "(GBK)"),
              R"(<?xml version="1.0" encoding="GBK" standalone="yes"?>

<carlson_xml version="1.0">
    <table>
        <crecord id="Localization Points">
            <record id="Point 1">
                <value name="Lat" value="39.50000000000000"/>
                <value name="Lon" value="116.25000000000000"/>
                <value name="Ellipsoid_Elv" value="12.34567890"/>
                <value name="Geoid_Separation" value="0."/>
                <value name="Local_X" value="2000.00000000"/>
                <value name="Local_Y" value="1000.00000000"/>
                <value name="Local_Z" value="30.00000000"/>
                <value name="HRMS" value="0."/>
                <value name="VRMS" value="0."/>
                <value name="Use_Horizontal" value="Yes"/>
                <value name="Use_Vertical" value="Yes"/>
                <value name="Description" value="(GBK)&amp;1"/>
            </record>
            <value name="Units" value="WGS84, Decimal Degrees, Metric"/>
        </crecord>
    </table>
</carlson_xml>)");
}

TEST_F(PointExports, AControllerFitsOnlyWhatIsKnown)
{
    // As Bastolin writes the stations of a project that converts no heights, and as people do.
    for (const QByteArray heights :
         {"高程 H（大地高）\nA,30,114,20,1000,2000,20", "高程H\nA,30,114,20,1000,2000,0"}) {
        const auto result =
            Huace(HuacePointPairFormat::RtkLoc,
                  "点号,纬度B,经度L,大地高h,北坐标X,东坐标Y," + heights + "\nB,30,114,20,,,\n");
        EXPECT_EQ(result.remark, "注意：有 2 个点缺少施工坐标或已知高程，缺少的值写为 0。");
        const QByteArray file = folder.read("new/out");
        EXPECT_EQ(file.count(R"("Use_Horizontal" value="Yes")"), 1);
        EXPECT_EQ(file.count(R"("Use_Vertical" value="No")"), 2);
        EXPECT_EQ(file.count(R"("Local_Z" value="0.00000000")"), 2);
    }
}

TEST_F(PointExports, KmlKnowsTheSouthAndCatchesSwappedColumns)
{
    QString message, doubt;
    const auto points = JqIO::ReadKmlControlPoints(
        folder.write("in.csv", "Name,B,L,H\nA<1,39,116,50\nB,39.5S,W70,0\nC,116,39,0\nD,1,2\n"),
        message, doubt);
    EXPECT_EQ(message, "读取 2 个控制点（有效 2 行，忽略 2 行）");
    ASSERT_TRUE(JqIO::WriteControlPointKml(points, folder.path("a.kml"), message));
    const QByteArray kml = folder.read("a.kml");
    EXPECT_EQ(kml.count("<Placemark>"), 4);
    for (
        const char* text :
        {"<name>A&lt;1</name>\r\n", ">-70.000000000,-39.500000000,0<",
         "<description><![CDATA[纬度: 39.00000000°<br>经度: 116.00000000°<br>高程: 50.000m]]></description>",
         ">115.999991017,39.000008983,0 116.000008983,39.000008983,0<"})
        EXPECT_TRUE(kml.contains(text)) << text;
}

TEST(BatchAngles, EachCellsNotationIsRecognised)
{
    const struct {
        const char* cell;
        const char* converted; // null: the row is ignored
    } cases[] = {
        {"30.5", "030:30:00.00000N"},
        {"-30.5", "030:30:00.00000S"},
        {"30°30′00″N", "030:30:00.00000N"},
        {"30：30：15.5S", "030:30:15.50000S"},
        {"S30.5", "030:30:00.00000S"},
        {"90", "090:00:00.00000N"},
        {"90.000001", nullptr},
        {"30:30", nullptr},
        {"30°30'", nullptr},
        {"30.5n", nullptr},
        {"", nullptr},
    };
    for (const auto& c : cases) {
        const auto table = JqIO::ParseBatchAngleRows({{"A", c.cell, "120", "1.50"}});
        ASSERT_EQ(table.ignoredRows, c.converted ? 0 : 1) << c.cell;
        if (c.converted) {
            EXPECT_EQ(JqIO::ConvertedCells(table.rows[0], AngleNotation::Colons)[1], c.converted);
        }
    }
}
